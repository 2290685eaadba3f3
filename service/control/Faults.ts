import { setTimeout as sleep } from 'node:timers/promises';

export interface Fault {
  /** Any method when absent. */
  method?: string;
  /** A prefix of the path as the request log names it. */
  path: string;
  /** With `status` or `body` the request is answered so, and not carried out. */
  status?: number;
  body?: unknown;
  /** The answer is made at once and held back, so it can be out of date when it arrives. */
  delayMs?: number;
  /** The connection is cut, and the request not carried out. Browsers repeat a request once if its connection was reused. */
  drop?: boolean;
  /** How many requests it hits; all when absent. */
  times?: number;
}

/** The faults that tests have asked for. Of several that match, the one added first is used up first. */
export class Faults {
  #faults: Fault[] = [];
  #release = new AbortController();

  add(fault: Fault): void {
    this.#faults.push({ ...fault, method: fault.method?.toUpperCase(), path: fault.path.replace(/^\//, '') });
  }

  take(method: string, path: string): Fault | undefined {
    const fault = this.#faults.find(
      (candidate) =>
        candidate.times !== 0 && (candidate.method ?? method) === method && path.startsWith(candidate.path),
    );
    if (fault?.times) fault.times--;
    return fault;
  }

  /** Ends early when the faults are cleared. */
  async hold(delayMs: number): Promise<void> {
    await sleep(delayMs, undefined, { signal: this.#release.signal }).catch(() => {});
  }

  clear(): void {
    this.#faults = [];
    this.#release.abort();
    this.#release = new AbortController();
  }
}
