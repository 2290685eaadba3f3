import { Zoz } from '@/framework/analytics/zoz';
import { PagedList, type PagedListState } from '@/framework/requests/pagedList';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { ALL_CATEGORIES, fetchMcpList, fetchMcpMine, type McpCategoryOption, type McpSort } from '../connectorApi';
import type { McpListItem } from '../records';
import { readAddressFilters, writeAddressFilters } from './listQuery';

const SEARCH_PAUSE_MS = 300;
const PAGE_SIZE = 20;

const API = { fetchMcpList, fetchMcpMine };

/** The connectors of the market, or the user's own, with the filters that hold for them. */
export class ConnectorsVM extends ProviderListener {
  /** As typed. */
  keyword: string;
  /** The name of the chosen category; empty for all. */
  category: string;
  tags: readonly string[];
  sort: McpSort;
  /** The one for all first. */
  categories: readonly McpCategoryOption[] = [];
  /** What is listed was found by earlier filters. */
  isOutdated = false;
  readonly mine: boolean;

  readonly #read: typeof fetchMcpList;
  readonly #list = new PagedList<McpListItem>((item) => item.id);
  readonly #searchSoon = debounce(() => this.#filter(true), SEARCH_PAUSE_MS);
  #stopListening?: () => void;

  constructor({ mine = false, api = API } = {}) {
    super();
    this.mine = mine;
    this.#read = mine ? api.fetchMcpMine : api.fetchMcpList;
    this.sort = mine ? 'latest' : 'comprehensive';
    ({ keyword: this.keyword, category: this.category, tags: this.tags } = readAddressFilters());
    this.#list.subscribe(() => this.notifyListener());
  }

  get list(): PagedListState<McpListItem> {
    return this.#list.getSnapshot();
  }

  override didMount(): void {
    this.#stopListening = subscribeSpaceEntered(() => this.#enterSpace());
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
    if (this.list.step === 'more') return void this.#list.retry();
    // What the failure has covered belongs to earlier filters.
    this.#list.clear();
    this.#load();
  };

  readonly setKeyword = (text: string): void => {
    this.keyword = text;
    this.#searchSoon();
    this.notifyListener();
  };

  /** The chosen category, pressed again, gives way to all of them. */
  readonly pressCategory = (key: string): void => {
    const category = key === ALL_CATEGORIES || key === this.category ? '' : key;
    if (category !== this.category) {
      const properties = { market_type: 'mcp', category: category || ALL_CATEGORIES };
      Zoz.shared.track('market_category_filtered', properties);
    }
    this.category = category;
    this.#filter();
  };

  readonly setSort = (sort: McpSort): void => {
    this.sort = sort;
    this.#filter();
    Zoz.shared.track('market_mcp_sorted', { sort_by: sort });
  };

  readonly setTags = (tags: readonly string[]): void => {
    Zoz.shared.track('market_tag_filtered', { market_type: 'mcp' });
    this.tags = tags;
    this.#filter();
  };

  /** What is looked for stays, but categories and tags are each space's own. */
  #enterSpace(): void {
    this.#searchSoon.cancel();
    this.category = '';
    this.tags = [];
    this.categories = [];
    this.#list.clear();
    this.#load();
  }

  #filter(isSearch = false): void {
    this.isOutdated = true;
    this.#load(isSearch);
  }

  /** The further pages keep to the filters of the first one, whatever is typed meanwhile. */
  #load(isSearch = false): void {
    writeAddressFilters(this);
    const { keyword, category, tags, sort } = this;
    let isToReport = isSearch && keyword.trim() !== '';
    void this.#list.start(async (page = 1, signal) => {
      const query = { keyword, category, tags, sort, page, limit: PAGE_SIZE };
      const { items, total, categories } = await this.#read(query, { signal });
      if (signal.aborted) return { items };
      this.categories = categories;
      this.isOutdated = false;
      // A category from the address, or one whose last connector has gone. This answer no longer counts.
      if (category && categories.length > 1 && !categories.some(({ key }) => key === category)) {
        this.category = '';
        this.#load();
        return { items };
      }
      if (isToReport) Zoz.shared.track('market_searched', { market_type: 'mcp', has_result: total > 0 });
      isToReport = false;
      const hasMore = items.length > 0 && page * PAGE_SIZE < total;
      return { items, total, next: hasMore ? page + 1 : undefined };
    });
  }
}
