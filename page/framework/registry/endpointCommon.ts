/*
 * Gives the chat features' extension points pairs of typed methods: one stores a handler in the
 * untyped registry, the other invokes it with one parameter object. Points with many contributions
 * store each under the caller's id within a category and answer a list in ascending sort. Points
 * with one contribution store it under a fixed sid and answer undefined while empty. Handlers run
 * anew at each request, so a later registration shows only when the caller asks again. Opening and
 * closing conversations goes to the opener instead, and three listener lists announce login, the
 * need to join a space and join approval.
 */
import { createElement, Fragment, type ReactNode } from 'react';
import type { Channel, Message } from '@/imClient/records';
import type { ConversationOpener, ConversationPage, ShowConversationOptions } from '../navigation/conversationOpener';
import { EndpointCategory, EndpointID } from './endpointKeys';
import type { EndpointManager } from './endpointManager';
import { ListenerList } from './listenerList';
import type {
  ChannelSearchPanelParam,
  ConversationContext,
  FilePreviewPaneParam,
  GlobalSearchParam,
  WebhookIssuePreviewParam,
} from './slots';

export interface MessageContextMenuItem {
  title: string;
  /** Names the action whatever its title; the id of the registration when not given. */
  actionKey?: string;
  /** The menu shows the groups in this order, with a line between them. */
  group?: 'processing' | 'control' | 'derived';
  icon?: ReactNode;
  /** Usage analytics knows a click by it. */
  testid?: string;
  onClick?: () => void;
}

/** Draws the control that leads to adding members. */
type AddMembersTrigger = (open: () => void) => ReactNode;

export interface OrganizationalLayerOptions {
  defaultCategoryId?: string;
  onSuccess?: () => void;
  keepSidebarTab?: boolean;
}

/** Whose profile is shown, and from where it was opened. */
export interface UserInfoTarget {
  uid: string;
  fromChannel?: Channel;
  vercode?: string;
  /** "Send message" counts in the usage analytics as a use of the contacts. */
  trackContactMessageEntry?: boolean;
}

/** Answers whether the target is shown as a bot. */
type UserInfoRouter = (target: UserInfoTarget) => boolean | Promise<boolean>;

interface BotDetailParam {
  uid: string;
  onClose: () => void;
  onChat: (channel: Channel) => void;
}

export interface ChannelSettingPanelParam {
  channel: Channel;
  /** The panel is mounted with its conversation, long before anybody asks to see it. */
  isOpen: boolean;
  conversationContext?: ConversationContext;
  onClose: () => void;
}

interface ChannelWebhookPanelParam {
  /** The thread's group. */
  channel: Channel;
  isManager: boolean;
  /** Without it the panel shows the webhooks of the group itself. */
  threadShortId?: string;
}

/**
 * Called as a plain function, not mounted as a component: a hook used directly in it would become
 * a hook of whichever component is rendering, and registrations would change the number of its
 * hooks. State belongs in a component within the returned node.
 */
type Contribution<Param> = (param: Param) => ReactNode;

export type JoinApprovalStatus = 'need_approval' | 'pending';

/**
 * Just the exact text 'NEED_APPROVAL' asks for approval. Everything else, undefined and other
 * spellings included, counts as 'pending'.
 */
export function toJoinApprovalStatus(replyStatus: string | undefined): JoinApprovalStatus {
  return replyStatus === 'NEED_APPROVAL' ? 'need_approval' : 'pending';
}

/** The typed extension points of the chat features, over the untyped registry. */
export class EndpointCommon {
  readonly #registry: EndpointManager;
  readonly #opener: ConversationOpener;
  /**
   * None of the three lists is given an `onFailure`, so a listener that throws keeps the later
   * ones from being called, and its error reaches whoever raised the event.
   */
  readonly #onLogin = new ListenerList();
  readonly #onNeedJoinSpace = new ListenerList();
  readonly #onJoinApproval = new ListenerList<[status: JoinApprovalStatus, inviteCode: string]>();

  constructor(registry: EndpointManager, opener: ConversationOpener) {
    this.#registry = registry;
    this.#opener = opener;
  }

  /** Opens a conversation in the right pane of the chat menu. */
  showConversation(channel: Channel, options?: ShowConversationOptions): void {
    this.#opener.show(channel, options);
  }

  closeConversation(): void {
    this.#opener.close();
  }

  /** The chat module names the page that `showConversation` opens. */
  registerConversationPage(page: ConversationPage): void {
    this.#opener.page = page;
  }

  /**
   * The id becomes the sid, which the whole registry shares, so it must differ from the ids at
   * other points too. Without a sort the header counts as 0, and equal sorts stand in order of
   * registration.
   */
  registerContactsHeader(id: string, factory: () => ReactNode, sort?: number): void {
    this.#registry.setMethod(id, factory, { category: EndpointCategory.contactsHeader, sort });
  }

  contactsHeaders(): ReactNode[] {
    return this.#views(EndpointCategory.contactsHeader);
  }

  registerMessageContextMenus(
    id: string,
    factory: (message: Message, context: ConversationContext) => MessageContextMenuItem | null | undefined,
    sort?: number,
  ): void {
    // The registry passes a single parameter, so message and context travel as one object and are
    // taken apart here for the factory.
    const handler = ({ message, context }: { message: Message; context: ConversationContext }) => {
      const item = factory(message, context);
      // The copy leaves the factory's own object unchanged, in case it hands out the same one each
      // time. An empty `actionKey` also gives way to the id. For no item the answer is undefined,
      // which the registry drops from the list.
      return item ? { ...item, actionKey: item.actionKey || id } : undefined;
    };
    this.#registry.setMethod(id, handler, { category: EndpointCategory.messageContextMenus, sort });
  }

  /**
   * Ordered by sort alone; arranging the items by `group` is left to the menu.
   */
  messageContextMenus(message: Message, context: ConversationContext): MessageContextMenuItem[] {
    return this.#registry.invokes(EndpointCategory.messageContextMenus, { message, context });
  }

  /**
   * Takes no sort, so all toolbars have 0 and stand in order of registration. Registering an id
   * again moves it to the end.
   */
  registerChatToolbar(id: string, factory: Contribution<ConversationContext>): void {
    this.#registry.setMethod(id, factory, { category: EndpointCategory.chatToolbars });
  }

  chatToolbars(context: ConversationContext): ReactNode[] {
    return this.#registry.invokes(EndpointCategory.chatToolbars, context);
  }

  /**
   * Leaves the nodes unwrapped and gives the sid beside each, for a caller that needs to tell the
   * contributions apart or set the keys itself.
   */
  chatToolbarsWithKey(context: ConversationContext): { sid: string; node: ReactNode }[] {
    return this.#registry
      .invokesWithSid<ReactNode>(EndpointCategory.chatToolbars, context)
      .map(({ sid, result }) => ({ sid, node: result }));
  }

  registerChannelHeaderRightItem(id: string, factory: Contribution<{ channel: Channel }>, sort?: number): void {
    this.#registry.setMethod(id, factory, { category: EndpointCategory.channelHeaderRightItems, sort });
  }

  channelHeaderRightItems(channel: Channel): ReactNode[] {
    return this.#views(EndpointCategory.channelHeaderRightItems, { channel });
  }

  /** Each under the key of its registration, so that it keeps its state while others come and go. */
  #views(category: string, param?: unknown): ReactNode[] {
    // The key sits on a Fragment because the node belongs to its contributor and may have no key
    // or be plain text; a Fragment adds no element to the page. Empty results are already gone, so
    // no empty Fragment arises.
    return this.#registry
      .invokesWithSid<ReactNode>(category, param)
      .map(({ sid, result }) => createElement(Fragment, { key: sid }, result));
  }

  // The next points hold one contribution each: a later one replaces the earlier, whatever its id.

  /** While such a point is empty, the entry that leads to it isn't shown. */
  isFilled(point: keyof typeof EndpointCategory): boolean {
    // Looks the category's name up as a sid, which is how the points below are stored. List points
    // such as `chatToolbars` keep their contributions under their own ids, so this doesn't tell
    // whether they have any. It also doesn't run the handler: a filled point may still draw
    // nothing.
    return this.#registry.get(EndpointCategory[point]) !== undefined;
  }

  registerOrganizationalTool(
    _id: string,
    factory: Contribution<{ channel: Channel; render: AddMembersTrigger }>,
  ): void {
    // The fixed sid is what makes a later registration replace the earlier one; under the caller's
    // id both would remain.
    this.#registry.setMethod(EndpointCategory.organizational, factory, { category: EndpointCategory.organizational });
  }

  /**
   * The caller decides how the control looks and the contribution what it does: the contribution
   * can call `render` with its own opening function and place the result.
   */
  organizationalTool(channel: Channel, render: AddMembersTrigger): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.organizational, { channel, render });
  }

  registerOrganizationalLayer(
    _id: string,
    factory: (param: { channel?: Channel } & OrganizationalLayerOptions) => unknown,
  ): void {
    // Shares a category with the organizational tool but has a sid of its own, so neither replaces
    // the other. Both are invoked by sid; invoking the whole category would hand one parameter to
    // two handlers that expect different ones.
    const category = EndpointCategory.organizational;
    this.#registry.setMethod(EndpointCategory.organizationalLayer, factory, { category });
  }

  /**
   * Runs the handler at once, for its effect rather than for something to draw, and so belongs in
   * an event and not in rendering. Without a handler nothing happens.
   */
  organizationalLayer(channel: Channel | undefined, options: OrganizationalLayerOptions = {}): unknown {
    return this.#registry.invoke(EndpointCategory.organizationalLayer, { channel, ...options });
  }

  registerChannelSettingPanel(_id: string, factory: Contribution<ChannelSettingPanelParam>): void {
    // Without a category the endpoint is in no list and can be reached by its sid alone.
    this.#registry.setMethod(EndpointCategory.channelSettingPanel, factory);
  }

  channelSettingPanel(param: ChannelSettingPanelParam): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.channelSettingPanel, param);
  }

  registerChannelSearchPanel(_id: string, factory: Contribution<ChannelSearchPanelParam>): void {
    this.#registry.setMethod(EndpointCategory.channelSearchPanel, factory);
  }

  channelSearchPanel(param: ChannelSearchPanelParam): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.channelSearchPanel, param);
  }

  registerFilePreviewPane(_id: string, factory: Contribution<FilePreviewPaneParam>): void {
    this.#registry.setMethod(EndpointCategory.filePreviewPane, factory);
  }

  filePreviewPane(param: FilePreviewPaneParam): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.filePreviewPane, param);
  }

  registerChannelWebhookPanel(_id: string, factory: Contribution<ChannelWebhookPanelParam>): void {
    this.#registry.setMethod(EndpointCategory.channelWebhookPanel, factory);
  }

  channelWebhookPanel(param: ChannelWebhookPanelParam): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.channelWebhookPanel, param);
  }

  registerGlobalSearch(_id: string, factory: Contribution<GlobalSearchParam>): void {
    this.#registry.setMethod(EndpointCategory.globalSearch, factory);
  }

  globalSearch(param: GlobalSearchParam): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.globalSearch, param);
  }

  registerChatSummaryPanel(
    _id: string,
    factory: Contribution<{ channel: Channel; onClose: () => void; summaryPanelView?: string }>,
  ): void {
    const category = EndpointCategory.chatSummaryPanel;
    this.#registry.setMethod(category, factory, { category });
  }

  /**
   * Undefined while no panel is registered, which React draws as nothing.
   */
  chatSummaryPanel(channel: Channel, onClose: () => void, summaryPanelView?: string): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.chatSummaryPanel, { channel, onClose, summaryPanelView });
  }

  registerChatWebhookIssuePreview(
    _id: string,
    handler: Contribution<WebhookIssuePreviewParam & { onClose?: () => void }>,
  ): void {
    const category = EndpointCategory.chatWebhookIssuePreview;
    this.#registry.setMethod(category, handler, { category });
  }

  chatWebhookIssuePreview(param: WebhookIssuePreviewParam & { onClose?: () => void }): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.chatWebhookIssuePreview, param);
  }

  /** The content of the profile dialog. */
  registerUserInfoPanel(factory: Contribution<UserInfoTarget & { onClose: () => void }>): void {
    // This sid comes from `EndpointID`, so `isFilled`, which takes the keys of `EndpointCategory`,
    // can't be asked about it.
    this.#registry.setMethod(EndpointID.userInfoPanel, factory);
  }

  userInfoPanel(target: UserInfoTarget, onClose: () => void): ReactNode {
    // `onClose` comes after the spread, so it wins even if the object passed as target carries one
    // of its own.
    return this.#registry.invoke<ReactNode>(EndpointID.userInfoPanel, { ...target, onClose });
  }

  registerUserInfoRouter(router: UserInfoRouter): void {
    this.#registry.setMethod(EndpointID.userInfoRouter, router);
  }

  /** Without a router everybody counts as a person. */
  userInfoRouter(target: UserInfoTarget): ReturnType<UserInfoRouter> {
    // The router's promise is passed on as it is, so callers must await the answer: an unawaited
    // promise is truthy and would make a person look like a bot.
    return this.#registry.invoke<ReturnType<UserInfoRouter>>(EndpointID.userInfoRouter, target) ?? false;
  }

  /** A whole dialog, open for as long as it is drawn. */
  registerBotDetail(factory: Contribution<BotDetailParam>): void {
    this.#registry.setMethod(EndpointID.botDetail, factory);
  }

  botDetail(param: BotDetailParam): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointID.botDetail, param);
  }

  /**
   * The answered function removes the listener again. A listener added after a login isn't told of
   * that login.
   */
  addOnLogin(listener: () => void): () => void {
    return this.#onLogin.add(listener);
  }

  /**
   * Needs the very function that was added; a new arrow function with the same body removes
   * nothing.
   */
  removeOnLogin(listener: () => void): void {
    this.#onLogin.remove(listener);
  }

  callOnLogin(): void {
    this.#onLogin.call();
  }

  addOnNeedJoinSpace(listener: () => void): () => void {
    return this.#onNeedJoinSpace.add(listener);
  }

  removeOnNeedJoinSpace(listener: () => void): void {
    this.#onNeedJoinSpace.remove(listener);
  }

  /**
   * Raises the event, despite a name that reads like a subscription; `addOnNeedJoinSpace` is what
   * subscribes.
   */
  onNeedJoinSpace(): void {
    this.#onNeedJoinSpace.call();
  }

  addOnJoinApproval(listener: (status: JoinApprovalStatus, inviteCode: string) => void): () => void {
    return this.#onJoinApproval.add(listener);
  }

  removeOnJoinApproval(listener: (status: JoinApprovalStatus, inviteCode: string) => void): void {
    this.#onJoinApproval.remove(listener);
  }

  /**
   * Listeners run before this returns, with both values in this order.
   */
  onJoinApproval(status: JoinApprovalStatus, inviteCode: string): void {
    this.#onJoinApproval.call(status, inviteCode);
  }
}
