import type { Unsubscribe } from '@/imClient/listeners';

/** Delivers one change to every subscriber before the next, also when a subscriber causes that next one. */
export class ChangeQueue<Change> {
  readonly #listeners = new Set<(change: Change) => void>();
  readonly #waiting = new Set<Change>();
  #delivering = false;

  subscribe(listener: (change: Change) => void): Unsubscribe {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** A change that is waiting already is delivered once. */
  push(change: Change): void {
    this.#waiting.add(change);
    if (this.#delivering) return;
    this.#delivering = true;
    for (const next of this.#waiting) {
      this.#waiting.delete(next);
      for (const listener of [...this.#listeners]) this.#deliver(listener, next);
    }
    this.#delivering = false;
  }

  #deliver(listener: (change: Change) => void, change: Change): void {
    try {
      if (this.#listeners.has(listener)) listener(change);
    } catch (error) {
      console.error('[im-conversations] subscriber failed', error);
    }
  }
}
