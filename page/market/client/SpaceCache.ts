import { getCurrentSpaceId } from './marketRequest';

interface Options {
  /** Asks the service again, though there is an answer. */
  fresh?: boolean;
  /** The space in which a longer piece of work began; by default the current one. */
  spaceId?: string;
}

/**
 * Answers that hold for as long as the user stays in a space. Whoever asks while a request runs shares it, and a failed
 * one is made again by the next.
 */
export class SpaceCache<Value> {
  readonly #answers = new Map<string, Promise<Value>>();
  #spaceId?: string;

  /** `load` gets no caller's signal, since others may wait for the same answer. */
  get(key: string, load: () => Promise<Value>, { fresh, spaceId = getCurrentSpaceId() }: Options = {}): Promise<Value> {
    if (spaceId !== this.#spaceId) this.#answers.clear();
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
}
