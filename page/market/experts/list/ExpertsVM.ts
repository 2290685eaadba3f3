import { PagedList, type PagedListState } from '@/framework/requests/pagedList';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import {
  EXPERT_PAGE_SIZE,
  type ExpertCategory,
  type ExpertSort,
  listExpertCategories,
  listExperts,
} from '../expertApi';
import type { ExpertKind, ExpertListItem } from '../records';

const SEARCH_PAUSE_MS = 250;

const API = { listExpertCategories, listExperts };

interface Options {
  kind?: ExpertKind;
  mine?: boolean;
  api?: typeof API;
}

/** The experts or squads of the market, or the user's own, with the filters that hold for them. */
export class ExpertsVM extends ProviderListener {
  kind: ExpertKind;
  /** As typed. */
  keyword = '';
  /** The name of the chosen category; empty for all. */
  category = '';
  tags: readonly string[] = [];
  sort: ExpertSort;
  /** Those that hold something. The user's own are too few to need any. */
  categories: readonly ExpertCategory[] = [];
  /** What is listed was found by earlier filters. */
  isOutdated = false;
  readonly mine: boolean;

  readonly #api: typeof API;
  readonly #list = new PagedList<ExpertListItem>((item) => item.id);
  readonly #searchSoon = debounce(() => this.#filter({}), SEARCH_PAUSE_MS);
  #stopListening?: () => void;

  constructor({ kind = 'agent', mine = false, api = API }: Options = {}) {
    super();
    this.kind = kind;
    this.mine = mine;
    this.sort = mine ? 'latest' : 'comprehensive';
    this.#api = api;
    this.#list.subscribe(() => this.notifyListener());
  }

  get list(): PagedListState<ExpertListItem> {
    return this.#list.getSnapshot();
  }

  get isFiltered(): boolean {
    return this.keyword !== '' || this.category !== '' || this.tags.length > 0;
  }

  override didMount(): void {
    this.#stopListening = subscribeSpaceEntered(() => this.#startAnew({ keyword: '' }));
    this.#load();
  }

  override didUnMount(): void {
    this.#stopListening?.();
    this.#stopListening = undefined;
    this.#searchSoon.cancel();
    this.#list.clear();
  }

  /** After a change. The list keeps its length. A deletion can end after the user has left. */
  readonly reload = (): void => {
    if (this.#stopListening) void this.#list.renew();
  };

  readonly loadMore = (): void => void this.#list.loadMore();

  readonly retry = (): void => {
    if (!this.isOutdated) return void this.#list.retry();
    // What the failure has covered belongs to earlier filters.
    this.#list.clear();
    this.#load();
  };

  /** What is looked for stays, but categories and tags are each kind's own. */
  readonly showKind = (kind: ExpertKind): void => {
    if (kind !== this.kind) this.#startAnew({ kind });
  };

  readonly setKeyword = (keyword: string): void => {
    this.keyword = keyword;
    if (keyword.trim()) this.#searchSoon();
    else this.#filter({});
    this.notifyListener();
  };

  readonly setCategory = (category: string): void => this.#filter({ category });
  readonly setSort = (sort: ExpertSort): void => this.#filter({ sort });
  readonly setTags = (tags: readonly string[]): void => this.#filter({ tags });
  readonly resetFilters = (): void => this.#filter({ keyword: '', category: '', tags: [] });

  #startAnew(change: Partial<Pick<ExpertsVM, 'keyword' | 'kind'>>): void {
    this.#searchSoon.cancel();
    Object.assign(this, { category: '', tags: [], categories: [] }, change);
    this.#list.clear();
    this.#load();
  }

  #filter(change: Partial<Pick<ExpertsVM, 'keyword' | 'category' | 'tags' | 'sort'>>): void {
    this.#searchSoon.cancel();
    Object.assign(this, change, { isOutdated: true });
    this.#load();
  }

  /** The further pages keep to the filters of the first one, whatever is typed meanwhile. */
  #load(): void {
    const { kind, mine, keyword, category, tags, sort } = this;
    void this.#list.start(async (page = 1, signal) => {
      // Before the list, which then finds the names of its categories in the same answer.
      const categories = mine || page > 1 ? this.categories : this.#api.listExpertCategories(kind);
      const query = { kind, mine, keyword, category, tags, sort, page };
      const [known, { items, total }] = await Promise.all([categories, this.#api.listExperts(query, { signal })]);
      if (signal.aborted) return { items };
      this.categories = known;
      this.isOutdated = false;
      // Its last expert has gone. This answer no longer counts.
      if (category && known.length > 0 && !known.some(({ name }) => name === category)) {
        this.setCategory('');
        return { items };
      }
      const hasMore = items.length > 0 && page * EXPERT_PAGE_SIZE < total;
      return { items, total, next: hasMore ? page + 1 : undefined };
    });
  }
}
