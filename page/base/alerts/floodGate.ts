/**
 * Runs jobs at once, as long as few of one key are under way. Of a flood only the newest is kept, and runs when the
 * others have ended. So ten thousand messages in one chat don't become ten thousand claims, notifications and tones.
 */
export class FloodGate {
  readonly #limit: number;
  readonly #byKey = new Map<string, { running: number; newest?: () => Promise<void> }>();

  constructor(limit: number) {
    this.#limit = limit;
  }

  async run(key: string, job: () => Promise<void>): Promise<void> {
    const state = this.#byKey.get(key) ?? { running: 0 };
    this.#byKey.set(key, state);
    if (state.running >= this.#limit || state.newest) {
      state.newest = job;
      return;
    }
    state.running++;
    try {
      await job();
    } finally {
      if (--state.running === 0) {
        this.#byKey.delete(key);
        if (state.newest) await this.run(key, state.newest);
      }
    }
  }
}
