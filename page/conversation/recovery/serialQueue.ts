/** Runs tasks one after another. A failed task is its caller's matter and never holds up the next. */
export class SerialQueue {
  #tail: Promise<unknown> = Promise.resolve();
  #pending = 0;

  get pending(): number {
    return this.#pending;
  }

  enqueue<Result>(task: () => Result | Promise<Result>): Promise<Result> {
    this.#pending++;
    const result = this.#tail.then(task).finally(() => this.#pending--);
    this.#tail = result.catch(() => {});
    return result;
  }
}
