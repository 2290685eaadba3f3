/*
 * Keeps claims in a Map, and clears out expired or surplus ones when a new key is written.
 */
import { type AlertClaimRecord, type Decision, RecordClaimStore } from './claimRules';

/** Holds for one window only. */
export class InMemoryAlertClaimStore extends RecordClaimStore {
  readonly #records = new Map<string, AlertClaimRecord>();

  /**
   * Nothing is awaited between the read and the write, so no other call can decide on the same
   * record meanwhile.
   */
  protected async transact<Result>(key: string, now: number, decide: Decision<Result>): Promise<Result> {
    const held = this.#records.get(key);
    const { result, write } = decide(held);
    if (write) this.#records.set(key, write);
    if (write && !held) this.#makeRoom(key, now);
    return result;
  }

  /** One record was added, so at most one is too many. */
  #makeRoom(keptKey: string, now: number): void {
    let earliest: AlertClaimRecord | undefined;
    for (const record of this.#records.values()) {
      if (record.expiresAt <= now) this.#records.delete(record.key);
      else if (record.key !== keptKey && (!earliest || record.expiresAt < earliest.expiresAt)) earliest = record;
    }
    // Expired records are already gone here, so a live claim is given up only if that didn't free
    // enough room.
    if (earliest && this.#records.size > this.maxRecords) this.#records.delete(earliest.key);
  }
}
