import { ListenerList } from '../registry/listenerList';
import { LatestAnswer } from './latestAnswer';

/** Asks for the page at a cursor, or for the first one. The last page has no `next`. */
export type PageSource<Item, Cursor> = (cursor?: Cursor) => Promise<{ items: readonly Item[]; next?: Cursor }>;

export interface PagedListState<Item> {
  items: readonly Item[];
  /** Which request is under way, or has failed. */
  step: 'first' | 'more';
  status: 'idle' | 'loading' | 'failed';
  error?: unknown;
  hasMore: boolean;
}

/** A list that comes page by page. The newest request wins, a failed page is never skipped, and no item is there twice. */
export class PagedList<Item, Cursor = number> {
  readonly #idOf: (item: Item) => string | number;
  readonly #latest = new LatestAnswer();
  readonly #listeners = new ListenerList();
  #state: PagedListState<Item> = { items: [], step: 'first', status: 'idle', hasMore: false };
  #source?: PageSource<Item, Cursor>;
  #next?: Cursor;

  constructor(idOf: (item: Item) => string | number) {
    this.#idOf = idOf;
  }

  readonly getSnapshot = (): PagedListState<Item> => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener);

  /** Starts anew. What is listed stays in view until the first page replaces it. */
  start(source: PageSource<Item, Cursor>): Promise<void> {
    this.#source = source;
    this.#next = undefined;
    return this.#request('first');
  }

  /** Safe to call whenever the list's end is in view. After a failure only `retry` asks again. */
  readonly loadMore = async (): Promise<void> => {
    if (this.#state.status === 'idle' && this.#state.hasMore) await this.#request('more');
  };

  readonly retry = async (): Promise<void> => {
    if (this.#state.status === 'failed') await this.#request(this.#state.step);
  };

  /** Empties the list and drops the answers that are on their way. */
  clear(): void {
    this.#latest.drop();
    this.#publish({ items: [], step: 'first', status: 'idle', hasMore: false });
  }

  async #request(step: 'first' | 'more'): Promise<void> {
    const source = this.#source;
    if (!source) return;
    this.#publish({ items: this.#state.items, step, status: 'loading', hasMore: step === 'more' });
    await this.#latest.run(
      () => source(this.#next),
      ({ items, next }) => {
        this.#next = next;
        const all = step === 'more' ? [...this.#state.items, ...items] : items;
        const once = [...new Map(all.map((item) => [this.#idOf(item), item])).values()];
        this.#publish({ items: once, step, status: 'idle', hasMore: next !== undefined });
      },
      (error) => this.#publish({ ...this.#state, status: 'failed', error }),
    );
  }

  #publish(state: PagedListState<Item>): void {
    this.#state = state;
    this.#listeners.call();
  }
}
