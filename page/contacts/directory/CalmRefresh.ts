const ACTIVATION_REFRESH_TTL_MS = 1000;

/** Lets a refresh run once, however many reasons for it come together: not beside itself, nor right after a success. */
export class CalmRefresh {
  #running: object | undefined;
  #succeededAt = Number.NEGATIVE_INFINITY;

  /** `refresh` answers whether it succeeded. It may ask whether it is still wanted. */
  async run(refresh: (isWanted: () => boolean) => Promise<boolean>): Promise<void> {
    if (this.#running || performance.now() - this.#succeededAt < ACTIVATION_REFRESH_TTL_MS) return;
    const own = {};
    const isWanted = () => this.#running === own;
    this.#running = own;
    try {
      if ((await refresh(isWanted)) && isWanted()) this.#succeededAt = performance.now();
    } finally {
      if (isWanted()) this.#running = undefined;
    }
  }

  reset(): void {
    this.#running = undefined;
    this.#succeededAt = Number.NEGATIVE_INFINITY;
  }
}
