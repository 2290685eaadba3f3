import { ZERuv } from '@/framework/app/ZERuv';
import {
  getCurrentImChannelLocallyRemovedSubscriberUids,
  getCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { PagedList } from '@/framework/requests/pagedList';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Unsubscribe } from '@/imClient/listeners';
import type { Channel, Subscriber } from '@/imClient/records';
import type { MemberSearch } from './memberSearch';

const PAGE_SIZE = 50;
/** The page slides in undisturbed. */
const FIRST_REQUEST_DELAY_MS = 250;
const TYPING_PAUSE_MS = 300;

export interface SubscriberListOptions {
  /** With a filter the list goes on by itself until it has a page's worth of members. */
  filter?(member: Subscriber): boolean;
  /** Its matches show at once, and stay ahead of the service's. */
  localSearch?: MemberSearch;
  /** The last page that is asked for without the user. */
  maxAutoPages?: number;
}

/** The members of a group as the service lists them: page by page, searchable, and renewed when they change. */
export class SubscriberListVM extends ProviderListener {
  readonly channel: Channel;
  subscribers: Subscriber[] = [];
  /** The text of the search field, and the one that the list answers. */
  typed = '';
  keyword = '';

  readonly #options: SubscriberListOptions;
  readonly #pages = new PagedList<Subscriber>(({ uid }) => uid);
  readonly #searchAfterSlide = debounce(() => this.search(this.typed), FIRST_REQUEST_DELAY_MS);
  readonly #searchAfterPause = debounce(() => this.search(this.typed), TYPING_PAUSE_MS);
  #localMatches: Subscriber[] = [];
  /** The furthest page that the present search has asked for; 0 before the first request. */
  #reach = 0;
  #stops: Unsubscribe[] = [];

  constructor(channel: Channel, options: SubscriberListOptions = {}) {
    super();
    this.channel = channel;
    this.#options = options;
  }

  get hasMore(): boolean {
    return this.#pages.getSnapshot().hasMore;
  }

  get loadError(): boolean {
    return this.#pages.getSnapshot().status === 'failed';
  }

  get loading(): boolean {
    return this.#reach === 0 || this.#pages.getSnapshot().status === 'loading';
  }

  get searching(): boolean {
    return this.keyword.trim() !== '';
  }

  override didMount(): void {
    this.#stops = [
      this.#pages.subscribe(() => this.#onPagesChanged()),
      currentImRuntime().channelManager.watchSubscribers(this.channel, () => this.refreshCurrentSearch()),
    ];
    this.#searchAfterSlide();
  }

  override didUnMount(): void {
    for (const stop of this.#stops) stop();
    this.#searchAfterSlide.cancel();
    this.#searchAfterPause.cancel();
    this.#pages.clear();
  }

  readonly type = (text: string): void => {
    this.typed = text;
    this.#searchAfterSlide.cancel();
    this.#searchAfterPause();
    this.notifyListener();
  };

  /** What is listed stays until there is something else to show. */
  search(keyword: string): void {
    this.keyword = keyword;
    this.#reach = 0;
    this.#localMatches = (this.searching && this.#options.localSearch?.(keyword)) || [];
    if (this.#localMatches.length > 0) this.#pages.clear();
    this.#requestPages(1);
  }

  /** After a failure it asks for the page that is missing, never for the one behind it. */
  readonly loadMoreSubscribersIfNeed = (): void => {
    void (this.loadError ? this.#pages.retry() : this.#pages.loadMore());
  };

  /** Asks for all pages again. What is listed stays until they are there. */
  refreshCurrentSearch(): void {
    if (this.#reach === 0) return;
    const present = new Set(getCurrentImChannelSubscribers(this.channel).map(({ uid }) => uid));
    this.#localMatches = this.#localMatches.filter(({ uid }) => present.has(uid));
    this.#requestPages(this.#reach);
  }

  /** For a subclass that follows the list; it runs before the view is told. */
  protected onSubscribersLoaded(): void {}

  /** Starts the list anew, with that many pages in its first step. */
  #requestPages(count: number): void {
    this.#reach = count;
    void this.#pages.start(async (cursor) => {
      const numbers = cursor ? [cursor] : Array.from({ length: count }, (_, index) => index + 1);
      const last = cursor ?? count;
      this.#reach = Math.max(this.#reach, last);
      const pages = await Promise.all(numbers.map((page) => this.#fetchPage(page)));
      return { items: pages.flat(), next: (pages.at(-1)?.length ?? 0) >= PAGE_SIZE ? last + 1 : undefined };
    });
  }

  #fetchPage(page: number): Promise<Subscriber[]> {
    const query = { page, limit: PAGE_SIZE, keyword: this.keyword };
    return ZERuv.dataSource.channelDataSource.subscribers(this.channel, query);
  }

  #onPagesChanged(): void {
    const { filter, maxAutoPages = Number.POSITIVE_INFINITY } = this.#options;
    const { items, status, hasMore } = this.#pages.getSnapshot();
    const removed = new Set(getCurrentImChannelLocallyRemovedSubscriberUids(this.channel));
    this.subscribers = mergeSubscribers(this.#localMatches, items).filter(
      (member) => !removed.has(member.uid) && (filter?.(member) ?? true),
    );

    const isAnswer = status === 'idle' && this.#reach > 0;
    if (isAnswer) this.onSubscribersLoaded();
    const isShort = filter && hasMore && this.subscribers.length < PAGE_SIZE;
    if (isAnswer && isShort && this.#reach < maxAutoPages) void this.#pages.loadMore();
    else this.notifyListener();
  }
}

/** Each member once, in the place of the first mention and with the record of the last. */
function mergeSubscribers(first: readonly Subscriber[], second: readonly Subscriber[]): Subscriber[] {
  return [...new Map([...first, ...second].map((member) => [member.uid, member])).values()];
}
