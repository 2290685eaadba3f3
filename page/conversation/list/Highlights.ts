/** The theme's `--vz-duration-highlight`. */
const HIGHLIGHT_MS = 2000;

/** Ends highlights by the clock. An animation's end won't do: its row may leave the document before that. */
export class Highlights {
  readonly #timers = new Map<string, ReturnType<typeof setTimeout>>();

  /** A highlight that is already running keeps its end. */
  endInTime(name: string, end: () => void): void {
    if (this.#timers.has(name)) return;
    const timer = setTimeout(() => {
      this.#timers.delete(name);
      end();
    }, HIGHLIGHT_MS);
    this.#timers.set(name, timer);
  }

  stop(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer);
    this.#timers.clear();
  }
}
