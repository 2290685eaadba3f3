import type { WebhookIssuePreviewParam } from '@/framework/registry/slots';
import type { MessageWrap } from '@/im/message/messageWrap';
import type { MessageContent } from '@/imClient/contents';
import type { Channel, Message } from '@/imClient/records';

/** Where a menu is asked for: a pointer event, or a point that stands for a key press. */
export interface MenuRequest {
  clientX: number;
  clientY: number;
  /** 0 for a click that the keyboard made. */
  detail?: number;
  currentTarget?: EventTarget | null;
  focusFirstItem?: boolean;
  preventDefault(): void;
}

/** What toolbars may do with the composer. */
export interface ComposerHandle {
  insertText(text: string): void;
  addMention(uid: string, name: string): void;
  focus(): void;
}

/** What an open conversation does for its cells, its toolbar and the menus of its messages. */
export interface MessageConversationContext {
  channel(): Channel;

  /** True in multi-select mode, where a cell shows a check box and takes no clicks of its own. */
  editOn(): boolean;
  /** Switching on ticks the message whose menu is open. */
  setEditOn(on: boolean): void;
  checkeMessage(message: Message, checked: boolean): void;

  showContextMenus(message: MessageWrap, request: MenuRequest): void;
  isContextMenuOpen(message: Message): boolean;
  /** What was selected inside the message when its menu opened. */
  getCachedSelectedText(): string | undefined;
  /** The message was one of several that were selected when its menu opened. */
  isAmongSelected(): boolean;
  onTapAvatar(uid: string, request: MenuRequest): void;
  showUser(uid: string): void;

  /** The message stands with name and picture, whatever comes before it. */
  forceStandaloneMessage?(message: Message): boolean;
  locateMessage(messageSeq: number): void;

  sendMessage(content: MessageContent): Promise<unknown>;
  resendMessage(message: Message): Promise<unknown>;
  /** Handler type 1 replies, 2 edits. */
  reply(message: Message, handlerType: number): void;
  fowardMessageUI(message: Message): void;
  revokeMessage(message: Message): Promise<void>;
  /** It is an own revoked message of which the composer can take something back. */
  canReeditRevokedMessage?(message: MessageWrap): boolean;
  reeditRevokedMessage(message: MessageWrap): Promise<void>;

  openThreadPanel?(threadChannelId: string, threadName: string): void;
  openWebhookPreview?(target: WebhookIssuePreviewParam): void;
  /** The file message whose preview is open. */
  getActivePreviewMessageId?(): string | undefined;

  /** Absent until the composer is there, and in a conversation that has none. */
  messageInputContext(): ComposerHandle | undefined;
  getPendingAttachments(): File[];
  /** Answers why the files were refused, if they were. */
  addPendingAttachments(files: File[], source?: 'upload' | 'paste'): Promise<string | undefined>;
}

declare module '@/framework/registry/slots' {
  interface ConversationContext extends MessageConversationContext {}
}

export interface CellProps {
  message: MessageWrap;
  context: MessageConversationContext;
}
