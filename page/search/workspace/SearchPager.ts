import { PagedList } from '@/framework/requests/pagedList';
import { type Delayed, debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { SearchPage } from '../service/searchRecords';

export const SEARCH_PAGE_SIZE = 20;
const QUIET_MS = 300;

/** Asks for the page at a cursor, or for the first one. */
export type PageSearch<Item> = (cursor?: string) => Promise<SearchPage<Item>>;

interface PageAnswer {
  hasMore: boolean;
  nextCursor?: string;
  requestedCursor?: string;
}

/** A service that promises more, but leads nowhere or back to the same page, would be asked without end. */
function shouldStopPaginationForCursor({ hasMore, nextCursor, requestedCursor }: PageAnswer): boolean {
  return Boolean(requestedCursor) && hasMore && (!nextCursor || nextCursor === requestedCursor);
}

/** The results of one query at a time, page by page. A query waits until the typing has paused. */
export class SearchPager<Item> extends ProviderListener {
  /** A query waits, runs or has run. */
  queryStarted = false;

  readonly #list: PagedList<Item, string>;
  readonly #request: Delayed<[run: () => void]>;
  #waiting = false;
  #lastPageWasEmpty = false;

  constructor(idOf: (item: Item) => string, quietMs = QUIET_MS) {
    super();
    this.#request = debounce((run) => run(), quietMs);
    this.#list = new PagedList(idOf);
    this.#list.subscribe(() => this.notifyListener());
  }

  get items(): readonly Item[] {
    return this.#list.getSnapshot().items;
  }

  get hasMore(): boolean {
    return this.#list.getSnapshot().hasMore;
  }

  get loading(): boolean {
    return this.#waiting || this.#is('first', 'loading');
  }

  get loadingMore(): boolean {
    return this.#is('more', 'loading');
  }

  get failed(): boolean {
    return this.#is('first', 'failed');
  }

  get paginationFailed(): boolean {
    return this.#is('more', 'failed');
  }

  /** An empty page leaves the list's end in view, which would pull one page after the other unasked. */
  get autoPaginationPaused(): boolean {
    return this.#is('more', 'idle') && this.hasMore && this.#lastPageWasEmpty;
  }

  /** Drops the results, and the answers that are on their way. Without a search nothing follows. */
  start(search: PageSearch<Item> | undefined, onFirstPage?: (page: SearchPage<Item>) => void): void {
    this.queryStarted = this.#waiting = search !== undefined;
    if (search) this.#request(() => this.#run(search, onFirstPage));
    else this.#request.cancel();
    this.#list.clear();
  }

  stop(): void {
    this.start(undefined);
  }

  /** Some of the hits have changed. */
  readAgain(): void {
    void this.#list.renew();
  }

  /** Safe to call whenever the list's end is in view. */
  readonly loadNextPage = (): void => {
    if (!this.autoPaginationPaused) void this.#list.loadMore();
  };

  /** The user's wish: goes on after a failure, also of the first page, and after an empty page. */
  readonly resume = (): void => {
    void (this.failed || this.paginationFailed ? this.#list.retry() : this.#list.loadMore());
  };

  /** For a list in which scrolling asks again for a page that has failed. */
  readonly loadMore = (byScrolling: boolean): void => {
    if (byScrolling && this.paginationFailed) this.resume();
    else this.loadNextPage();
  };

  #run(search: PageSearch<Item>, onFirstPage?: (page: SearchPage<Item>) => void): void {
    this.#waiting = false;
    void this.#list.start(async (requestedCursor) => {
      const asked = this.#list.getSnapshot();
      const page = await search(requestedCursor);
      const isAwaited = asked === this.#list.getSnapshot();
      if (isAwaited) this.#lastPageWasEmpty = page.items.length === 0;
      // The list also reads itself anew, which is no search of the user's.
      if (isAwaited && asked.step === 'first' && asked.status === 'loading') onFirstPage?.(page);
      const ends = !page.hasMore || shouldStopPaginationForCursor({ ...page, requestedCursor });
      return { items: page.items, next: ends ? undefined : page.nextCursor };
    });
  }

  #is(step: 'first' | 'more', status: 'idle' | 'loading' | 'failed'): boolean {
    const state = this.#list.getSnapshot();
    return state.step === step && state.status === status;
  }
}
