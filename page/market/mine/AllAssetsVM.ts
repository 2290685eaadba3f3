import { PagedList, type PagedListState } from '@/framework/requests/pagedList';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { getMySkills } from '../client/skillApi';
import type { Skill } from '../records/skills';

const SEARCH_PAUSE_MS = 300;
const PAGE_SIZE = 50;

/** Everything that the user has published or drafted in the space, of every kind. */
export class AllAssetsVM extends ProviderListener {
  /** As typed. */
  query = '';

  readonly #read: typeof getMySkills;
  readonly #list = new PagedList<Skill, string>((asset) => asset.id);
  readonly #searchSoon = debounce(() => this.#load(), SEARCH_PAUSE_MS);
  /** What was looked for when the listed assets were found. */
  #listedQuery = '';
  #stopListening?: () => void;

  constructor(read = getMySkills) {
    super();
    this.#read = read;
    this.#list.subscribe(() => this.notifyListener());
  }

  get list(): PagedListState<Skill> {
    return this.#list.getSnapshot();
  }

  /** What is listed was found by an earlier search. */
  get isOutdated(): boolean {
    return this.query.trim() !== this.#listedQuery;
  }

  override didMount(): void {
    this.#stopListening = subscribeSpaceEntered(() => {
      this.#list.clear();
      this.#load();
    });
    this.#load();
  }

  override didUnMount(): void {
    this.#stopListening?.();
    this.#stopListening = undefined;
    this.#searchSoon.cancel();
    this.#list.clear();
  }

  readonly setQuery = (query: string): void => {
    this.query = query;
    this.#searchSoon();
    this.notifyListener();
  };

  readonly loadMore = (): void => void this.#list.loadMore();

  readonly retry = (): void => {
    if (!this.isOutdated) return void this.#list.retry();
    // What the failure has covered belongs to an earlier search.
    this.#list.clear();
    this.#load();
  };

  /** After a change. The list keeps its length. A deletion can end after the user has left. */
  readonly reload = (): void => {
    if (this.#stopListening) void this.#list.renew();
  };

  /** From the first page on. The old rows stay until the new ones are there. */
  #load(): void {
    this.#searchSoon.cancel();
    const q = this.query.trim();
    void this.#list.start(async (cursor, signal) => {
      const { items, nextCursor, total } = await this.#read(
        { q, cursor, limit: PAGE_SIZE },
        { pluginType: 'all', signal },
      );
      if (!signal.aborted) this.#listedQuery = q;
      // The same page again would go on for ever.
      return { items, total, next: nextCursor && nextCursor !== cursor ? nextCursor : undefined };
    });
  }
}
