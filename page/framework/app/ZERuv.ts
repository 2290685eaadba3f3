import type { ReactNode } from 'react';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import type { Channel, Message } from '@/imClient/records';
import { Zoz } from '../analytics/zoz';
import { VZConfig } from '../config/VZConfig';
import { VZRemoteConfig } from '../config/VZRemoteConfig';
import { isDesktopShellBridgeAvailable } from '../desktop/desktopBridge';
import { getCurrentImChannelInfo } from '../im/currentImChannels';
import { currentImRuntime } from '../im/currentImRuntime';
import { wholePage } from '../leaving/places';
import { ContextRouteManager } from '../navigation/contextRouteManager';
import { ConversationOpener } from '../navigation/conversationOpener';
import { MenusManager } from '../navigation/menus';
import { RouteManager } from '../navigation/routeManager';
import { AvatarAddresses } from '../people/avatarAddresses';
import { FriendApplies, type FriendApply } from '../people/friendApplies';
import { DataSource } from '../registry/dataSource';
import { EndpointCommon } from '../registry/endpointCommon';
import { EndpointCategory } from '../registry/endpointKeys';
import { EndpointManager } from '../registry/endpointManager';
import { ListenerList } from '../registry/listenerList';
import { MessageManager } from '../registry/messageManager';
import { type Row, type SectionFactory, SectionManager, type SectionRecord } from '../registry/sectionManager';
import type {
  ConversationContext,
  ConversationProvider,
  DriveFile,
  DriveSource,
  EmojiService,
  OverlayHost,
  SectionContext,
} from '../registry/slots';
import { APIClient } from '../rest/apiClient';
import { LoginInfo } from '../session/loginInfo';
import { safeLocalStorage } from '../session/safeStorage';
import { ProviderListener } from '../viewModel/providerListener';
import { type AppModule, ModuleManager } from './appModule';
import { bus } from './bus';
import { generateUUID } from './deviceIdentity';
import { ForegroundRefresh } from './foregroundRefresh';
import { ImConnectAddressManager } from './imConnectAddressManager';
import { Logout } from './logout';
import { Startup, type StartupOptions } from './startup';

const notificationSwitchKey = () => `NotificationIsClose.${encodeURIComponent(ZERuv.loginInfo.uid)}`;

type MessageDeleteListener = (message: Message, extra?: Message) => void;

/**
 * The application object. Its static members are the registries and services that every feature uses; `shared` holds
 * the state of the window and is the root's view model, so `notifyListener` on it draws the whole page again.
 * This file only puts the pieces together: none of them imports it.
 */
export class ZERuv extends ProviderListener {
  static readonly route = RouteManager.shared;
  static readonly menus = MenusManager.shared;
  static readonly apiClient = APIClient.shared;
  static readonly endpointManager = EndpointManager.shared;
  static readonly sectionManager = new SectionManager(EndpointManager.shared);
  static readonly loginInfo = new LoginInfo();
  static readonly mittBus = bus;

  static shared: ZERuv;
  static routeLeft: ContextRouteManager;
  static routeRight: ContextRouteManager;
  static config: VZConfig;
  static remoteConfig: VZRemoteConfig;
  static endpoints: EndpointCommon;
  static messageManager: MessageManager;
  static dataSource: DataSource;

  // Installed by the IM layer's module.
  static conversationProvider?: ConversationProvider;
  static emojiService?: EmojiService;
  static typingManager?: { resetAll(): void };
  static prohibitwordsService?: { sync(): unknown };

  // Installed by the main window while it is mounted.
  static currentMenuId?: string;
  static switchToMenuById?: (menuId: string, afterSwitch?: () => void) => void;
  /**
   * For an address or a card that names a space, which anybody can write. The window enters the space only if it is
   * one of the user's, and stays where it is otherwise. Then the action runs, unless the user chooses not to leave.
   */
  static enterSpace?: (spaceId: string | undefined, action: () => void) => void;

  // Installed by the summary module.
  static searchChatCandidates?: (query: { keyword?: string; space_id?: string }) => Promise<unknown[]>;
  static openSummaryDetail?: (taskId: number | string, spaceId?: string, origin?: Channel) => void;
  static openSummarySharePreview?: (shareId: string, spaceId?: string, origin?: Channel) => void;
  static openSummaryShareDetail?: (shareId: string, spaceId?: string, origin?: Channel) => void;

  // For a drive module, which this client lacks. Without them file messages offer nothing of the drive.
  static saveMessageToDrive?: (source: DriveSource) => Promise<DriveFile>;
  static saveMessageToDriveAt?: (source: DriveSource) => Promise<unknown>;
  static checkDriveTransferred?: (source: DriveSource) => Promise<DriveFile | null>;
  /** Null for a file that is not in the drive; undefined while that is not known. */
  static getDriveTransferred?: (source: DriveSource) => DriveFile | null | undefined;
  static openDriveFile?: (file: DriveFile) => void;

  /** Builds the application. It runs at load; a test runs it again to stand in for a new page. */
  static assemble(): void {
    const app = new ZERuv();
    ZERuv.shared = app;
    ZERuv.routeLeft = new ContextRouteManager();
    ZERuv.routeRight = new ContextRouteManager();
    ZERuv.config = new VZConfig(() => app.notifyListener());
    ZERuv.remoteConfig = new VZRemoteConfig({
      apiClient: ZERuv.apiClient,
      setTrackingEnabled: (enabled) => Zoz.shared.setEnabled(enabled),
    });
    const opener = new ConversationOpener({
      app,
      bus,
      registry: ZERuv.endpointManager,
      mainWindow: ZERuv,
      rightPane: ZERuv.routeRight,
      findConversation: (channel) => currentImRuntime().conversationManager.findConversation(channel),
    });
    ZERuv.endpoints = new EndpointCommon(ZERuv.endpointManager, opener);
    ZERuv.messageManager = new MessageManager();
    ZERuv.dataSource = new DataSource();
    ZERuv.route.onContent = (view) => app.restContent(view);
    app.#stopRouter = ZERuv.route.start();
  }

  isPC = false;
  deviceId = '';
  deviceName = '';
  deviceModel = '';

  /** The link that this page was opened with, to which a session that has expired leads back. */
  wayBack: string | undefined;
  /** The root gate has settled which space to show. */
  spaceChecked = false;
  /** The space of each known channel, under `spaceMapKeyOf`. */
  readonly channelSpaceMap = new Map<string, string>();
  /** The space through which the user belongs to a channel, under `spaceMapKeyOf`. */
  readonly channelMySourceSpaceMap = new Map<string, string>();

  /** The conversation opened last. */
  openChannel: Channel | undefined;
  baseContext: OverlayHost | undefined;
  content: ReactNode;
  /** Content types that may not be forwarded. */
  notSupportForward: number[] = [];

  // Left here by one chat feature for another.
  activeConversationContext?: ConversationContext;
  pendingBotfatherOpenEntry?: string;
  pendingSubchannelOpenTracked?: string;

  readonly imConnectAddressManager = new ImConnectAddressManager(() =>
    ZERuv.dataSource.commonDataSource.imConnectAddrs(),
  );

  #currentSpaceId = '';
  #spaceRevision = 0;
  /** Only where the choice could not be stored. */
  #notificationIsClose = false;
  #stopRouter: (() => void) | undefined;
  readonly #messageDeleteListeners = new ListenerList<Parameters<MessageDeleteListener>>();
  readonly #startup: Startup = new Startup(this, ZERuv);
  readonly #friendApplies = new FriendApplies(ZERuv);

  readonly #logout = new Logout({
    loginInfo: ZERuv.loginInfo,
    apiClient: ZERuv.apiClient,
    bus,
    isPC: () => this.isPC,
    wayBack: () => this.wayBack,
    forgetUser: () => {
      this.currentSpaceId = '';
      this.channelSpaceMap.clear();
      this.channelMySourceSpaceMap.clear();
      this.spaceChecked = false;
      ZERuv.dataSource.clearContacts();
    },
  });

  readonly #foreground = new ForegroundRefresh({
    bus,
    requestConfig: () => ZERuv.remoteConfig.requestConfig(),
    resetTyping: () => ZERuv.typingManager?.resetAll(),
  });

  readonly #avatars = new AvatarAddresses({
    bus,
    apiURL: () => ZERuv.apiClient.config.apiURL,
    currentSpaceId: () => this.currentSpaceId,
    channelInfo: getCurrentImChannelInfo,
    imageURL: (path) => ZERuv.dataSource.commonDataSource.getImageURL(path),
  });

  // The window's state

  get currentSpaceId(): string {
    return this.#currentSpaceId;
  }

  set currentSpaceId(spaceId: string) {
    if (spaceId === this.#currentSpaceId) return;
    this.#currentSpaceId = spaceId;
    this.#spaceRevision++;
    ZERuv.dataSource.enterSpace(spaceId);
    this.#startup.syncContacts();
  }

  /** Grows with every change of space; a request compares it to drop a late answer. */
  get spaceRevision(): number {
    return this.#spaceRevision;
  }

  /** True while the user wants no notifications, in whichever window they said so. */
  get notificationIsClose(): boolean {
    return this.#notificationIsClose || safeLocalStorage.getItem(notificationSwitchKey()) === '1';
  }

  set notificationIsClose(off: boolean) {
    this.#notificationIsClose = !safeLocalStorage.setItem(notificationSwitchKey(), off ? '1' : '') && off;
  }

  isLogined(): boolean {
    return ZERuv.loginInfo.isLogined();
  }

  isDesktopShell(): boolean {
    return isDesktopShellBridgeAvailable();
  }

  generateUUID(): string {
    return generateUUID();
  }

  restContent(view: ReactNode): void {
    this.content = view;
    this.notifyListener();
  }

  // Start and end

  registerModule(module: AppModule): void {
    ModuleManager.shared.register(module);
  }

  /** Runs once, after every module has registered and before the first render. */
  startup(options?: StartupOptions): void {
    this.#startup.run(options);
  }

  startMain(): void {
    this.#startup.startMain();
  }

  connectIM(): void {
    this.#startup.connectIM();
  }

  setupRemoteConfigForegroundRefresh(): void {
    this.#foreground.start();
  }

  refreshRemoteConfigOnForeground(): void {
    this.#foreground.refreshRemoteConfig();
  }

  /** Forgets the session; the page stays. */
  clearLocalLoginState(): Promise<void> {
    return this.#logout.local();
  }

  clearDesktopAuthSession(): Promise<void> {
    return this.#logout.clearDesktopAuthSession();
  }

  /** For a session that has ended: forgets it and leaves the page. */
  logout(): Promise<void> {
    return this.#logout.full();
  }

  /**
   * For the user's own command: also signs out at the identity provider. Asks first when that erases something, and
   * settles only if the user agrees.
   */
  logoutUserInitiated(onAgreed?: () => void): Promise<void> {
    return new Promise((resolve) => {
      wholePage.signOut(() => {
        onAgreed?.();
        resolve(this.#logout.userInitiated());
      });
    });
  }

  /** A logout has begun, and a new page will follow. */
  get isLoggingOut(): boolean {
    return this.#logout.isLeaving;
  }

  /** Stops the listeners and timers that otherwise last as long as the page. */
  stop(): void {
    this.#stopRouter?.();
    this.#foreground.stop();
    ZERuv.remoteConfig.stop();
  }

  // Avatars

  avatarChannel(channel: ChannelRef | null | undefined): string {
    return this.#avatars.ofChannel(channel);
  }

  avatarUser(uid: string | undefined): string {
    return uid ? this.avatarChannel({ channelID: uid, channelType: CHANNEL_TYPE_PERSON }) : '';
  }

  avatarGroup(groupNo: string): string {
    return this.avatarChannel({ channelID: groupNo, channelType: CHANNEL_TYPE_GROUP });
  }

  avatarOrg(organizationId: string): string {
    return this.#avatars.ofOrganization(organizationId);
  }

  getChannelAvatarTag(channel?: ChannelRef): string {
    return this.#avatars.tag(channel);
  }

  /** Makes every shown avatar of the channel load again. */
  changeChannelAvatarTag(channel?: ChannelRef): void {
    this.#avatars.renewTag(channel);
  }

  myUserAvatarChange(): void {
    this.changeChannelAvatarTag({ channelID: ZERuv.loginInfo.uid, channelType: CHANNEL_TYPE_PERSON });
  }

  // Friend requests

  getFriendApplysKey(): string {
    return this.#friendApplies.key;
  }

  getFriendApplys(): FriendApply[] {
    return this.#friendApplies.list();
  }

  addFriendApply(request: FriendApply): void {
    this.#friendApplies.add(request);
  }

  updateFriendApply(request: FriendApply): void {
    this.#friendApplies.update(request);
  }

  friendApplyMarkAllReaded(): Promise<void> {
    return this.#friendApplies.markAllRead();
  }

  // Sections and menus that features contribute

  channelSettingRegister<Context>(id: string, factory: SectionFactory<Context>, sort?: number): void {
    ZERuv.sectionManager.register(EndpointCategory.channelSetting, id, factory, sort);
  }

  channelSettings(context: SectionContext): SectionRecord[] {
    return ZERuv.sectionManager.sections(EndpointCategory.channelSetting, context);
  }

  channelManageRegister<Context>(id: string, factory: SectionFactory<Context>): void {
    ZERuv.sectionManager.register(EndpointCategory.channelManage, id, factory);
  }

  channelManages(context: SectionContext): SectionRecord[] {
    return ZERuv.sectionManager.sections(EndpointCategory.channelManage, context);
  }

  userInfoRegister<Context>(id: string, factory: SectionFactory<Context>, sort?: number): void {
    ZERuv.sectionManager.register(EndpointCategory.userInfo, id, factory, sort);
  }

  userInfos(context: SectionContext): SectionRecord[] {
    return ZERuv.sectionManager.sections(EndpointCategory.userInfo, context);
  }

  sectionAddRow(sectionId: string, row: Row, context: SectionContext): void {
    const section = ZERuv.sectionManager.section(sectionId, context);
    if (section) section.rows = [...(section.rows ?? []), row];
  }

  chatMenusRegister(sid: string, factory: (param: never) => unknown, sort?: number): void {
    ZERuv.endpointManager.setMethod(sid, factory, { category: EndpointCategory.chatMenusPopover, sort });
  }

  chatMenus<Item = unknown>(param?: unknown): Item[] {
    return ZERuv.endpointManager.invokes(EndpointCategory.chatMenusPopover, param);
  }

  // Deleted messages

  addMessageDeleteListener(listener: MessageDeleteListener): () => void {
    return this.#messageDeleteListeners.add(listener);
  }

  removeMessageDeleteListener(listener: MessageDeleteListener): void {
    this.#messageDeleteListeners.remove(listener);
  }

  notifyMessageDeleteListener(message: Message, extra?: Message): void {
    this.#messageDeleteListeners.call(message, extra);
  }
}

ZERuv.assemble();
