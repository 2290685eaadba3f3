import { ZERuv } from '@/framework/app/ZERuv';
import { normalizeWorkspaceError } from './errors';
import { type SummaryWorkbenchService, summaryWorkbenchService } from './workbenchService';

const CACHE_TTL_MS = 30_000;

/** Whether a space has the workbench. One without it has the older creation page. */
export type WorkbenchAvailability =
  | { enabled: false }
  | {
      enabled: true;
      maxTimeRangeDays: number;
      /** The first message may ask for a team summary at once. */
      directTeamWorkflow: boolean;
    };

const UNAVAILABLE: WorkbenchAvailability = { enabled: false };

interface Check {
  /** Another space in between ends what is known. */
  spaceRevision: number;
  answer: Promise<WorkbenchAvailability>;
  /** Set once the answer is there. */
  known?: { value: WorkbenchAvailability; since: number };
}

/** Asks once for each space, however many views want to know, and remembers the answer for a while. */
export class SummaryWorkbenchAvailability {
  readonly #service: Pick<SummaryWorkbenchService, 'getCapabilities'>;
  readonly #now: () => number;
  readonly #checks = new Map<string, Check>();

  constructor(service: Pick<SummaryWorkbenchService, 'getCapabilities'> = summaryWorkbenchService, now = Date.now) {
    this.#service = service;
    this.#now = now;
  }

  /** The answer, if it needs no waiting. */
  peek(spaceId: string): WorkbenchAvailability | undefined {
    return spaceId ? this.#freshCheck(spaceId)?.known?.value : UNAVAILABLE;
  }

  /** Never rejects: a service that cannot be asked has no workbench. */
  async resolve(spaceId: string): Promise<WorkbenchAvailability> {
    if (!spaceId) return UNAVAILABLE;
    return (this.#freshCheck(spaceId) ?? this.#startCheck(spaceId)).answer;
  }

  #freshCheck(spaceId: string): Check | undefined {
    const check = this.#checks.get(spaceId);
    const isExpired = check?.known && this.#now() - check.known.since >= CACHE_TTL_MS;
    return isExpired || check?.spaceRevision !== ZERuv.shared.spaceRevision ? undefined : check;
  }

  #startCheck(spaceId: string): Check {
    const answer = this.#ask(spaceId).then((value) => {
      check.known = { value, since: this.#now() };
      return value;
    });
    const check: Check = { answer, spaceRevision: ZERuv.shared.spaceRevision };
    this.#checks.set(spaceId, check);
    return check;
  }

  /** Asks again, since an outage may have been why there seemed to be none. */
  renew(spaceId: string): Promise<WorkbenchAvailability> {
    if (this.peek(spaceId)?.enabled === false) this.#checks.delete(spaceId);
    return this.resolve(spaceId);
  }

  /** A service without this address will not have it a moment later. Anything else gets a second chance. */
  async #ask(spaceId: string, isLastTry = false): Promise<WorkbenchAvailability> {
    try {
      const capabilities = await this.#service.getCapabilities({ spaceId });
      if (!capabilities.enabled) return UNAVAILABLE;
      return {
        enabled: true,
        maxTimeRangeDays: capabilities.max_time_range_days,
        directTeamWorkflow: capabilities.direct_team_workflow,
      };
    } catch (failure) {
      const isMissing = normalizeWorkspaceError(failure).httpStatus === 404;
      return isMissing || isLastTry ? UNAVAILABLE : this.#ask(spaceId, true);
    }
  }
}

export const summaryWorkbenchAvailability = new SummaryWorkbenchAvailability();
