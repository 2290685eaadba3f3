import { createAsyncCache } from '@/framework/requests/asyncCache';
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
  readonly #answers = createAsyncCache<Value>({ ttlMs: Number.POSITIVE_INFINITY });
  #spaceId?: string;

  /** `load` gets no caller's signal, since others may wait for the same answer. */
  get(key: string, load: () => Promise<Value>, { fresh, spaceId = getCurrentSpaceId() }: Options = {}): Promise<Value> {
    if (spaceId !== this.#spaceId) this.#answers.invalidate();
    else if (fresh) this.#answers.invalidate(key);
    this.#spaceId = spaceId;
    return this.#answers.get(key, load);
  }
}
