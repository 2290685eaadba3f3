/*
 * Keeps the state of one classic search. start takes a query and hands a paged list the function
 * that fetches each page; one answer carries people, groups and messages alike, but people and
 * groups are taken from the first page alone. The list's changes are passed on to this object's
 * listeners, which then read the fields and getters anew. The query objects in #asked and
 * #answered are compared by identity, which shows whether the lists belong to the latest query.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { PagedList } from '@/framework/requests/pagedList';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import type { ChannelRef } from '@/imClient/channelIds';
import type { LegacyChannelHit, LegacyFriendHit, LegacyMessageHit } from '../service/legacyRecords';
import { SearchService } from '../service/searchService';
import { selfSender } from '../service/senders';
import { ChangedMessages } from '../workspace/ChangedMessages';
import { SEARCH_PAGE_SIZE } from '../workspace/SearchPager';
import { withSelf } from './classicRules';

interface ClassicQuery {
  keyword: string;
  onlyFiles: boolean;
  /** Then only its messages are searched. */
  channel?: ChannelRef;
}

/** The one request for people, groups and messages. Its lists stay until a newer answer replaces them. */
export class ClassicSearch extends ProviderListener {
  friends: LegacyFriendHit[] = [];
  groups: LegacyChannelHit[] = [];

  readonly #service: Pick<SearchService, 'searchLegacyGlobal'>;
  readonly #list = new PagedList<LegacyMessageHit>((hit) => hit.message_idstr);
  readonly #changed = new ChangedMessages({
    onGone: () => this.notifyListener(),
    // A sender's uid counts together with the channel, so the same person's messages in another
    // conversation don't match.
    has: (channelId, uid) => this.messages.some((hit) => hit.channel.channel_id === channelId && hit.from_uid === uid),
    readAgain: () => void this.#list.renew(),
  });
  /**
   * Set at once by start and dropped by stop, while #answered follows when a first page arrives
   * and outlives stop.
   */
  #asked?: ClassicQuery;
  #answered?: ClassicQuery;

  constructor(service: Pick<SearchService, 'searchLegacyGlobal'> = SearchService.shared) {
    super();
    this.#service = service;
    this.#list.subscribe(() => this.notifyListener());
  }

  get messages(): readonly LegacyMessageHit[] {
    // May be shorter than what the list has loaded, as changed messages are taken out at each
    // read.
    return this.#changed.without(this.#list.getSnapshot().items, (hit) => hit.message_idstr);
  }

  get failed(): boolean {
    return this.#list.getSnapshot().status === 'failed';
  }

  /** Whether the lists answer what was asked last, as opposed to an earlier query. */
  get isCurrent(): boolean {
    return this.#asked !== undefined && this.#answered === this.#asked;
  }

  /** The keyword that the lists answer. */
  get listedKeyword(): string | undefined {
    return this.#answered?.keyword;
  }

  start(query: ClassicQuery): void {
    const { keyword, channel } = query;
    this.#asked = query;
    this.#changed.start(true);
    void this.#list.start(async (page = 1) => {
      // The list calls without a page at first, hence the default of 1.
      const { friends, groups, messages } = await this.#request(query, page);
      // An answer to an earlier query must not replace the people and groups of a newer one.
      if (page === 1 && this.#asked === query) {
        this.#answered = query;
        this.friends = channel ? friends : withSelf(friends, keyword, selfSender());
        this.groups = groups;
      }
      // A short page is the last. With a page size of 20, 20 messages on page 1 lead to page 2,
      // and 19 there end the list.
      return { items: messages, next: messages.length < SEARCH_PAGE_SIZE ? undefined : page + 1 };
    });
  }

  stop(): void {
    this.#asked = undefined;
    this.#changed.start(false);
    this.#list.clear();
  }

  readonly retry = (): void => void this.#list.retry();

  /** A page that has failed is not asked for again just because the list's end is in view. */
  readonly loadMore = (byScrolling: boolean): void => {
    const { step } = this.#list.getSnapshot();
    // After a failed further page, scrolling retries it, whereas a call with false leaves the
    // failure standing.
    void (byScrolling && this.failed && step === 'more' ? this.#list.retry() : this.#list.loadMore());
  };

  async #request({ keyword, onlyFiles, channel }: ClassicQuery, page: number) {
    try {
      return await this.#service.searchLegacyGlobal({
        keyword,
        page,
        limit: SEARCH_PAGE_SIZE,
        contentTypes: onlyFiles ? [MessageContentTypeConst.file] : [],
        channelId: channel?.channelID,
        channelType: channel?.channelType,
        onlyMessage: channel !== undefined,
        spaceId: ZERuv.shared.currentSpaceId,
      });
    } catch (error) {
      console.warn('[GlobalSearch] search failed:', error);
      // Thrown on so that the list learns of the failure and can offer a retry.
      throw error;
    }
  }
}
