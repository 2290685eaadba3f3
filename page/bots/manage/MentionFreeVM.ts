import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { PagedList } from '@/framework/requests/pagedList';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { recordOf } from '@/messages/payload';
import { type BotGroup, BotManageService } from './botManageService';

const SEARCH_PAUSE_MS = 250;

type Service = Pick<typeof BotManageService, 'listGroups' | 'setMentionFree'>;

/** The first three leave no list to show; a search keeps the earlier one in view. */
type MentionFreeStatus =
  'loading' | 'backendMissing' | 'loadFailed' | 'searching' | 'searchFailed' | 'loadingMore' | 'ready';

/** The groups of one bot, and in which of them it answers without an @. */
export class MentionFreeVM extends ProviderListener {
  /** As typed. */
  searchKeyword = '';
  readonly busyGroups = new Set<string>();

  readonly #robotId: string;
  readonly #service: Service;
  readonly #list = new PagedList<BotGroup, string>((group) => group.groupNo);
  readonly #searchSoon = debounce(() => this.#load(true), SEARCH_PAUSE_MS);
  /** Confirmed switches stand over the list until a list arrives that was asked for after them. */
  readonly #switched = new Map<string, { noMention: boolean }>();
  #asked = { query: '', isSearch: false };
  #shownQuery = '';

  constructor(robotId: string, service: Service = BotManageService) {
    super();
    this.#robotId = robotId;
    this.#service = service;
    this.#list.subscribe(() => this.notifyListener());
  }

  get status(): MentionFreeStatus {
    const { step, status, error } = this.#list.getSnapshot();
    if (step === 'more') return status === 'loading' ? 'loadingMore' : 'ready';
    if (status === 'idle') return 'ready';
    if (this.#asked.isSearch) return status === 'loading' ? 'searching' : 'searchFailed';
    if (status === 'loading') return 'loading';
    return recordOf(error).status === 404 ? 'backendMissing' : 'loadFailed';
  }

  visibleGroups(): Record<'enabled' | 'others', BotGroup[]> {
    const groups = this.#list.getSnapshot().items.map((group) => ({ ...group, ...this.#switched.get(group.groupNo) }));
    return { enabled: groups.filter((group) => group.noMention), others: groups.filter((group) => !group.noMention) };
  }

  override didUnMount(): void {
    this.#list.clear();
  }

  /** From the start, without a search. */
  readonly loadGroups = (): void => {
    this.#searchSoon.cancel();
    this.searchKeyword = '';
    this.#load(false);
  };

  readonly setSearchKeyword = (text: string): void => {
    this.searchKeyword = text;
    this.notifyListener();
    this.#searchSoon();
  };

  /** Also asks again for a page that has failed. */
  loadMore(): void {
    const { step, status } = this.#list.getSnapshot();
    void (step === 'more' && status === 'failed' ? this.#list.retry() : this.#list.loadMore());
  }

  /** The page was left. When it opens again, the search box says what the list holds. */
  leave(): void {
    this.#searchSoon.cancel();
    const hasFailed = this.status === 'searchFailed';
    this.searchKeyword = hasFailed ? this.#shownQuery : this.#asked.query;
    if (hasFailed) this.#load(true);
  }

  /** The row changes once the service has confirmed it, wherever the user is by then. */
  async toggleMentionFree(groupNo: string, enabled: boolean): Promise<void> {
    this.busyGroups.add(groupNo);
    this.notifyListener();
    const complain = beginDeed('base.botManage.mentionFree.toggleFailed', groupNo);
    try {
      await this.#service.setMentionFree(this.#robotId, groupNo, enabled);
      this.#switched.set(groupNo, { noMention: enabled });
      Zoz.shared.track('bot_no_mention_reply_toggled', { ai_id: this.#robotId, group_id: groupNo, enabled });
    } catch (error) {
      complain(error);
    }
    this.busyGroups.delete(groupNo);
    this.notifyListener();
  }

  #load(isSearch: boolean): void {
    const asked = { query: this.searchKeyword.trim(), isSearch };
    const switchedBefore = [...this.#switched];
    this.#asked = asked;

    void this.#list.start(async (cursor) => {
      const page = await this.#service.listGroups(this.#robotId, asked.query, cursor).catch((error: unknown) => {
        if (cursor) console.warn('[BotManage] loadMore failed', error);
        throw error;
      });
      if (asked !== this.#asked) return page;
      this.#shownQuery = asked.query;
      for (const [groupNo, change] of switchedBefore) {
        if (this.#switched.get(groupNo) === change) this.#switched.delete(groupNo);
      }
      return page;
    });
  }
}
