/** The timers of one owner, which it can cancel together. */
export class Timers {
  #pending: ReturnType<typeof setTimeout>[] = [];

  after(milliseconds: number, run: () => void): void {
    this.#pending.push(setTimeout(run, milliseconds));
  }

  cancel(): void {
    for (const timer of this.#pending.splice(0)) clearTimeout(timer);
  }
}
