/**
 * Runs one job at a time for each key. A request that comes while a job runs gets a run of its own afterwards,
 * because the running one may have read its answer before the change that caused the request.
 * Requests that wait share that next run.
 */
export class SerialRuns {
  readonly #running = new Map<string, Promise<void>>();
  readonly #next = new Map<string, Promise<void>>();

  run(key: string, job: () => Promise<void>): Promise<void> {
    const waiting = this.#next.get(key);
    if (waiting) return waiting;
    const running = this.#running.get(key);
    if (!running) return this.#start(key, job);

    const start = () => {
      this.#next.delete(key);
      return this.#start(key, job);
    };
    const next = running.then(start, start);
    this.#next.set(key, next);
    return next;
  }

  #start(key: string, job: () => Promise<void>): Promise<void> {
    const running = job().finally(() => this.#running.delete(key));
    this.#running.set(key, running);
    return running;
  }
}
