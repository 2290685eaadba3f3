import { type Clock, systemClock } from '@/imClient/clock';
import { isJsonObject } from '@/imClient/frames';
import { KeyedListeners, Listeners, type Unsubscribe } from '@/imClient/listeners';
import { atLeast, type Claim, type ClaimStore } from './claimRules';
import { DATABASE_NAME, IndexedDbAlertClaimStore } from './databaseStore';
import { InMemoryAlertClaimStore } from './memoryStore';
import { ResilientAlertClaimStore } from './resilientStore';

const DEFAULT_SETTLEMENT_MS = 500;
const DEFAULT_SUPPRESSION_GRACE_MS = 50;

interface ClaimInput {
  accountId: string;
  messageId?: string;
  clientMsgNo?: string;
}

interface ClaimRequest extends ClaimInput {
  /** For the other windows, which may alert better than this one. */
  headStartMs?: number;
  /** Whether this window has the message in view. */
  shouldSuppress?(): Promise<boolean>;
  /** Calls back whenever that may have changed. */
  subscribeSuppressionChanges?(onChange: () => void): Unsubscribe;
  isStillEligible?(): Promise<boolean>;
  alert(): Promise<void>;
}

interface CoordinatorOptions {
  claimStore: ClaimStore;
  /** Only shortens the waits: the store alone decides who alerts. */
  channel?: BroadcastChannel;
  settlementMs?: number;
  suppressionGraceMs?: number;
  clock?: Clock;
}

type Announcement = { type: 'candidate'; key: string } | { type: 'settled'; key: string; state: Claim['state'] };

function buildAlertClaimKey({ accountId, messageId, clientMsgNo }: ClaimInput): string | undefined {
  const id = messageId || clientMsgNo;
  return accountId && id ? JSON.stringify([accountId, id]) : undefined;
}

/**
 * Every window gets every message. At most one of them alerts it, and none does when any has it in view: each waits
 * on the same pending claim, a window that sees the message suppresses it, and else the first commit wins.
 */
export class SingleAlertCoordinator {
  readonly #store: ClaimStore;
  readonly #channel: BroadcastChannel | undefined;
  readonly #settlementMs: number;
  readonly #graceMs: number;
  readonly #clock: Clock;
  readonly #settled = new KeyedListeners();
  readonly #closing = new Listeners<[]>();

  constructor({ claimStore, channel, settlementMs, suppressionGraceMs, clock = systemClock }: CoordinatorOptions) {
    this.#store = claimStore;
    this.#channel = channel;
    this.#settlementMs = atLeast(0, settlementMs, DEFAULT_SETTLEMENT_MS);
    this.#graceMs = atLeast(0, suppressionGraceMs, DEFAULT_SUPPRESSION_GRACE_MS);
    this.#clock = clock;
    channel?.addEventListener('message', ({ data }) => {
      if (isJsonObject(data) && data.type === 'settled') this.#settled.emit(String(data.key));
    });
  }

  /** Answers whether this window has alerted. */
  async runOnce(request: ClaimRequest): Promise<boolean> {
    const key = buildAlertClaimKey(request);
    if (!key || !(await this.#win(key, request))) return false;
    this.#announce({ type: 'settled', key, state: 'alerted' });
    await request.alert();
    return true;
  }

  /** Marks the message as needing no alert. False when it is too late for that. */
  async claimOnly(input: ClaimInput): Promise<boolean> {
    const key = buildAlertClaimKey(input);
    return key !== undefined && this.#suppress(key);
  }

  close(): void {
    this.#channel?.close();
    this.#closing.emit();
  }

  async #win(key: string, request: ClaimRequest): Promise<boolean> {
    const start = this.#clock.now();
    const claim = await this.#store.prepare(key, start + this.#settlementMs, start);
    if (claim.state !== 'pending') return false;

    // The checks take turns, so the last one answers for all that came before it.
    let lastCheck = Promise.resolve(false);
    const check = () => {
      lastCheck = lastCheck
        .catch(() => false)
        .then(async (suppressed) => suppressed || ((await request.shouldSuppress?.()) === true && this.#suppress(key)));
      return lastCheck;
    };

    const stopWatching = request.subscribeSuppressionChanges?.(() => void check().catch(() => {}));
    try {
      if (await check()) return false;
      this.#announce({ type: 'candidate', key });
      if (!(await this.#staysPending(key, claim, claim.readyAt + (request.headStartMs ?? 0)))) return false;
      // A row may have been drawn unannounced. Found only by the last check, it would race the other windows' commit.
      if (await check()) return false;
      if (stopWatching && !(await this.#staysPending(key, claim, this.#clock.now() + this.#graceMs))) return false;
    } finally {
      stopWatching?.();
    }

    if ((await check()) || !(await this.#isPending(key, claim))) return false;
    if ((await request.isStillEligible?.()) === false) return false;
    return this.#store.commit(key, this.#clock.now());
  }

  async #staysPending(key: string, claim: Claim, until: number): Promise<boolean> {
    while (this.#clock.now() < until) {
      await this.#waitForNews(key, until - this.#clock.now());
      if (!(await this.#isPending(key, claim))) return false;
    }
    return true;
  }

  async #isPending(key: string, { readyAt }: Claim): Promise<boolean> {
    return (await this.#store.prepare(key, readyAt, this.#clock.now())).state === 'pending';
  }

  #waitForNews(key: string, longestMs: number): Promise<void> {
    return new Promise((resolve) => {
      const wake = () => {
        for (const stop of stops) stop();
        resolve();
      };
      const stops = [this.#clock.after(longestMs, wake), this.#settled.add(key, wake), this.#closing.add(wake)];
    });
  }

  async #suppress(key: string): Promise<boolean> {
    const taken = await this.#store.suppress(key, this.#clock.now());
    if (taken) {
      this.#announce({ type: 'settled', key, state: 'suppressed' });
      // A window doesn't hear its own announcements.
      this.#settled.emit(key);
    }
    return taken;
  }

  #announce(announcement: Announcement): void {
    try {
      this.#channel?.postMessage(announcement);
    } catch {
      // The channel is closed. The other windows find out when their wait ends.
    }
  }
}

function createBrowserSingleAlertCoordinator(): SingleAlertCoordinator {
  const memory = new InMemoryAlertClaimStore();
  const { indexedDB, BroadcastChannel } = globalThis;
  return new SingleAlertCoordinator({
    claimStore: indexedDB ? new ResilientAlertClaimStore(new IndexedDbAlertClaimStore(indexedDB), memory) : memory,
    channel: BroadcastChannel && new BroadcastChannel(DATABASE_NAME),
  });
}

let windowCoordinator: SingleAlertCoordinator | undefined;

export function getBrowserSingleAlertCoordinator(): SingleAlertCoordinator {
  windowCoordinator ??= createBrowserSingleAlertCoordinator();
  return windowCoordinator;
}
