import type { ReactNode } from 'react';
import type { Channel, Message } from '@/imClient/records';
import type { ConversationOpener, ConversationPage, ShowConversationOptions } from '../navigation/conversationOpener';
import { EndpointCategory } from './endpointKeys';
import type { EndpointManager } from './endpointManager';
import { ListenerList } from './listenerList';
import type { ConversationContext, WebhookIssuePreviewParam } from './slots';

export interface MessageContextMenuItem {
  title: string;
  /** Names the action whatever its title; the id of the registration when not given. */
  actionKey?: string;
  onClick?: () => void;
}

interface OrganizationalLayerOptions {
  defaultCategoryId?: string;
  onSuccess?: () => void;
  keepSidebarTab?: boolean;
}

type Contribution<Param> = (param: Param) => ReactNode;

export type JoinApprovalStatus = 'need_approval' | 'pending';

export function toJoinApprovalStatus(replyStatus: string | undefined): JoinApprovalStatus {
  return replyStatus === 'NEED_APPROVAL' ? 'need_approval' : 'pending';
}

/** The typed extension points of the chat features, over the untyped registry. */
export class EndpointCommon {
  readonly #registry: EndpointManager;
  readonly #opener: ConversationOpener;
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

  /** The chat module names the page that `showConversation` opens. */
  registerConversationPage(page: ConversationPage): void {
    this.#opener.page = page;
  }

  registerContactsHeader(id: string, factory: () => ReactNode, sort?: number): void {
    this.#registry.setMethod(id, factory, { category: EndpointCategory.contactsHeader, sort });
  }

  contactsHeaders(): ReactNode[] {
    return this.#registry.invokes(EndpointCategory.contactsHeader);
  }

  registerMessageContextMenus(
    id: string,
    factory: (message: Message, context: ConversationContext) => MessageContextMenuItem | null | undefined,
    sort?: number,
  ): void {
    const handler = ({ message, context }: { message: Message; context: ConversationContext }) => {
      const item = factory(message, context);
      return item ? { ...item, actionKey: item.actionKey || id } : undefined;
    };
    this.#registry.setMethod(id, handler, { category: EndpointCategory.messageContextMenus, sort });
  }

  messageContextMenus(message: Message, context: ConversationContext): MessageContextMenuItem[] {
    return this.#registry.invokes(EndpointCategory.messageContextMenus, { message, context });
  }

  registerChatToolbar(id: string, factory: Contribution<ConversationContext>): void {
    this.#registry.setMethod(id, factory, { category: EndpointCategory.chatToolbars });
  }

  chatToolbars(context: ConversationContext): ReactNode[] {
    return this.#registry.invokes(EndpointCategory.chatToolbars, context);
  }

  chatToolbarsWithKey(context: ConversationContext): { sid: string; node: ReactNode }[] {
    return this.#registry
      .invokesWithSid<ReactNode>(EndpointCategory.chatToolbars, context)
      .map(({ sid, result }) => ({ sid, node: result }));
  }

  registerChannelHeaderRightItem(id: string, factory: Contribution<{ channel: Channel }>, sort?: number): void {
    this.#registry.setMethod(id, factory, { category: EndpointCategory.channelHeaderRightItems, sort });
  }

  channelHeaderRightItems(channel: Channel): ReactNode[] {
    return this.#registry.invokes(EndpointCategory.channelHeaderRightItems, { channel });
  }

  // The next four points hold one contribution each: a later one replaces the earlier, whatever its id.

  registerOrganizationalTool(_id: string, factory: Contribution<{ channel: Channel; render?: () => ReactNode }>): void {
    this.#registry.setMethod(EndpointCategory.organizational, factory, { category: EndpointCategory.organizational });
  }

  organizationalTool(channel: Channel, render?: () => ReactNode): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.organizational, { channel, render });
  }

  registerOrganizationalLayer(
    _id: string,
    factory: (param: { channel?: Channel } & OrganizationalLayerOptions) => unknown,
  ): void {
    const category = EndpointCategory.organizational;
    this.#registry.setMethod(EndpointCategory.organizationalLayer, factory, { category });
  }

  organizationalLayer(channel: Channel | undefined, options: OrganizationalLayerOptions = {}): unknown {
    return this.#registry.invoke(EndpointCategory.organizationalLayer, { channel, ...options });
  }

  registerChatSummaryPanel(
    _id: string,
    factory: Contribution<{ channel: Channel; onClose: () => void; summaryPanelView?: string }>,
  ): void {
    const category = EndpointCategory.chatSummaryPanel;
    this.#registry.setMethod(category, factory, { category });
  }

  chatSummaryPanel(channel: Channel, onClose: () => void, summaryPanelView?: string): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.chatSummaryPanel, { channel, onClose, summaryPanelView });
  }

  registerChatWebhookIssuePreview(_id: string, handler: Contribution<WebhookIssuePreviewParam>): void {
    const category = EndpointCategory.chatWebhookIssuePreview;
    this.#registry.setMethod(category, handler, { category });
  }

  chatWebhookIssuePreview(param: WebhookIssuePreviewParam): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointCategory.chatWebhookIssuePreview, param);
  }

  addOnLogin(listener: () => void): () => void {
    return this.#onLogin.add(listener);
  }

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

  onNeedJoinSpace(): void {
    this.#onNeedJoinSpace.call();
  }

  addOnJoinApproval(listener: (status: JoinApprovalStatus, inviteCode: string) => void): () => void {
    return this.#onJoinApproval.add(listener);
  }

  removeOnJoinApproval(listener: (status: JoinApprovalStatus, inviteCode: string) => void): void {
    this.#onJoinApproval.remove(listener);
  }

  onJoinApproval(status: JoinApprovalStatus, inviteCode: string): void {
    this.#onJoinApproval.call(status, inviteCode);
  }
}
