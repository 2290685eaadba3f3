import type { Cancel, Clock } from '@/imClient/clock';

interface Timer {
  at: number;
  run?: () => void;
}

/** A Thursday morning, the same in every run. */
const START = Date.UTC(2026, 0, 15, 9);

/** Time that stands still until `pass` takes it from one timer to the next. */
export class VirtualTime implements Clock {
  #now = START;
  /** The next one comes last. */
  readonly #timers: Timer[] = [];
  #atWork = 0;

  readonly now = (): number => this.#now;

  after(ms: number, run: () => void): Cancel {
    const timer: Timer = { at: this.#now + Math.max(0, Math.ceil(ms) || 0), run };
    let [low, high] = [0, this.#timers.length];
    while (low < high) {
      const middle = (low + high) >>> 1;
      if ((this.#timers[middle]?.at ?? 0) > timer.at) low = middle + 1;
      else high = middle;
    }
    this.#timers.splice(low, 0, timer);
    return () => {
      timer.run = undefined;
    };
  }

  wait(ms: number): Promise<void> {
    return new Promise((resolve) => this.after(ms, resolve));
  }

  /** Time waits for work that really takes some. */
  async during<Result>(work: Promise<Result>): Promise<Result> {
    this.#atWork++;
    try {
      return await work;
    } finally {
      this.#atWork--;
    }
  }

  async pass(ms: number): Promise<void> {
    const end = this.#now + ms;
    await this.#settle();
    for (let next = this.#timers.at(-1); next && next.at <= end; next = this.#timers.at(-1)) {
      this.#timers.pop();
      if (!next.run) continue;
      this.#now = next.at;
      next.run();
      await this.#settle();
    }
    this.#now = end;
  }

  /** Until every promise that can go on has. */
  async #settle(): Promise<void> {
    do await new Promise((resolve) => setImmediate(resolve));
    while (this.#atWork > 0);
  }
}
