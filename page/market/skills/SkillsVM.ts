import { Zoz } from '@/framework/analytics/zoz';
import { type Page, PagedList, type PagedListState } from '@/framework/requests/pagedList';
import { t } from '@/framework/text/i18n';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { getCategories, getMySkills, getSkills, type SkillSort } from '../client/skillApi';
import type { Skill, SkillCategory } from '../records/skills';

const SEARCH_PAUSE_MS = 300;
const PAGE_SIZE = 20;

const ALL_CATEGORIES = 'all';

const PAGE_API = { getCategories, getSkills, getMySkills };

/** The skills of the market, or the user's own, with the filters that hold for them. */
export class SkillsVM extends ProviderListener {
  /** As typed. */
  query = '';
  categoryId = ALL_CATEGORIES;
  tags: readonly string[] = [];
  sort: SkillSort;
  /** One for all first. Those without skills are here too. */
  categories: readonly SkillCategory[] = [];
  /** What is listed was found by earlier filters. */
  isOutdated = false;
  readonly mine: boolean;

  readonly #api: typeof PAGE_API;
  readonly #list = new PagedList<Skill, string>((skill) => skill.id);
  readonly #searchSoon = debounce(() => this.#search(), SEARCH_PAUSE_MS);
  /** The text of the list, which follows the typed one. */
  #appliedQuery = '';
  #isTyping = false;
  /** A search whose first answer is still to be reported. */
  #reportsSearch = false;
  #stopListening?: () => void;

  constructor({ mine = false, api = PAGE_API } = {}) {
    super();
    this.mine = mine;
    this.#api = api;
    this.sort = mine ? 'latest' : 'comprehensive';
    this.#list.subscribe(() => this.notifyListener());
  }

  get list(): PagedListState<Skill> {
    return this.#list.getSnapshot();
  }

  override didMount(): void {
    this.#stopListening = subscribeSpaceEntered(this.#enterSpace);
    this.#load();
  }

  override didUnMount(): void {
    this.#stopListening?.();
    this.#stopListening = undefined;
    this.#searchSoon.cancel();
    this.#list.clear();
  }

  /** After a change. The list keeps its length. A save can end after the user has left. */
  readonly refresh = (): void => {
    if (this.#stopListening && !this.#isTyping) void this.#list.renew();
  };

  /** From the first page on. The old skills stay in the list until the new ones are there. */
  #load(): void {
    // The search for what is being typed follows at once.
    if (!this.#isTyping) void this.#list.start((cursor, signal) => this.#readPage(cursor, signal));
  }

  readonly loadMore = (): void => void this.#list.loadMore();

  readonly retry = (): void => {
    // What the failure has covered may belong to earlier filters.
    this.#list.clear();
    this.#load();
  };

  readonly setQuery = (text: string): void => {
    this.query = text;
    this.#isTyping = true;
    this.#searchSoon();
    this.notifyListener();
  };

  readonly setCategoryId = (id: string): void => {
    if (id !== this.categoryId) Zoz.shared.track('market_category_filtered', { market_type: 'skill', category: id });
    this.#showCategory(id);
  };

  readonly setTags = (tags: readonly string[]): void => {
    Zoz.shared.track('market_tag_filtered', { market_type: 'skill' });
    this.tags = tags;
    this.#filter();
  };

  readonly setSort = (sort: SkillSort): void => {
    Zoz.shared.track('market_skill_sorted', { sort_by: sort });
    this.sort = sort;
    this.#filter();
  };

  /** Categories and tags are those of the space before. */
  readonly #enterSpace = (): void => {
    this.tags = [];
    this.#list.clear();
    this.#showCategory(ALL_CATEGORIES);
  };

  #showCategory(id: string): void {
    this.categoryId = id;
    this.#filter();
  }

  #filter(): void {
    this.isOutdated = true;
    this.#load();
    // While something is typed, the list is asked for later.
    this.notifyListener();
  }

  #search(): void {
    this.#isTyping = false;
    this.#appliedQuery = this.query;
    this.#reportsSearch = this.query.trim() !== '';
    this.#filter();
  }

  async #readPage(cursor: string | undefined, signal: AbortSignal): Promise<Page<Skill, string>> {
    const query = {
      q: this.#appliedQuery,
      categoryId: this.categoryId,
      tags: this.tags,
      sort: this.sort,
      cursor,
      limit: PAGE_SIZE,
    };
    const list = this.mine ? this.#api.getMySkills : this.#api.getSkills;
    const answers = Promise.all([this.#api.getCategories({ signal }), list(query, { signal })]);
    const [categories, { items, nextCursor, total }] = await answers.catch((error: unknown) => {
      if (!signal.aborted) this.#reportsSearch = false;
      throw error;
    });
    if (!signal.aborted) this.#takeCategories(categories);
    // An emptied category has just made way for all of them, and this answer no longer counts.
    if (!signal.aborted) {
      this.isOutdated = false;
      this.#reportSearch(total > 0);
    }
    return { items, next: nextCursor ?? undefined, total };
  }

  #takeCategories(answered: SkillCategory[]): void {
    this.categories = withAll(answered);
    const isShown = ({ id, skillCount }: SkillCategory) => id === this.categoryId && skillCount > 0;
    if (this.categoryId !== ALL_CATEGORIES && !this.categories.some(isShown)) this.#showCategory(ALL_CATEGORIES);
  }

  #reportSearch(hasResult: boolean): void {
    if (this.#reportsSearch) Zoz.shared.track('market_searched', { market_type: 'skill', has_result: hasResult });
    this.#reportsSearch = false;
  }
}

function withAll(answered: readonly SkillCategory[]): SkillCategory[] {
  const categories = answered.filter(({ id }) => id !== ALL_CATEGORIES);
  const skillCount = categories.reduce((sum, category) => sum + category.skillCount, 0);
  const all = {
    id: ALL_CATEGORIES,
    // The locale may change while the list stands.
    get name() {
      return t('skillMarket.category.all');
    },
    sortOrder: 0,
    skillCount,
  };
  return [all, ...categories];
}

/** What the strip of categories offers: those that hold skills, in their order. */
export function shownCategories(categories: readonly SkillCategory[]): SkillCategory[] {
  const isAll = ({ id }: SkillCategory) => id === ALL_CATEGORIES;
  return categories
    .filter((category) => isAll(category) || category.skillCount > 0)
    .sort((a, b) => Number(isAll(b)) - Number(isAll(a)) || a.sortOrder - b.sortOrder);
}
