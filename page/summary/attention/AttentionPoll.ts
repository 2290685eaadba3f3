const BASE_INTERVAL_MS = 15_000;
const MAX_INTERVAL_MS = 60_000;
const UNCHANGED_BEFORE_SLOWING = 3;
/** Spreads the polls of many clients. */
const JITTER_RATIO = 0.1;

/** Asks for the count again and again, and less often while nothing changes or the service fails. */
export class AttentionPoll {
  readonly #ask: () => Promise<number>;
  #isRunning = false;
  #isAsking = false;
  #timer?: ReturnType<typeof setTimeout>;
  #intervalMs = BASE_INTERVAL_MS;
  #unchanged = 0;
  #lastCount?: number;

  constructor(ask: () => Promise<number>) {
    this.#ask = ask;
  }

  /** The first question comes after one interval. */
  start(): void {
    this.#isRunning = true;
    this.#schedule();
  }

  stop(): void {
    this.#isRunning = false;
    clearTimeout(this.#timer);
  }

  /** Something has happened, so there may be news: asks at once, and often again. */
  wake(): void {
    this.#intervalMs = BASE_INTERVAL_MS;
    this.#unchanged = 0;
    if (this.#isRunning) void this.#poll();
  }

  #schedule(): void {
    clearTimeout(this.#timer);
    if (!this.#isRunning) return;
    const jitter = 1 + (2 * Math.random() - 1) * JITTER_RATIO;
    this.#timer = setTimeout(() => void this.#poll(), Math.round(this.#intervalMs * jitter));
  }

  async #poll(): Promise<void> {
    if (this.#isAsking) return;
    clearTimeout(this.#timer);
    this.#isAsking = true;
    const count = await this.#ask().catch(() => undefined);
    this.#isAsking = false;
    this.#pace(count);
    this.#schedule();
  }

  #pace(count: number | undefined): void {
    if (count !== undefined && count !== this.#lastCount) {
      this.#lastCount = count;
      this.#unchanged = 0;
      this.#intervalMs = BASE_INTERVAL_MS;
    } else if (count === undefined || ++this.#unchanged === UNCHANGED_BEFORE_SLOWING) {
      this.#unchanged = 0;
      this.#intervalMs = Math.min(2 * this.#intervalMs, MAX_INTERVAL_MS);
    }
  }
}
