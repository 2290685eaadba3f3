import { CHANNEL_TYPE_PERSON, type ChannelRef } from './channelIds';
import type { Clock } from './clock';
import type { ImConfig } from './config';
import { BuiltInContentType } from './contents';
import { endWithStored, endWithUnsent, forgetMessages, lastMessagesOf } from './lastMessages';
import { Listeners, type Unsubscribe } from './listeners';
import {
  Channel,
  ConversationAction,
  type ConversationOwner,
  countAsUnread,
  ImConversation,
  isSameStream,
  lastSeqOf,
  type Message,
  type MessageExtra,
  MessageStatus,
  setConversationUnread,
} from './records';
import { addStreamChunks } from './streams';

export type ConversationListener = (conversation: ImConversation, action: ConversationAction) => void;

/** The conversation list, newest first, kept in step with the messages that come and go. */
export class ConversationManager {
  readonly #owner: ConversationOwner & { config: ImConfig };
  readonly #clock: Clock;
  readonly #listeners = new Listeners<Parameters<ConversationListener>>();
  /** Replaced as a whole by a sync, and never changed in place here: whoever holds the array keeps what they saw. */
  conversations: ImConversation[] = [];
  maxExtraVersion = 0;
  /** Of the conversation that is being read, which may still have no record. Its messages don't count as unread. */
  openChannel?: ChannelRef;
  readonly #clearedUpTo = new Map<string, number>();
  readonly #removedAt = new Map<string, number>();
  /** By message id. A page may have brought them before the socket does. */
  readonly #deleted = new Set<string>();

  constructor(owner: ConversationOwner & { config: ImConfig }, clock: Clock) {
    this.#owner = owner;
    this.#clock = clock;
  }

  addConversationListener(listener: ConversationListener): Unsubscribe {
    return this.#listeners.add(listener);
  }

  removeConversationListener(listener: ConversationListener): void {
    this.#listeners.remove(listener);
  }

  notifyConversationListeners(conversation: ImConversation, action: ConversationAction): void {
    this.#listeners.emit(conversation, action);
  }

  findConversation(channel: ChannelRef): ImConversation | undefined {
    return this.conversations.find((conversation) => conversation.channel.isEqual(channel));
  }

  /** A channel has one conversation: when it is there already, that one is the answer. */
  createEmptyConversation(channel: Channel): ImConversation {
    const existing = this.findConversation(channel);
    if (existing) return existing;
    const conversation = new ImConversation(this.#owner, channel);
    conversation.timestamp = Math.floor(this.#clock.now() / 1000);
    this.#moveToFront(conversation);
    this.#listeners.emit(conversation, ConversationAction.add);
    return conversation;
  }

  /** Also tells of one that has no record, since a page may show it all the same. */
  removeConversation(channel: ChannelRef): void {
    const { channelID, channelType } = channel;
    const conversation =
      this.findConversation(channel) ?? new ImConversation(this.#owner, new Channel(channelID, channelType));
    this.conversations = this.conversations.filter((other) => other !== conversation);
    this.#removedAt.set(this.#keyOf(channel), this.#clock.now());
    this.#listeners.emit(conversation, ConversationAction.remove);
  }

  /** An earlier page has removed the chat of this message. */
  noteRemoved(message: Message): void {
    if (!this.isRemoved(message)) this.#removedAt.set(this.#keyOf(message.channel), message.writtenAt);
  }

  /** Whether its chat was removed after it had been written. */
  isRemoved({ channel, writtenAt }: Message): boolean {
    return writtenAt <= (this.#removedAt.get(this.#keyOf(channel)) ?? Number.NEGATIVE_INFINITY);
  }

  /** Fetches the drafts and reading positions that changed on other devices. */
  async syncExtra(): Promise<void> {
    const { config } = this.#owner;
    const { uid } = config;
    const extras = await config.provider.syncConversationExtrasCallback?.(this.maxExtraVersion);
    if (!extras || config.uid !== uid) return;
    for (const extra of extras) {
      this.maxExtraVersion = Math.max(this.maxExtraVersion, extra.version);
      const conversation = this.findConversation(extra.channel);
      if (!conversation || extra.version < conversation.remoteExtra.version) continue;
      conversation.remoteExtra = extra;
      this.#listeners.emit(conversation, ConversationAction.update);
    }
  }

  /** The user has cleared the history up to there. The socket may still bring some of that. */
  noteCleared(channel: ChannelRef, upToSeq: number): void {
    this.#clearedUpTo.set(this.#keyOf(channel), upToSeq);
    const conversation = this.findConversation(channel);
    if (!conversation) return;
    if (lastSeqOf(conversation) <= upToSeq) setConversationUnread(conversation, 0);
    forgetMessages(conversation, (message) => this.isCleared(message));
    this.#listeners.emit(conversation, ConversationAction.update);
  }

  /** The user has deleted a message, before which that other one is now the last of this space. */
  noteDeleted(message: Message, replacement?: Message): void {
    if (message.messageID) this.#deleted.add(message.messageID);
    const conversation = this.findConversation(message.channel);
    const isDeleted = ({ clientMsgNo }: Message) => clientMsgNo === message.clientMsgNo;
    if (!conversation || !lastMessagesOf(conversation).some(isDeleted)) return;
    forgetMessages(conversation, isDeleted);
    if (replacement?.messageSeq) endWithStored(conversation, replacement, this.#isHere);
    else if (replacement) endWithUnsent(conversation, replacement);
    this.#listeners.emit(conversation, ConversationAction.update);
  }

  /** The list of chats holds a record of its own of a last message, and hears of no edit by itself. */
  noteEdits(channel: ChannelRef, extras: readonly MessageExtra[]): void {
    const conversation = this.findConversation(channel);
    if (!conversation) return;
    for (const last of lastMessagesOf(conversation)) {
      const extra = extras.find(({ messageID, isEdit }) => isEdit && messageID === last.messageID);
      if (!extra || last.remoteExtra.revoke) continue;
      if (extra !== last.remoteExtra && extra.extraVersion <= last.remoteExtra.extraVersion) continue;
      last.remoteExtra = extra;
      last.revision++;
      this.#listeners.emit(conversation, ConversationAction.update);
    }
  }

  isCleared({ messageSeq, channel }: { messageSeq: number; channel: ChannelRef }): boolean {
    return messageSeq > 0 && messageSeq <= (this.#clearedUpTo.get(this.#keyOf(channel)) ?? 0);
  }

  /** A message was received, or handed in for sending. */
  noteMessage(message: Message): void {
    const known = this.findConversation(message.channel);
    if (known?.lastMessage && isSameStream(message, known.lastMessage)) {
      addStreamChunks(known.lastMessage, message);
      this.#listeners.emit(known, ConversationAction.update);
      return;
    }
    const isStored = message.messageSeq > 0;
    // A sync can overtake the socket; then its count includes this message already.
    if (isStored && message.messageSeq <= lastSeqOf(known)) return;
    // What waits in another space shows only there.
    if (this.isCleared(message) || this.#deleted.has(message.messageID) || !(isStored || this.#isHere(message))) return;

    const conversation = known ?? new ImConversation(this.#owner, message.channel);
    if (isStored) endWithStored(conversation, message, this.#isHere);
    else endWithUnsent(conversation, message);
    if (this.#isUnread(message)) countAsUnread(conversation, this.#isHere(message));
    conversation.reloadIsMentionMe();
    this.#moveToFront(conversation);
    this.#listeners.emit(conversation, known ? ConversationAction.update : ConversationAction.add);
  }

  /** An own message was stored, has failed or is being tried again. */
  noteStatus(message: Message): void {
    const conversation = this.findConversation(message.channel);
    if (!conversation) {
      // A sync has left it out, because nothing of it was stored in this space before.
      if (message.messageSeq > 0) this.noteMessage(message);
      return;
    }
    // What has failed moves to the end of the chat, whatever was written since.
    const isLast = !conversation.lastMessage || message.status === MessageStatus.failed;
    if (this.isCleared(message)) forgetMessages(conversation, (last) => last === message);
    else if (message.messageSeq > 0) endWithStored(conversation, message, this.#isHere);
    else if (isLast && this.#isHere(message)) endWithUnsent(conversation, message);
    this.#listeners.emit(conversation, ConversationAction.update);
  }

  #keyOf({ channelType, channelID }: ChannelRef): string {
    return [this.#owner.config.uid, channelType, channelID].join(' ');
  }

  #isUnread({ send, header, contentType, channel }: Message): boolean {
    const isOpen = channel.isEqual(this.openChannel);
    return !send && header.reddot && !header.noPersist && contentType !== BuiltInContentType.rtcData && !isOpen;
  }

  /** Whether a message of a person's chat shows in the current space. All others are listed or not as a whole. */
  readonly #isHere = (message: Message): boolean =>
    message.channel.channelType !== CHANNEL_TYPE_PERSON ||
    (this.#owner.config.provider.inCurrentSpaceCallback?.(message) ?? true);

  #moveToFront(conversation: ImConversation): void {
    if (this.conversations[0] === conversation) return;
    this.conversations = [conversation, ...this.conversations.filter((other) => other !== conversation)];
  }
}
