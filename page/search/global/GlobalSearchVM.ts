/*
 * Keeps the state of the global search dialog and turns what the user does into classic searches,
 * filter changes or calls to the host. Typing changes the field at once, but the keyword only
 * after a pause, and each new keyword restarts the classic search. Changes of that search are
 * passed on to this object's listeners, so a view can listen here alone. The host is read through
 * a function at each use, so its current callbacks and channel count.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { isBot } from '@/framework/controls/isBot';
import type { GlobalSearchParam } from '@/framework/registry/slots';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { loadChannelInfo } from '@/im/channels/useChannelInfo';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { ClassicSearch } from '../classic/ClassicSearch';
import { withPresentDates } from '../filters/filterRules';
import type { LegacyChannelHit, LegacyMessageHit } from '../service/legacyRecords';
import { cnDatePresetRange } from '../service/searchDates';
import {
  canLocateChannelSearchItem,
  type DocSearchHit,
  type DriveSearchHit,
  type SearchItem,
} from '../service/searchRecords';
import { type FilterChoice, noFilters } from './filters/globalFilterRules';
import { type GlobalTab, resetsFilters } from './tabRules';

/**
 * In milliseconds: "a" followed 100 ms later by "ab" leads to one search, for "ab".
 */
const QUIET_MS = 300;

export interface GlobalSearchHost extends GlobalSearchParam {
  /** Only its messages are searched then. */
  channel?: ChannelRef;
  /** In the place of showing the message in its conversation. */
  onLocateContentItem?(item: SearchItem): void;
  /**
   * Read once, in the constructor; a later change of it has no effect.
   */
  initialState?: Partial<Pick<GlobalSearchVM, 'searchValue' | 'filterOpen' | 'choice' | 'selectedConversationKey'>>;
}

/** The search of everything: what is typed, the tab, the filters, and where a chosen hit leads. */
export class GlobalSearchVM extends ProviderListener {
  /** What the field shows. */
  searchValue = '';
  /** What is searched for: the field's text, once the typing has paused. */
  keyword: string;
  selectedTabKey: GlobalTab = 'all';
  filterOpen = false;
  choice = noFilters();
  /** The conversation that the Chat tab begins with. */
  selectedConversationKey?: string;
  /** The bot whose details lie above the search. */
  botUid?: string;

  readonly classic: ClassicSearch;
  readonly #host: () => GlobalSearchHost;
  /**
   * Its begin() gives a check that fails once a newer lookup has begun or drop() was called.
   */
  readonly #contactLookup = new LatestAnswer();
  readonly #searchSoon = debounce(() => this.#search(), QUIET_MS);

  constructor(host: () => GlobalSearchHost, classic = new ClassicSearch()) {
    super();
    this.#host = host;
    this.classic = classic;
    // Runs after the field defaults, so it overrides them. The keyword is taken from the result,
    // which lets the first search use a given text without waiting for the pause.
    Object.assign(this, host().initialState);
    this.keyword = this.searchValue;
    classic.addListener(() => this.notifyListener());
  }

  override didMount(): void {
    this.#startClassic();
  }

  override didUnMount(): void {
    // A pending search is cancelled before the classic one stops, or the timer could start it
    // again after the dialog has gone.
    this.#searchSoon.cancel();
    this.#contactLookup.drop();
    this.classic.stop();
  }

  // Typing

  readonly type = (text: string): void => {
    this.searchValue = text;
    this.#searchSoon();
    this.notifyListener();
  };

  /**
   * A date preset is relative to the present day, so its range is worked out again for each typed
   * search. When the rules hand back the same filters object, the choice keeps its identity, on
   * which a pop-over's draft depends.
   */
  #search(): void {
    this.keyword = this.searchValue;
    const filters = withPresentDates(this.choice.filters, cnDatePresetRange);
    if (filters !== this.choice.filters) this.choice = { ...this.choice, filters };
    this.#startClassic();
  }

  #startClassic(): void {
    // Takes the keyword, not the field's text: a tab change in the middle of typing still searches
    // for the former keyword until the pause has passed.
    const { keyword, selectedTabKey } = this;
    this.classic.start({ keyword, onlyFiles: selectedTabKey === 'files', channel: this.#host().channel });
  }

  // Tabs and filters

  readonly selectTab = (tab: GlobalTab): void => {
    const from = this.selectedTabKey;
    this.selectedTabKey = tab;
    // A contact clicked before the tab change must not open afterwards.
    this.#contactLookup.drop();
    if (resetsFilters(from, tab)) this.applyFilters(noFilters());
    // Of the values passed to the classic search, the tab decides only onlyFiles, so going from
    // 'all' to 'groups' keeps its present hits.
    if (from === 'files' || tab === 'files') this.#startClassic();
    this.notifyListener();
  };

  /**
   * The key is set after selectTab, which clears it whenever the change of tab resets the filters.
   * From the Chat tab itself the filters stay.
   */
  showHitsOf(conversationKey: string): void {
    this.selectTab('messages');
    this.selectedConversationKey = conversationKey;
    this.notifyListener();
  }

  /**
   * Forgets the preselected conversation as well. The classic search isn't restarted, since it
   * takes no filters.
   */
  readonly applyFilters = (choice: FilterChoice): void => {
    this.choice = choice;
    this.selectedConversationKey = undefined;
    this.notifyListener();
  };

  readonly toggleFilterPanel = (): void => {
    this.filterOpen = !this.filterOpen;
    this.notifyListener();
  };

  // Chosen hits

  /** A bot shows its details; for anybody else, known or not, the host decides. Only the newest click counts. */
  readonly openContact = async (hit: LegacyChannelHit): Promise<void> => {
    const uid = hit.channel_id;
    const isNewest = this.#contactLookup.begin();
    // Somebody not known as a bot may prove to be one once the channel info is loaded, hence the
    // second isBot below.
    if (!isBot(uid)) await loadChannelInfo(new Channel(uid, CHANNEL_TYPE_PERSON));
    if (!isNewest()) return;
    if (isBot(uid)) this.showBot(uid);
    else this.#host().onClick?.(hit, 'contacts');
  };

  readonly openGroup = (hit: LegacyChannelHit): void => this.#host().onClick?.(hit, 'group');
  readonly openMessage = (hit: LegacyMessageHit): void => this.#host().onClick?.(hit, 'message');
  readonly openFile = (hit: LegacyMessageHit): void => this.#host().onClick?.(hit, 'file');
  readonly openDoc = (hit: DocSearchHit): void => this.#host().onOpenDoc?.(hit);
  readonly openDriveHit = (hit: DriveSearchHit): void => this.#host().onOpenDriveHit?.(hit);

  showBot(uid: string | undefined): void {
    this.botUid = uid;
    this.notifyListener();
  }

  readonly chatWithBot = (channel: Channel): void => {
    this.showBot(undefined);
    this.#leaveFor(channel);
  };

  /**
   * An item that can't be located, or has no channelId, is ignored and the dialog stays open. The
   * host's handler is called detached from its object, so it can't rely on `this`.
   */
  readonly locate = (item: SearchItem): void => {
    const { onLocateContentItem, hideModal } = this.#host();
    if (!canLocateChannelSearchItem(item) || !item.channelId) return;
    if (onLocateContentItem) {
      onLocateContentItem(item);
      hideModal?.();
    } else this.#leaveFor(new Channel(item.channelId, item.channelType), item.messageSeq);
  };

  /**
   * An error thrown while showing the conversation is only logged; the dialog is hidden either
   * way.
   */
  #leaveFor(channel: Channel, initLocateMessageSeq?: number): void {
    try {
      ZERuv.endpoints.showConversation(channel, { fromSearch: true, initLocateMessageSeq });
    } catch (error) {
      console.warn('[GlobalSearch] showConversation failed', error);
    }
    this.#host().hideModal?.();
  }
}
