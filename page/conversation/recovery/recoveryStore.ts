import type { ComposeRecoveryRecord } from '../contracts';
import { revokePreviews } from './previews';

interface Entry {
  record: ComposeRecoveryRecord;
  claimedBy?: object;
}

/** What could not be sent and found no editor to return to. It waits for the next one of its channel. */
export class ComposeRecoveryStore {
  /** Oldest first. */
  #entries: Entry[] = [];
  readonly #subscriptions = new Set<{ channelKey: string; listener: () => void }>();

  subscribe(channelKey: string, listener: () => void): () => void {
    const subscription = { channelKey, listener };
    this.#subscriptions.add(subscription);
    return () => this.#subscriptions.delete(subscription);
  }

  list(channelKey: string): ComposeRecoveryRecord[] {
    return this.#of(channelKey).map(({ record }) => record);
  }

  /** The store owns the record's previews now. */
  add(record: ComposeRecoveryRecord): void {
    this.#entries.push({ record });
    this.#notify(record.channelKey);
  }

  /** The first to ask gets all that is unclaimed, so that two views of a channel never restore the same record. */
  claim(channelKey: string, owner: object): ComposeRecoveryRecord[] {
    const entries = this.#of(channelKey);
    for (const entry of entries) entry.claimedBy ??= owner;
    return entries.filter(({ claimedBy }) => claimedBy === owner).map(({ record }) => record);
  }

  release(channelKey: string, owner: object): void {
    const owned = this.#of(channelKey).filter(({ claimedBy }) => claimedBy === owner);
    for (const entry of owned) entry.claimedBy = undefined;
    if (owned.length > 0) this.#notify(channelKey);
  }

  /** The records are back in an editor, which owns their previews now. */
  consume(attemptIds: readonly string[]): void {
    this.#entries = this.#entries.filter(({ record }) => !attemptIds.includes(record.attemptId));
  }

  clearAll(): void {
    for (const { record } of this.#entries) revokePreviews([...record.inlineAttachments, ...record.topAttachments]);
    this.#entries = [];
  }

  #of(channelKey: string): Entry[] {
    return this.#entries.filter(({ record }) => record.channelKey === channelKey);
  }

  #notify(channelKey: string): void {
    for (const subscription of [...this.#subscriptions]) {
      if (subscription.channelKey === channelKey) subscription.listener();
    }
  }
}

export const composeRecoveryStore = new ComposeRecoveryStore();
