import { subscribeBus } from '../app/bus';
import { ListenerList } from '../registry/listenerList';
import { LatestAnswer } from './latestAnswer';

export interface Page<Item, Cursor> {
  items: readonly Item[];
  /** The last page has none. */
  next?: Cursor;
  /** How many items the whole list has, where the service says so. */
  total?: number;
}

/** Asks for the page at a cursor, or for the first one. The signal fires when the answer no longer counts. */
export type PageSource<Item, Cursor> = (cursor: Cursor | undefined, signal: AbortSignal) => Promise<Page<Item, Cursor>>;

export interface PagedListState<Item> {
  items: readonly Item[];
  /** Which request is under way, or has failed. */
  step: 'first' | 'more';
  status: 'idle' | 'loading' | 'failed';
  error?: unknown;
  hasMore: boolean;
  total?: number;
}

/**
 * A list that comes page by page. The newest request wins, a failed page is never skipped, and no item is there twice.
 * From `start` to `clear` it also reads itself anew when something has changed elsewhere.
 */
export class PagedList<Item, Cursor = number> {
  readonly #idOf: (item: Item) => string | number;
  readonly #latest = new LatestAnswer();
  readonly #listeners = new ListenerList();
  #state: PagedListState<Item> = { items: [], step: 'first', status: 'idle', hasMore: false };
  #source?: PageSource<Item, Cursor>;
  #next?: Cursor;
  #running = new AbortController();
  #stopRenewing?: () => void;
  /** While the newest one runs. */
  #renewal?: Promise<void>;

  constructor(idOf: (item: Item) => string | number) {
    this.#idOf = idOf;
  }

  readonly getSnapshot = (): PagedListState<Item> => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener);

  /** Starts anew. What is listed stays in view until the first page replaces it. */
  start(source: PageSource<Item, Cursor>): Promise<void> {
    this.#source = source;
    this.#stopRenewing ??= subscribeBus('vz:outdated', () => void this.renew());
    return this.#request('first');
  }

  /** Safe to call whenever the list's end is in view. After a failure only `retry` asks again. */
  readonly loadMore = async (): Promise<void> => {
    while (this.#renewal) await this.#renewal;
    if (this.#state.status === 'idle' && this.#state.hasMore) await this.#request('more');
  };

  readonly retry = async (): Promise<void> => {
    if (this.#state.status === 'failed') await this.#request(this.#state.step);
  };

  /** What is listed may have changed. The list stays in view meanwhile. */
  renew(): Promise<void> {
    const renewal = this.#renew().finally(() => {
      if (this.#renewal === renewal) this.#renewal = undefined;
    });
    this.#renewal = renewal;
    return renewal;
  }

  /** Empties the list and drops the answers that are on their way. */
  clear(): void {
    this.#latest.drop();
    this.#running.abort();
    this.#stopRenewing?.();
    this.#stopRenewing = undefined;
    this.#publish({ items: [], step: 'first', status: 'idle', hasMore: false });
  }

  async #request(step: 'first' | 'more'): Promise<void> {
    if (!this.#source) return;
    if (step === 'first') this.#next = undefined;
    const { items: listed, total: listedTotal } = this.#state;
    this.#publish({ items: listed, step, status: 'loading', hasMore: step === 'more', total: listedTotal });
    await this.#read(
      (source, signal) => source(this.#next, signal),
      (page) => this.#show(page, step),
      (error) => this.#publish({ ...this.#state, status: 'failed', error }),
    );
  }

  /** Nobody waits for it, so it neither shows nor fails. The list keeps its length, and the user their place. */
  async #renew(): Promise<void> {
    const { items, step, status } = this.#state;
    if (step === 'first' && status !== 'idle') return this.#request('first');
    const { length } = items;
    await this.#read(
      async (source, signal) => {
        let last = await source(undefined, signal);
        const read = [...last.items];
        while (last.next !== undefined && last.items.length > 0 && read.length < length && !signal.aborted) {
          last = await source(last.next, signal);
          read.push(...last.items);
        }
        return { ...last, items: read };
      },
      (page) => this.#show(page, 'first'),
      // It has overtaken the next page.
      (error) => status === 'loading' && this.#publish({ ...this.#state, status: 'failed', error }),
    );
  }

  async #read(
    ask: (source: PageSource<Item, Cursor>, signal: AbortSignal) => Promise<Page<Item, Cursor>>,
    onAnswer: (page: Page<Item, Cursor>) => void,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    const source = this.#source;
    if (!source) return;
    this.#running.abort();
    this.#running = new AbortController();
    const { signal } = this.#running;
    await this.#latest.run(() => ask(source, signal), onAnswer, onFailure);
  }

  #show({ items, next, total }: Page<Item, Cursor>, step: 'first' | 'more'): void {
    this.#next = next;
    const all = step === 'more' ? [...this.#state.items, ...items] : items;
    const once = [...new Map(all.map((item) => [this.#idOf(item), item])).values()];
    this.#publish({ items: once, step, status: 'idle', hasMore: next !== undefined, total });
  }

  #publish(state: PagedListState<Item>): void {
    this.#state = state;
    this.#listeners.call();
  }
}
