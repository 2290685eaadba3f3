import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { SearchItem } from '../service/searchRecords';
import { MessagePager } from '../workspace/MessagePager';
import { SEARCH_PAGE_SIZE } from '../workspace/SearchPager';
import { ChatOverview, type ChatQuery } from './ChatOverview';
import type { ConversationSummary } from './mapOverview';

/** The search through all chats: the conversations that hold hits, and the hits of the selected one. */
export class GlobalChatSearchVM extends ProviderListener {
  readonly overview: ChatOverview;
  /** A click chooses its query, so there is no typing to wait for. */
  readonly pager = new MessagePager(0);
  selected?: ConversationSummary;

  #query?: ChatQuery;
  #request?: AbortController;
  /** Until the next overview has come, whether that holds it or not. */
  #preferredKey?: string;

  constructor(overview = new ChatOverview()) {
    super();
    this.overview = overview;
    overview.addListener(() => this.#onOverview());
    this.pager.addListener(() => this.notifyListener());
  }

  /** The overview's few hits stand in until the first page is there, and stay if it fails. */
  get hits(): readonly SearchItem[] {
    const { loading, failed, items } = this.pager;
    return this.selected && (loading || failed) ? this.selected.preview : items;
  }

  /** The hits on the right renew themselves. */
  override renew(): void {
    this.overview.renew();
  }

  search(query: ChatQuery | undefined): void {
    this.#query = query;
    this.overview.search(query);
  }

  /** Selects that conversation once: now if it is listed, else when the next overview comes. */
  prefer(key: string | undefined): void {
    const listed = this.#find(key);
    this.#preferredKey = listed ? undefined : key;
    if (listed) this.select(listed);
  }

  select(conversation: ConversationSummary | undefined): void {
    const isSame = conversation !== undefined && conversation.key === this.selected?.key;
    this.selected = conversation;
    // Only its count has changed.
    if (isSame) {
      this.notifyListener();
      return;
    }
    this.#request?.abort();
    if (conversation && this.#query) this.#drillDown(conversation, this.#query);
    else this.pager.stop();
  }

  #find(key: string | undefined): ConversationSummary | undefined {
    return this.overview.conversations.find((conversation) => conversation.key === key);
  }

  #onOverview(): void {
    const preferred = this.#find(this.#preferredKey);
    if (this.overview.status === 'ready') this.#preferredKey = undefined;
    this.select(preferred ?? this.#find(this.selected?.key) ?? this.overview.conversations[0]);
  }

  #drillDown({ channelId, channelType }: ConversationSummary, { keyword, filters, dataSource }: ChatQuery): void {
    this.#request = new AbortController();
    const { signal } = this.#request;
    const narrowed = { ...filters, sort: 'time_desc' as const, channels: [{ channelId, channelType }] };
    const query = { keyword, filters: narrowed, limit: SEARCH_PAGE_SIZE, signal };
    this.pager.start((cursor) => dataSource.searchMessages({ ...query, tab: 'messages', cursor }));
  }
}
