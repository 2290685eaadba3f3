/*
 * Keeps the state of the search within one conversation and starts a new search whenever the query
 * changes. Every change replaces the state, reports it to the host and then tells the listeners; a
 * change of keyword, tab or filters also renews the dates and restarts the pager. What the host
 * was last told can come back as the initial state, so a panel that is drawn anew goes on where it
 * was. Searching begins when the view model is mounted and stops when it is unmounted.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import type { ChannelSearchPanelParam } from '@/framework/registry/slots';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { stripSpacePrefix } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { hasDates, withPresentDates } from '../filters/filterRules';
import type { ChannelSearchDataSource } from '../service/dataSources';
import {
  CHANNEL_SEARCH_KEYWORD_MAX_RUNES,
  countChannelSearchKeywordRunes,
  hasEffectiveFilters,
  shouldRunChannelSearch,
  truncateChannelSearchKeyword,
} from '../service/requestBodies';
import { localDatePresetRange } from '../service/searchDates';
import {
  type ChannelSearchFilters,
  type ChannelSearchTab,
  canLocateChannelSearchItem,
  defaultChannelSearchFilters,
  type SearchItem,
  type SearchPage,
} from '../service/searchRecords';
import { MessagePager } from '../workspace/MessagePager';
import { SEARCH_PAGE_SIZE } from '../workspace/SearchPager';
import { createChannelSearchApiDataSource } from './dataSource';

/**
 * Replaced as a whole and not changed in place, so a state that was reported stays as it was.
 * `applyFilters` also relies on this, as it compares `filters` by identity.
 */
export interface ChannelSearchPanelState {
  activeTab: ChannelSearchTab;
  filterOpen: boolean;
  filters: ChannelSearchFilters;
  keyword: string;
}

/**
 * Merges the fields this panel needs into the registry's own interface.
 */
declare module '@/framework/registry/slots' {
  interface ChannelSearchPanelParam {
    channel: Channel;
    /** What the panel last reported, for when it is drawn anew or comes back after making way for a hit. */
    initialState?: ChannelSearchPanelState;
    onStateChange(state: ChannelSearchPanelState): void;
    onPreviewFile(item: SearchItem): void;
    onPreviewMedia(item: SearchItem): void;
    onClose(): void;
  }
}

/**
 * Kinds that are missing here are tracked as 'message' by `locate`.
 */
const RESULT_TYPES: Partial<Record<SearchItem['kind'], string>> = { file: 'file', image: 'media', video: 'media' };

/** The search within one conversation. */
export class ChannelSearchVM extends ProviderListener {
  readonly pager = new MessagePager();
  readonly dataSource: ChannelSearchDataSource;
  state: ChannelSearchPanelState;

  readonly #host: () => ChannelSearchPanelParam;
  #warnedOfLimit = false;

  /**
   * The default data source is made from the host's channel at once, so `host` must be able to
   * answer already during construction.
   */
  constructor(host: () => ChannelSearchPanelParam, dataSource = createChannelSearchApiDataSource(host().channel)) {
    super();
    this.#host = host;
    this.dataSource = dataSource;
    // A state that comes back may be incomplete or old. Missing fields get their defaults, the
    // dates are brought up to the present and the keyword is cut to the limit again.
    const { activeTab = 'all', filterOpen = false, filters, keyword = '' } = host().initialState ?? {};
    this.state = {
      activeTab,
      filterOpen,
      filters: withPresentDates(filters ?? defaultChannelSearchFilters(), localDatePresetRange),
      keyword: truncateChannelSearchKeyword(keyword),
    };
  }

  override didMount(): void {
    this.#search();
  }

  override didUnMount(): void {
    this.pager.stop();
  }

  /**
   * The kept keyword is already cut, so this holds just when it is full, even if nothing had to be
   * cut off.
   */
  get isAtKeywordLimit(): boolean {
    return countChannelSearchKeywordRunes(this.state.keyword) >= CHANNEL_SEARCH_KEYWORD_MAX_RUNES;
  }

  readonly setKeyword = (typed: string): void => {
    const keyword = this.#limited(typed);
    // Compared after the cut: typing on behind a full keyword gives the same keyword, and so
    // neither a report nor a new search.
    if (keyword !== this.state.keyword) this.#changeQuery({ keyword });
  };

  readonly selectTab = (activeTab: ChannelSearchTab): void => {
    if (activeTab === this.state.activeTab) return;
    this.#track('channel_search_tab_switched', { tab: activeTab });
    this.#changeQuery({ activeTab });
  };

  readonly setFilterOpen = (filterOpen: boolean): void => {
    // Tracks only the step from closed to open, not a repeated call.
    if (filterOpen && !this.state.filterOpen) this.#track('channel_search_filter_panel_opened');
    this.#change({ filterOpen });
  };

  readonly applyFilters = (filters: ChannelSearchFilters): void => {
    // Filters that have no effect, as after a reset, are applied below but not tracked.
    if (hasEffectiveFilters(filters)) {
      this.#track('channel_search_filtered', {
        has_sender: filters.senderUids.length > 0,
        sort: filters.sort,
        time_range: filters.datePreset ?? (hasDates(filters) ? 'custom' : 'all'),
      });
    }
    // The same object means that nothing was changed. The popover just closes, and the results
    // loaded so far stay.
    if (filters === this.state.filters) this.#change({ filterOpen: false });
    else this.#changeQuery({ filters, filterOpen: false });
  };

  readonly locate = (item: SearchItem): void => {
    // An item that can't be located is ignored, and not tracked as a click either.
    if (!canLocateChannelSearchItem(item)) return;
    this.#track('channel_search_result_clicked', { result_type: RESULT_TYPES[item.kind] ?? 'message' });
    const channel = new Channel(item.channelId, item.channelType);
    ZERuv.endpoints.showConversation(channel, { initLocateMessageSeq: item.messageSeq, fromSearch: true });
  };

  readonly previewFile = (item: SearchItem): void => this.#host().onPreviewFile(item);

  readonly previewMedia = (item: SearchItem): void => this.#host().onPreviewMedia(item);

  /** Warns once, and again only after the keyword has been shorter than the limit. */
  #limited(typed: string): string {
    const count = CHANNEL_SEARCH_KEYWORD_MAX_RUNES;
    // Negative while there is room. If the limit were 10, then 12 runes give 2, which warns and
    // cuts; 12 again give 2 without a warning; 9 give -1, which makes the next excess warn again.
    const excess = countChannelSearchKeywordRunes(typed) - count;
    if (excess > 0 && !this.#warnedOfLimit)
      toast.warning(t('base.channelSearch.keywordLimitToast', { values: { count } }));
    // Exactly 0 leaves the flag alone, because a keyword that was just cut has this very length.
    if (excess !== 0) this.#warnedOfLimit = excess > 0;
    return truncateChannelSearchKeyword(typed);
  }

  /**
   * The state is set first, so that the host and the listeners both find the new one.
   */
  #change(changes: Partial<ChannelSearchPanelState>): void {
    this.state = { ...this.state, ...changes };
    this.#host().onStateChange(this.state);
    this.notifyListener();
  }

  /**
   * Takes the new filters if there are any, else the present ones, and renews their dates for each
   * query, as the panel may stay open into another day. The search comes last because it reads its
   * query from the state.
   */
  #changeQuery(changes: Partial<ChannelSearchPanelState>): void {
    const { filters } = { ...this.state, ...changes };
    this.#change({ ...changes, filters: withPresentDates(filters, localDatePresetRange) });
    this.#search();
  }

  #search(): void {
    const { channelID: channelId, channelType } = this.#host().channel;
    const { keyword, filters, activeTab: tab } = this.state;
    const query = { channelId, channelType, keyword, tab, filters, limit: SEARCH_PAGE_SIZE };
    const track = ({ items }: SearchPage) => this.#track('channel_search_query', { tab, has_result: items.length > 0 });
    // Without a keyword and effective filters the history is merely browsed, which isn't tracked
    // as a query.
    const isBrowsing = !keyword.trim() && !hasEffectiveFilters(filters);
    // A query that isn't to be run still has to end the one before it.
    if (!shouldRunChannelSearch(query)) this.pager.stop();
    else
      this.pager.start(
        (cursor) => this.dataSource.searchMessages({ ...query, cursor }),
        isBrowsing ? undefined : track,
      );
  }

  /**
   * Adds the conversation to every event, its id without the space prefix.
   */
  #track(event: string, fields: Record<string, string | boolean> = {}): void {
    Zoz.shared.track(event, { channel_id: stripSpacePrefix(this.#host().channel.channelID), ...fields });
  }
}
