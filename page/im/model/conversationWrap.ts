import { type ImConversation, type Message, ReminderType } from '@/imClient/records';
import { MessageContentTypeConst } from './contentTypes';
import { type ImScope, pageScope } from './imScope';
import { lastMessageInSpace, unreadInSpace } from './spaceRules';

/** A conversation as the current space shows it. It has no state of its own and may be thrown away at any time. */
export class ConversationWrap {
  static readonly systemContentTypes: ReadonlySet<number> = new Set([
    MessageContentTypeConst.addMembers,
    MessageContentTypeConst.removeMembers,
    MessageContentTypeConst.channelUpdate,
    MessageContentTypeConst.newGroupOwner,
    MessageContentTypeConst.approveGroupMember,
  ]);

  readonly conversation: ImConversation;
  readonly #scope: ImScope;

  constructor(conversation: ImConversation, scope = pageScope) {
    this.conversation = conversation;
    this.#scope = scope;
  }

  get channel() {
    return this.conversation.channel;
  }

  get channelInfo() {
    return this.conversation.channelInfo;
  }

  get extra() {
    return this.conversation.extra;
  }

  get remoteExtra() {
    return this.conversation.remoteExtra;
  }

  get reminders() {
    return this.conversation.reminders;
  }

  get simpleReminders() {
    return this.conversation.simpleReminders;
  }

  /** That of the message that shows: one of another space, or one that is deleted, moves no row. */
  get timestamp(): number {
    return this.lastMessage?.timestamp || this.conversation.timestamp;
  }

  set timestamp(timestamp: number) {
    this.conversation.timestamp = timestamp;
  }

  get avatar(): string {
    return this.#scope.avatarOf(this.channel);
  }

  /** A group's notice counts only beside other messages. One's own is read, so what is unread is something else. */
  get unread(): number {
    const unread = unreadInSpace(this.conversation, this.#scope);
    const last = this.conversation.lastMessage;
    const isLoneNotice = unread === 1 && this.isSystemMessage(last) && last?.fromUID !== this.#scope.im.config.uid;
    return isLoneNotice ? 0 : unread;
  }

  get lastMessage(): Message | undefined {
    return lastMessageInSpace(this.conversation, this.#scope);
  }

  set lastMessage(message: Message | undefined) {
    this.conversation.lastMessage = message;
  }

  /** A live mention counts before its reminder has been synced, and no longer once that reminder is done. */
  get isMentionMe(): boolean {
    const mentions = this.reminders.filter(({ reminderType }) => reminderType === ReminderType.mentionMe);
    if (mentions.some(({ done }) => !done)) return true;
    const last = this.lastMessage;
    const { uid } = this.#scope.im.config;
    // An own message can name oneself: a forwarded one keeps its mentions.
    if (last?.fromUID === uid || !last?.content.mention?.uids?.includes(uid)) return false;
    const handled = last.messageSeq > 0 && mentions.some(({ messageSeq }) => messageSeq >= last.messageSeq);
    return !handled && this.unread > 0;
  }

  set isMentionMe(isMentionMe: boolean) {
    this.conversation.isMentionMe = isMentionMe;
  }

  reloadIsMentionMe(): void {
    this.conversation.reloadIsMentionMe();
  }

  isSystemMessage(message: Message | undefined): boolean {
    return message !== undefined && ConversationWrap.systemContentTypes.has(message.contentType);
  }

  isEqual(other: ConversationWrap | undefined): boolean {
    return this.conversation.isEqual(other?.conversation);
  }
}
