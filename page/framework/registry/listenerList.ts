/** Listeners in order of addition. One that is added twice is called twice; one may remove itself while called. */
export class ListenerList<Values extends unknown[] = []> {
  readonly #listeners: ((...values: Values) => void)[] = [];
  readonly #onFailure: ((error: unknown) => void) | undefined;

  /** With `onFailure`, a listener that throws does not keep the later ones from being called. */
  constructor(onFailure?: (error: unknown) => void) {
    this.#onFailure = onFailure;
  }

  /** Answers the removal. */
  add(listener: (...values: Values) => void): () => void {
    this.#listeners.push(listener);
    return () => this.remove(listener);
  }

  remove(listener: (...values: Values) => void): void {
    const index = this.#listeners.indexOf(listener);
    if (index >= 0) this.#listeners.splice(index, 1);
  }

  clear(): void {
    this.#listeners.length = 0;
  }

  call(...values: Values): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(...values);
      } catch (error) {
        if (!this.#onFailure) throw error;
        this.#onFailure(error);
      }
    }
  }
}
