import type { ComposeRecoveryRecord, DraftSource, PendingDraft } from '../contracts';
import { revokePreviews } from './previews';
import { type BucketEnv, type ComposeDraftState, RecoveryBucket } from './recoveryBucket';

const DEFAULTS = {
  maxChannels: 50,
  maxRecordsPerChannel: 20,
  /** 0 keeps everything. */
  ttlMs: 30 * 60 * 1000,
  now: () => Date.now(),
  dispose: (record: ComposeRecoveryRecord) => revokePreviews([...record.inlineAttachments, ...record.topAttachments]),
};

/**
 * Keeps, for each channel, what could not be sent and found no editor to return to, and the state that ties the
 * stored draft to the attempts in flight. It lives as long as the page. What is claimed or leased is never dropped.
 */
export class ComposeRecoveryStore {
  readonly #options: typeof DEFAULTS;
  readonly #env: BucketEnv;
  readonly #buckets = new Map<string, RecoveryBucket>();
  readonly #subscriptions = new Set<{ channelKey: string; listener: () => void }>();
  #lastRevision = 0;

  constructor(options: Partial<typeof DEFAULTS> = {}) {
    this.#options = { ...DEFAULTS, ...options };
    this.#env = { ...this.#options, nextRevision: () => ++this.#lastRevision };
  }

  // Records

  subscribe(channelKey: string, listener: () => void): () => void {
    const subscription = { channelKey, listener };
    this.#subscriptions.add(subscription);
    return () => this.#subscriptions.delete(subscription);
  }

  list(channelKey: string): ComposeRecoveryRecord[] {
    return this.#buckets.get(channelKey)?.entries.map(({ record }) => record) ?? [];
  }

  /** Answers whether the store holds this very record now, and with it its preview addresses. */
  add(record: ComposeRecoveryRecord): boolean {
    const { channelKey, attemptId } = record;
    this.#expireAll();
    const bucket = this.#open(channelKey);
    const twin = bucket.entries.find((entry) => entry.record.attemptId === attemptId);
    if (twin) return twin.record === record;

    const isAccepted = this.#makeRoom(bucket, attemptId);
    if (isAccepted) {
      bucket.touchedAt = this.#options.now();
      bucket.entries.push({ record, createdAt: bucket.touchedAt });
    }
    this.#notify(channelKey);
    return isAccepted;
  }

  /** The first to ask gets all that is unclaimed, so that two views of a channel never restore the same record. */
  claim(channelKey: string, owner: object): ComposeRecoveryRecord[] {
    this.#expire(channelKey);
    const entries = this.#buckets.get(channelKey)?.entries ?? [];
    for (const entry of entries) entry.claimedBy ??= owner;
    return entries.filter(({ claimedBy }) => claimedBy === owner).map(({ record }) => record);
  }

  release(channelKey: string, owner: object): void {
    const owned = this.#buckets.get(channelKey)?.entries.filter(({ claimedBy }) => claimedBy === owner) ?? [];
    if (owned.length === 0) return;
    for (const entry of owned) entry.claimedBy = undefined;
    this.#expire(channelKey);
    this.#notify(channelKey);
  }

  /** The records are back in an editor, which owns their previews now and reads `draft`. */
  consume(channelKey: string, owner: object, attemptIds: readonly string[], draft: string): void {
    const bucket = this.#buckets.get(channelKey);
    const kept = bucket?.entries.filter(
      ({ claimedBy, record }) => claimedBy !== owner || !attemptIds.includes(record.attemptId),
    );
    if (!bucket || !kept || kept.length === bucket.entries.length) return;
    bucket.entries = kept;
    bucket.setDraft(draft);
    this.#notify(channelKey);
  }

  clearAll(): void {
    for (const channelKey of [...this.#buckets.keys()]) this.#evict(channelKey);
  }

  // The draft's state

  /** Leases the state of this draft, so that it outlasts the send that begins now. */
  captureDraftRevision(channelKey: string, draft: string): number {
    if (this.#expire(channelKey)) this.#notify(channelKey);
    const bucket = this.#open(channelKey);
    const { revision } = bucket.draftState?.draft === draft ? bucket.draftState : bucket.setDraft(draft);
    bucket.leasedRevisions.push(revision);
    return revision;
  }

  releaseDraftRevision(channelKey: string, revision: number): void {
    const leases = this.#buckets.get(channelKey)?.leasedRevisions ?? [];
    if (leases.includes(revision)) leases.splice(leases.indexOf(revision), 1);
  }

  /** Answers the new revision. */
  recordDraft(
    channelKey: string,
    { draft, source, pendingDrafts }: { draft: string; source: DraftSource; pendingDrafts: readonly PendingDraft[] },
  ): number {
    this.#expireAll();
    const pending = source === 'pending' ? pendingDrafts.filter(({ draftText }) => draftText.trim()) : [];
    const attemptIds = pending.map(({ attemptId }) => attemptId);
    return this.#open(channelKey).setDraft(draft, attemptIds).revision;
  }

  draftState(channelKey: string): Readonly<ComposeDraftState> | undefined {
    if (this.#expire(channelKey)) this.#notify(channelKey);
    return this.#buckets.get(channelKey)?.draftState;
  }

  /** The attempts whose texts make up this draft; none when it is the user's own text. */
  matchPendingDraft(channelKey: string, draft: string): string[] {
    const state = this.draftState(channelKey);
    return state?.draft === draft ? [...state.pendingAttemptIds] : [];
  }

  /** False when the room was made by giving up the pending draft that the new attempt belongs to. */
  #makeRoom(bucket: RecoveryBucket, attemptId: string): boolean {
    while (bucket.entries.length >= this.#options.maxRecordsPerChannel) {
      const oldest = bucket.entries.find(({ claimedBy }) => !claimedBy);
      if (!oldest) break;
      if (bucket.drop([oldest]).includes(attemptId)) return false;
    }
    return true;
  }

  #open(channelKey: string): RecoveryBucket {
    const known = this.#buckets.get(channelKey);
    if (known) return known;
    const idle = [...this.#buckets].filter(([, { isInUse }]) => !isInUse);
    for (const [key] of idle.sort(([, a], [, b]) => a.touchedAt - b.touchedAt)) {
      if (this.#buckets.size >= this.#options.maxChannels) this.#evict(key);
    }
    const bucket = new RecoveryBucket(this.#env);
    this.#buckets.set(channelKey, bucket);
    return bucket;
  }

  #evict(channelKey: string): void {
    for (const record of this.list(channelKey)) this.#options.dispose(record);
    this.#buckets.delete(channelKey);
    this.#notify(channelKey);
  }

  #expire(channelKey: string): boolean {
    const bucket = this.#buckets.get(channelKey);
    const lostRecords = this.#options.ttlMs > 0 && Boolean(bucket?.expire(this.#options.ttlMs));
    if (bucket?.isEmpty) this.#buckets.delete(channelKey);
    return lostRecords;
  }

  #expireAll(): void {
    for (const channelKey of [...this.#buckets.keys()]) if (this.#expire(channelKey)) this.#notify(channelKey);
  }

  #notify(channelKey: string): void {
    for (const subscription of [...this.#subscriptions]) {
      if (subscription.channelKey === channelKey) subscription.listener();
    }
  }
}

export const composeRecoveryStore = new ComposeRecoveryStore();
