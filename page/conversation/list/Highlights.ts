/** The theme's `--vz-duration-highlight`. */
const HIGHLIGHT_MS = 2000;

/** Ends highlights by the clock. An animation's end won't do: its row may leave the document before that. */
export class Highlights {
  readonly #running = new Map<string, { end(): void; timer: ReturnType<typeof setTimeout> }>();

  /** One that is already running keeps its time, but ends for the latest caller: a reload brings other objects. */
  endInTime(name: string, end: () => void): void {
    const running = this.#running.get(name);
    if (running) {
      running.end = end;
      return;
    }
    this.#running.set(name, { end, timer: setTimeout(() => this.#end(name), HIGHLIGHT_MS) });
  }

  /** The messages may outlive the view. */
  stop(): void {
    for (const name of [...this.#running.keys()]) this.#end(name);
  }

  #end(name: string): void {
    const ending = this.#running.get(name);
    this.#running.delete(name);
    clearTimeout(ending?.timer);
    ending?.end();
  }
}
