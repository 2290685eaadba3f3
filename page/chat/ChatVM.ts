import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { addCurrentImChannelInfoListener } from '@/framework/im/currentImChannels';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { shouldSkipMessageForSpace } from '@/im/model/spaceRules';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { loadMySpaces, peekMySpaces } from '@/im/spaces/mySpaces';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { type Channel, ConversationAction, type Message } from '@/imClient/records';
import { chatPageTitleController } from './chatPageTitleController';
import { FollowVM } from './followed/FollowVM';
import { buildSections, conversationsIn, type Section } from './followed/sections';
import { arrangeRecent, type ScrollRequest } from './list/arrange';
import { hideChat, trackOpening } from './list/rowActions';
import { MuteLookup, unreadSum } from './sidebar/badges';
import { getSavedTab, type SidebarTab, saveTab, toSidebarTab } from './sidebar/sidebarTab';
import { standInConversation } from './sidebar/standInConversation';
import { type TemporaryConversation, type TemporaryEvent, temporaryAfter } from './sidebar/temporaryConversation';
import { getCurrentImConversationStore } from './store/conversationStore';
import { findCurrentImConversation } from './store/currentImConversations';

/** The chat page: what its two tabs show of the conversation store, and the end of the selection. */
export class ChatVM extends ProviderListener {
  activeTab = getSavedTab();
  /** Empty while it is not known. */
  spaceName = '';
  showGlobalSearch = false;
  /** The rows of "Recent". */
  recent: readonly ConversationWrap[] = [];
  /** The one among them that has no conversation yet. */
  standIn?: ConversationWrap;
  /** The sections of "Following". */
  sections: readonly Section[] = [];
  unread: Record<SidebarTab, number> = { follow: 0, recent: 0 };
  scrollRequest?: ScrollRequest;
  loading = true;
  loadFailed = false;

  readonly follow = new FollowVM({
    onChange: () => this.#draw(),
    onGroupCreated: () => this.#store.refresh({ reload: true }).catch(() => undefined),
  });

  /** Notifies with each message, for the few views that show rows or counts. All else follows the view model itself. */
  readonly lists = new ProviderListener();

  readonly #store = getCurrentImConversationStore();
  readonly #muteLookup = new MuteLookup();
  #temporary?: TemporaryConversation;
  /** The lists are to be drawn again. */
  #isDue = false;
  /** Present from a drawing until the next frame. */
  #frame?: number;
  #isSameSpace = () => false;
  #cleanups: (() => void)[] = [];

  get hasGroups(): boolean {
    return this.#store.conversations.some(({ channel }) => channel.channelType === CHANNEL_TYPE_GROUP);
  }

  readonly open = (channel: Channel): void => {
    trackOpening(channel);
    ZERuv.endpoints.showConversation(channel, {
      fromSidebarList: true,
      // Not before: the user may still decide to stay with their attachments.
      onCommitted: () => ZERuv.mittBus.emit('vz:close-thread-panel'),
    });
  };

  readonly hide = async (conversation: ConversationWrap): Promise<void> => {
    const { channel } = conversation;
    if (conversation === this.standIn || (await hideChat(channel))) this.#dismissTemporary(channel);
  };

  /** A second click on "Recent" goes to the first unread conversation. */
  readonly selectTab = (tab: SidebarTab): void => {
    if (tab !== this.activeTab) this.#switchTab(tab);
    else if (tab === 'recent' && this.unread.recent > 0) this.#requestScroll({ to: 'unread' });
  };

  readonly endScrollRequest = (): void => this.#requestScroll(undefined);

  readonly setShowGlobalSearch = (show: boolean): void => {
    this.showGlobalSearch = show;
    this.notifyListener();
  };

  /** A failure shows in the store's freshness. */
  readonly retryConversationLoad = (): void => {
    this.#store.refresh().catch(() => undefined);
  };

  override renew(): void {
    this.follow.reload({ silent: true });
  }

  override didMount(): void {
    const store = this.#store;
    this.#cleanups = [
      store.retain(),
      store.subscribe((change) => (change === 'space' ? this.#onSpaceReset() : this.#drawSoon())),
      // Also of followed channels and parent groups that have no conversation.
      addCurrentImChannelInfoListener(() => this.#drawSoon()),
      store.sdk.chatManager.addMessageListener((message) => this.#onMessage(message)),
      // Hidden, left or deleted, wherever that was done.
      store.sdk.conversationManager.addConversationListener(({ channel }, action) => {
        if (action === ConversationAction.remove) this.#dismissTemporary(channel);
      }),
      ZERuv.remoteConfig.addConfigChangeListener(() => this.notifyListener()),
      subscribeBus('vz:active-menu-changed', ({ menuId }) => menuId !== 'chat' && this.#dropSelection()),
      subscribeBus('space-changed', (space) => this.#showSpaceName(space?.name)),
      // The look-up may have failed in a start without the service.
      subscribeBus('space-ready', (space) => this.#showSpaceName(space.name)),
      subscribeBus('vz:switch-sidebar-tab', (name) => this.#switchTab(toSidebarTab(name))),
      subscribeBus('vz:temporarily-pin-conversation', ({ channel, fromSearch }) => {
        this.scrollRequest = fromSearch ? { to: channel } : undefined;
        this.#changeTemporary({ type: 'openedOutside', channel, listIsLoading: store.loading });
      }),
      subscribeBus('vz:sidebar-conversation-opened', (channel) => {
        this.scrollRequest = undefined;
        this.#changeTemporary({ type: 'openedInSidebar', channel });
      }),
      subscribeBus('conversation-list-refreshed', () => {
        this.#muteLookup.startOver();
        this.#changeTemporary({ type: 'listRefreshed' });
        // The service answers again.
        if (this.follow.failed) this.follow.reload();
      }),
      () => this.follow.stop(),
      () => this.#cancelDrawing(),
      () => chatPageTitleController.clear(),
    ];
    this.#enterSpace();
  }

  override didUnMount(): void {
    for (const cleanup of this.#cleanups.splice(0)) cleanup();
  }

  /**
   * At the end of this turn, so that React draws a message here and in the open chat in one pass. However many arrive,
   * the lists and the badges are worked out once a frame.
   */
  #drawSoon(): void {
    if (this.#isDue) return;
    this.#isDue = true;
    if (this.#frame === undefined) queueMicrotask(() => this.#drawDue());
  }

  #drawDue(): void {
    if (!this.#isDue) return;
    this.#frame = requestAnimationFrame(() => {
      this.#frame = undefined;
      this.#drawDue();
    });
    this.#draw();
  }

  #cancelDrawing(): void {
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
    this.#frame = undefined;
    this.#isDue = false;
  }

  #draw(): void {
    this.#isDue = false;
    const { conversations, loading, freshness } = this.#store;
    const { categories, list, folding } = this.follow;
    this.loading = loading;
    this.loadFailed = freshness === 'unavailable';
    this.recent = arrangeRecent(conversations, this.#presentTemporary());
    this.sections = buildSections(categories.data, list.data.items, conversations, folding);

    const followed = this.sections.reduce((sum, { unread }) => sum + unread, 0);
    const isSettled = !loading && !this.follow.showsLoading;
    this.unread = {
      follow: isSettled && !this.follow.failed && !this.loadFailed ? followed : 0,
      recent: isSettled ? unreadSum(conversations) : 0,
    };
    if (!loading) this.#muteLookup.requestFor([...this.sections.flatMap(conversationsIn), ...conversations]);
    this.lists.notifyListener();
  }

  #switchTab(tab: SidebarTab | undefined): void {
    if (!tab) return;
    this.activeTab = tab;
    saveTab(tab);
    this.#requestScroll(undefined);
  }

  #requestScroll(request: ScrollRequest | undefined): void {
    this.scrollRequest = request;
    this.notifyListener();
  }

  // The temporary conversation

  #changeTemporary(event: TemporaryEvent): void {
    const exists = (channel: Channel) =>
      !!(this.#store.findConversation(channel) ?? findCurrentImConversation(channel));
    this.#temporary = temporaryAfter(this.#temporary, event, exists);
    this.#draw();
  }

  #dismissTemporary(channel: Channel): void {
    if (this.#temporary?.channel.isEqual(channel)) this.#changeTemporary({ type: 'dismissed', channel });
  }

  #onMessage(message: Message): void {
    const isOwn = message.fromUID === ZERuv.loginInfo.uid && !message.header.noPersist;
    if (isOwn && !shouldSkipMessageForSpace(message)) this.#dismissTemporary(message.channel);
  }

  #presentTemporary(): ConversationWrap | undefined {
    const { channel, virtual } = this.#temporary ?? {};
    const listed = channel && this.#store.findConversation(channel);
    if (!channel || !virtual || listed) this.standIn = undefined;
    else if (!this.standIn?.channel.isEqual(channel)) this.standIn = standInConversation(channel);
    if (!channel || virtual) return this.standIn;

    const unlisted = findCurrentImConversation(channel);
    return listed ?? (unlisted && new ConversationWrap(unlisted));
  }

  // Space and menu

  #onSpaceReset(): void {
    // At a start the store is older than the page, and learns late of the space that the page has begun in.
    if (this.#isSameSpace()) {
      this.#draw();
      return;
    }
    this.#temporary = undefined;
    this.scrollRequest = undefined;
    this.#dropSelection();
    ZERuv.endpoints.closeConversation();
    this.#enterSpace();
    ZERuv.shared.notifyListener();
  }

  #enterSpace(): void {
    this.#isSameSpace = captureCurrentImConversationSyncContext();
    this.follow.start();
    this.#draw();
    void this.#lookUpSpaceName();
  }

  async #lookUpSpaceName(): Promise<void> {
    const { currentSpaceId } = ZERuv.shared;
    if (!currentSpaceId) return;
    const spaces = peekMySpaces() ?? (await loadMySpaces().catch(() => []));
    const space = spaces.find(({ space_id }) => space_id === currentSpaceId);
    if (space && currentSpaceId === ZERuv.shared.currentSpaceId) this.#showSpaceName(space.name);
  }

  #showSpaceName(name = ''): void {
    this.spaceName = name;
    this.notifyListener();
  }

  #dropSelection(): void {
    chatPageTitleController.clear();
    ZERuv.shared.openChannel = undefined;
    this.setShowGlobalSearch(false);
  }
}
