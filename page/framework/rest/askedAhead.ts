import type { HttpReply } from './http';

/**
 * Answers that are on their way before the code is there that needs them. The first who then makes the same request, of
 * the same address as the same user in the same space, gets that answer. Whoever asks ahead knows when it is too old.
 */
export class AskedAhead {
  readonly #replies = new Map<string, Promise<HttpReply>>();
  /** What is being asked ahead just now. */
  #asking: string[] | undefined;

  /** All that is asked while this function runs goes ahead. Answers how to forget it, and whether nobody has taken it. */
  ask(send: () => unknown[]): (() => void) & { isWaiting(): boolean } {
    const keys: string[] = [];
    this.#asking = keys;
    void Promise.allSettled(send());
    this.#asking = undefined;
    const forget = () => {
      for (const key of keys) this.#replies.delete(key);
    };
    return Object.assign(forget, { isWaiting: () => keys.some((key) => this.#replies.has(key)) });
  }

  /** `request` is all that the answer depends on. */
  take(request: readonly unknown[], send: () => Promise<HttpReply>): Promise<HttpReply> {
    if (!this.#asking && this.#replies.size === 0) return send();
    const key = JSON.stringify(request);
    const reply = this.#replies.get(key) ?? send();
    this.#replies.delete(key);
    if (this.#asking) {
      this.#asking.push(key);
      this.#replies.set(key, reply);
      reply.catch(() => this.#replies.delete(key));
    }
    return reply;
  }
}
