/*
 * Holds the state of the contacts directory for one space and answers the user's clicks and
 * typing. On mount it subscribes to app events and enters the current space, which clears the data
 * of the old one and starts the loader. The loader reports back through #onRoster, which builds a
 * new index, tells the presence which bots to follow and repeats a running search. Handlers change
 * the fields first and then call notifyListener, so that the views read finished state.
 */
import { channelOpenedTrackPayload } from '@/framework/analytics/channelOpened';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { addCurrentImChannelInfoListener } from '@/framework/im/currentImChannels';
import { subscribePageActivation } from '@/framework/navigation/pageActivation';
import { EndpointCategory } from '@/framework/registry/endpointKeys';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { personName } from '@/im/channels/channelName';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';
import { BOT_FATHER } from '../bots/botLists';
import { BotPresence } from './BotPresence';
import { DirectoryIndex, type SearchResults } from './DirectoryIndex';
import { RosterLoader, type RosterSources } from './RosterLoader';
import type { FilterMode, GroupEntry } from './roster';

const SEARCH_DELAY_MS = 300;
/** The bots of a list up to this long are asked for at once; those of a longer one when they are drawn. */
const SMALL_LIST = 100;
const FRIEND_REQUEST_METHOD = 'contacts.friendapply.change';

export type SectionKey = 'groups' | 'myBots' | 'allContacts';

type OpenDialog = { kind: 'person' | 'bot'; uid: string } | { kind: 'group'; group: GroupEntry };

/** The directory of the current space. It stays mounted once it was visited, so it follows the space by itself. */
export class ContactsListVM extends ProviderListener {
  readonly loader: RosterLoader;
  readonly presence: BotPresence;
  spaceId = '';
  /** Missing until the members have arrived. */
  index: DirectoryIndex | undefined;
  expandedSection: SectionKey | undefined = 'allContacts';
  filterMode: FilterMode = 'all';
  /** The list writes it while it scrolls, and opens there again. */
  filterScrollTops: Partial<Record<FilterMode, number>> = {};
  keyword = '';
  /** While there are results, even empty ones, they stand in place of the sections. */
  results: SearchResults | undefined;
  dialog: OpenDialog | undefined;

  #stops: (() => void)[] = [];

  constructor(sources?: RosterSources, presence = new BotPresence()) {
    super();
    this.loader = new RosterLoader(() => this.#onRoster(), sources);
    this.presence = presence;
  }

  override didMount(): void {
    const { endpointManager } = ZERuv;
    const category = EndpointCategory.friendApplyDataChange;
    endpointManager.setMethod(FRIEND_REQUEST_METHOD, () => this.notifyListener(), { category });
    this.#stops = [
      () => endpointManager.removeMethod(FRIEND_REQUEST_METHOD),
      subscribeSpaceEntered(this.#enterSpace),
      subscribePageActivation('contacts', () => this.renew()),
      addCurrentImChannelInfoListener(this.#onChannelInfo),
    ];
    this.#enterSpace();
  }

  override didUnMount(): void {
    for (const stop of this.#stops.splice(0)) stop();
    this.#forgetSpace();
  }

  /**
   * At most one section is open. With 'groups' open, 'myBots' replaces it and is tracked; a second
   * click on 'myBots' leaves undefined, and closing is not tracked.
   */
  toggleSection(section: SectionKey): void {
    this.expandedSection = section === this.expandedSection ? undefined : section;
    if (this.expandedSection) Zoz.shared.track('contacts_group_expanded', { group_type: section });
    this.notifyListener();
  }

  handleFilterChange(mode: FilterMode): void {
    if (mode === this.filterMode) return;
    Zoz.shared.track('contacts_filter_switched', { filter_type: mode });
    this.filterMode = mode;
    // The new filter may be short enough where the old one wasn't: with 400 entries under 'all'
    // and 30 under 'bots', only the switch to 'bots' asks for them at once.
    this.#trackSmallList();
    this.notifyListener();
  }

  readonly handleSearchChange = (keyword: string): void => {
    this.keyword = keyword;
    this.#searchSoon();
    this.notifyListener();
  };

  readonly handleClearSearch = (): void => {
    // A search still waiting would find an empty keyword and merely notify once more, perhaps
    // after the unmount.
    this.#searchSoon.cancel();
    this.keyword = '';
    this.results = undefined;
    this.notifyListener();
  };

  handleContactClick(uid: string, isBot: boolean): void {
    const isBotFather = uid === BOT_FATHER.uid;
    Zoz.shared.track('contact_opened', {
      object_id: uid,
      contact_type: isBot ? 'bot' : 'person',
      is_ai: isBot,
      ...(isBot && { bot_type: isBotFather ? 'system' : 'custom' }),
    });
    if (isBotFather) ZERuv.endpoints.showConversation(new Channel(uid, CHANNEL_TYPE_PERSON));
    else this.#showDialog({ kind: isBot ? 'bot' : 'person', uid });
  }

  readonly openBotFather = (): void => {
    // Set first, because the click opens the conversation right away.
    ZERuv.shared.pendingBotfatherOpenEntry = 'contact_banner';
    this.handleContactClick(BOT_FATHER.uid, true);
  };

  handleGroupClick(group: GroupEntry): void {
    Zoz.shared.track('group_card_opened', { object_id: group.group_no });
    this.#showDialog({ kind: 'group', group });
  }

  readonly enterGroup = (channel: Channel): void => {
    Zoz.shared.track('channel_opened', channelOpenedTrackPayload(channel, false));
    ZERuv.endpoints.showConversation(channel);
  };

  readonly closeDialog = (): void => {
    // The kind must be read before the dialog is cleared. Closing doesn't wait for the bots; their
    // lists arrive later through #onRoster.
    if (this.dialog?.kind === 'bot') void this.loader.refreshBots();
    this.#showDialog(undefined);
  };

  #showDialog(dialog: OpenDialog | undefined): void {
    this.dialog = dialog;
    this.notifyListener();
  }

  readonly #searchSoon = debounce(() => {
    this.#search();
    // No results means a blank keyword or a missing index, and then nothing is tracked; an empty
    // result is tracked with has_result false.
    if (this.results) {
      const { contacts, groups } = this.results;
      Zoz.shared.track('contacts_searched', { has_result: contacts.length + groups.length > 0 });
    }
    this.notifyListener();
  }, SEARCH_DELAY_MS);

  #search(): void {
    // A keyword typed before the members have arrived finds no index; #onRoster searches again
    // once there is one.
    this.results = this.keyword.trim() ? this.index?.search(this.keyword) : undefined;
  }

  readonly #enterSpace = (): void => {
    // This must come before load: clearing the loader drops the requests under way, and would drop
    // the new one too.
    this.#forgetSpace();
    this.spaceId = ZERuv.shared.currentSpaceId;
    void this.loader.load();
  };

  #forgetSpace(): void {
    this.loader.clear();
    this.presence.clear();
    this.index = undefined;
    this.filterMode = 'all';
    this.filterScrollTops = {};
    this.dialog = undefined;
    // Last, because it notifies, and by then the other fields are reset. The expanded section is
    // kept.
    this.handleClearSearch();
  }

  override renew(): void {
    void this.presence.refresh();
    void this.loader.refresh();
  }

  readonly #onChannelInfo = ({ channel, title }: ChannelInfo): void => {
    if (channel.channelType !== CHANNEL_TYPE_PERSON) return;
    // A changed name gives a new roster and so a new index; rename ignores an empty or equal name
    // and an unknown uid.
    this.loader.rename(channel.channelID, personName(channel.channelID, title));
    this.presence.onChanged(channel.channelID);
  };

  #onRoster(): void {
    const { roster } = this.loader;
    // The loader also calls when only its failures have changed. Comparing the object is enough,
    // since a roster is replaced and not altered, and it saves building the index anew.
    if (roster && roster !== this.index?.roster) {
      this.index = new DirectoryIndex(roster, ZERuv.loginInfo.uid);
      const listedBots = this.index.entries.all.filter(({ robot }) => robot);
      this.presence.keepOnly(uidsOf([...listedBots, ...roster.spaceBots, ...roster.myBots]));
      this.presence.track(uidsOf(roster.myBots));
      this.#trackSmallList();
      // Without this, open results would keep showing the entries of the old roster.
      this.#search();
    }
    this.notifyListener();
  }

  #trackSmallList(): void {
    const entries = this.index?.entries[this.filterMode] ?? [];
    // The limit counts people too: 101 entries with one bot ask for nothing here, and that bot
    // waits for its row.
    if (entries.length <= SMALL_LIST) this.presence.track(uidsOf(entries.filter(({ robot }) => robot)));
  }
}

const uidsOf = (entries: readonly { uid: string }[]) => entries.map(({ uid }) => uid);
