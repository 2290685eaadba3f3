import type { ComposeRecoveryRecord, DraftSource } from '../contracts';

export interface ComposeDraftState {
  revision: number;
  draft: string;
  source: DraftSource;
  /** Of a pending draft: the attempts whose texts make it up. */
  pendingAttemptIds: readonly string[];
}

export interface Entry {
  record: ComposeRecoveryRecord;
  createdAt: number;
  claimedBy?: object;
}

export interface BucketEnv {
  now(): number;
  nextRevision(): number;
  dispose(record: ComposeRecoveryRecord): void;
}

/** What the recovery store holds for one channel. */
export class RecoveryBucket {
  entries: Entry[] = [];
  draftState?: ComposeDraftState;
  touchedAt: number;
  /** One element for each lease. */
  readonly leasedRevisions: number[] = [];
  readonly #env: BucketEnv;
  #draftTouchedAt = 0;

  constructor(env: BucketEnv) {
    this.#env = env;
    this.touchedAt = env.now();
  }

  get isEmpty(): boolean {
    return this.entries.length === 0 && !this.draftState && this.leasedRevisions.length === 0;
  }

  get isInUse(): boolean {
    return this.leasedRevisions.length > 0 || this.entries.some(({ claimedBy }) => claimedBy);
  }

  setDraft(draft: string, pendingAttemptIds: readonly string[] = []): ComposeDraftState {
    const ownSource = draft.trim() ? 'live' : 'empty';
    const source = pendingAttemptIds.length > 0 ? 'pending' : ownSource;
    this.draftState = { revision: this.#env.nextRevision(), draft, source, pendingAttemptIds };
    this.touchedAt = this.#draftTouchedAt = this.#env.now();
    return this.draftState;
  }

  /**
   * Disposes of the entries. A pending draft that loses one of its attempts loses them all and stands on its own from
   * then on, so that its text comes back once, as an ordinary draft. Answers the attempts that went that way.
   */
  drop(dropped: readonly Entry[]): readonly string[] {
    const { draft = '', pendingAttemptIds = [] } = this.draftState ?? {};
    const isOfDraft = ({ record }: Entry) => pendingAttemptIds.includes(record.attemptId);
    const breaksDraft = dropped.some(isOfDraft);
    const gone = this.entries.filter((entry) => dropped.includes(entry) || (breaksDraft && isOfDraft(entry)));
    this.entries = this.entries.filter((entry) => !gone.includes(entry));
    for (const { record } of gone) this.#env.dispose(record);
    if (!breaksDraft) return [];
    this.setDraft(draft);
    return pendingAttemptIds;
  }

  /** Answers whether records went. */
  expire(ttlMs: number): boolean {
    const isOld = (time: number) => this.#env.now() - time >= ttlMs;
    const expired = this.entries.filter(({ claimedBy, createdAt }) => !claimedBy && isOld(createdAt));
    this.drop(expired);
    const state = this.draftState;
    const isNeeded = state && (state.source === 'pending' || this.leasedRevisions.includes(state.revision));
    if (!isNeeded && this.entries.length === 0 && isOld(this.#draftTouchedAt)) this.draftState = undefined;
    return expired.length > 0;
  }
}
