const FIRST_CHECK_MS = 5000;
const INTERVAL_MS = 15_000;

/** Looks at a running task now and then, except while a list does so and tells of it. */
export class StatusPoll {
  readonly #check: () => void;
  #timer?: ReturnType<typeof setTimeout>;
  #listHeardAt = Number.NEGATIVE_INFINITY;

  constructor(check: () => void) {
    this.#check = check;
  }

  start(): void {
    if (this.#timer !== undefined) return;
    const untilListIsSilent = this.#listHeardAt + INTERVAL_MS - Date.now();
    this.#schedule(untilListIsSilent > 0 ? untilListIsSilent : FIRST_CHECK_MS);
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  /** A list has just looked at the task. When it falls silent, the poll goes on. */
  hearList(): void {
    this.#listHeardAt = Date.now();
    this.#restart();
  }

  loseList(): void {
    this.#listHeardAt = Number.NEGATIVE_INFINITY;
    this.#restart();
  }

  #restart(): void {
    if (this.#timer === undefined) return;
    this.stop();
    this.start();
  }

  #schedule(delay: number): void {
    this.#timer = setTimeout(() => {
      this.#schedule(INTERVAL_MS);
      this.#check();
    }, delay);
  }
}
