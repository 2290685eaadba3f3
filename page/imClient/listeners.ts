export type Unsubscribe = () => void;

/**
 * Listeners in the order of registration. A dispatch runs over the list as it was when it began,
 * and a listener that throws doesn't keep the others from running.
 */
export class Listeners<Args extends unknown[]> {
  readonly #listeners = new Set<(...args: Args) => void>();

  get isEmpty(): boolean {
    return this.#listeners.size === 0;
  }

  add(listener: (...args: Args) => void): Unsubscribe {
    this.#listeners.add(listener);
    return () => this.remove(listener);
  }

  remove(listener: (...args: Args) => void): void {
    this.#listeners.delete(listener);
  }

  emit(...args: Args): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(...args);
      } catch (error) {
        console.error('[im] a listener threw', error);
      }
    }
  }
}

/** Listeners for one key each, so that an event costs nothing for those who wait for another. */
export class KeyedListeners {
  readonly #byKey = new Map<string, Listeners<[]>>();

  add(key: string, listener: () => void): Unsubscribe {
    const listeners = this.#byKey.get(key) ?? new Listeners();
    this.#byKey.set(key, listeners);
    const remove = listeners.add(() => listener());
    return () => {
      remove();
      if (this.#byKey.get(key)?.isEmpty) this.#byKey.delete(key);
    };
  }

  emit(key: string): void {
    this.#byKey.get(key)?.emit();
  }
}
