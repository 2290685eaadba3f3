import type { Claim, ClaimStore } from './claimRules';

const MAX_REMEMBERED_KEYS = 10_000;

/** A key for which the primary store has failed stays with the fallback; the others keep trying the primary. */
export class ResilientAlertClaimStore implements ClaimStore {
  readonly #primary: ClaimStore;
  readonly #fallback: ClaimStore;
  /** The least recently used first. */
  readonly #fallenBack = new Set<string>();

  constructor(primary: ClaimStore, fallback: ClaimStore) {
    this.#primary = primary;
    this.#fallback = fallback;
  }

  prepare(key: string, readyAt: number, now: number): Promise<Claim> {
    return this.#ask(key, (store) => store.prepare(key, readyAt, now));
  }

  suppress(key: string, now: number): Promise<boolean> {
    return this.#ask(key, (store) => store.suppress(key, now));
  }

  /** When the primary breaks at this last step the fallback has no claim yet, and the alert would be lost. */
  commit(key: string, now: number): Promise<boolean> {
    return this.#ask(
      key,
      (store) => store.commit(key, now),
      () => this.#fallback.prepare(key, now, now),
    );
  }

  async #ask<Result>(key: string, operation: (store: ClaimStore) => Promise<Result>, onMove?: () => Promise<unknown>) {
    if (!this.#fallenBack.delete(key)) {
      try {
        return await operation(this.#primary);
      } catch {
        await onMove?.();
      }
    }
    this.#fallenBack.add(key);
    const [oldest = ''] = this.#fallenBack;
    if (this.#fallenBack.size > MAX_REMEMBERED_KEYS) this.#fallenBack.delete(oldest);
    return operation(this.#fallback);
  }
}
