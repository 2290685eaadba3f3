import { getCurrentSpaceId } from '../client/marketRequest';

/**
 * Answers that hold for as long as the user stays in a space. Whoever asks while a request runs shares it, and a failed
 * one is made again by the next.
 */
export class SpaceCache<Value> {
  readonly #answers = new Map<string, Promise<Value>>();
  #spaceId?: string;

  /** `fresh` asks the service again, though there is an answer. */
  get(key: string, load: () => Promise<Value>, { fresh = false } = {}): Promise<Value> {
    const spaceId = getCurrentSpaceId();
    if (spaceId !== this.#spaceId) this.clear();
    this.#spaceId = spaceId;

    const known = this.#answers.get(key);
    if (known && !fresh) return known;
    const answer = load();
    this.#answers.set(key, answer);
    answer.catch(() => {
      if (this.#answers.get(key) === answer) this.#answers.delete(key);
    });
    return answer;
  }

  clear(): void {
    this.#answers.clear();
  }
}
