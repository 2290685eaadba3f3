import { type ChannelRef, channelKeyOf } from './channelIds';
import { type CommandContent, type MessageContent, UnknownContent } from './contents';
import { SETTING_RECEIPT, type SenderSpaceFields } from './frames';

export class Channel implements ChannelRef {
  readonly channelID: string;
  readonly channelType: number;

  constructor(channelID: string, channelType: number) {
    this.channelID = channelID;
    this.channelType = channelType;
  }

  getChannelKey(): string {
    return channelKeyOf(this);
  }

  isEqual(other: ChannelRef | undefined): boolean {
    return this.channelID === other?.channelID && this.channelType === other.channelType;
  }
}

/** The service's own fields of a user, group, thread or member. Those that the IM layer reads are typed. */
export interface OrgData {
  [field: string]: unknown;
  displayName?: string;
  remark?: string;
  real_name?: string;
  parentGroupNo?: string;
  space_id?: string;
}

export interface ChannelInfo {
  channel: Channel;
  title: string;
  logo?: string;
  mute?: boolean;
  top?: boolean;
  online?: boolean;
  /** Seconds. */
  lastOffline?: number;
  orgData: OrgData;
}

/** A member of a group. */
export interface Subscriber {
  uid: string;
  name: string;
  channel?: Channel;
  remark?: string;
  avatar?: string;
  role?: number;
  status?: number;
  version?: number;
  isDeleted?: boolean;
  orgData?: OrgData;
}

export const MessageStatus = { waiting: 'waiting', normal: 'normal', failed: 'failed' } as const;
export type MessageStatus = (typeof MessageStatus)[keyof typeof MessageStatus];

export class MessageSetting {
  receiptEnabled = false;

  static fromByte(byte: number): MessageSetting {
    const setting = new MessageSetting();
    setting.receiptEnabled = (byte & SETTING_RECEIPT) !== 0;
    return setting;
  }

  toByte(): number {
    return this.receiptEnabled ? SETTING_RECEIPT : 0;
  }
}

/** What happened to a message after it was stored: receipts, revoke, edit. */
export class MessageExtra {
  messageID = '';
  messageSeq = 0;
  readed = false;
  readedAt?: Date;
  revoke = false;
  revoker?: string;
  readedCount = 0;
  unreadCount = 0;
  extraVersion = 0;
  editedAt = 0;
  isEdit = false;
  contentEdit?: MessageContent;

  /** Made on demand: an edit can be nested too deeply to be encoded, and that must not cost its page. */
  get contentEditData(): Uint8Array | undefined {
    return this.contentEdit && new TextEncoder().encode(JSON.stringify(this.contentEdit.contentObj));
  }
}

/** One user's reaction with one emoji. A withdrawn one stays, so that an older state can't bring it back. */
export interface MessageReactionRecord {
  seq?: number;
  uid: string;
  name: string;
  reactionType: 'emoji';
  reactionKey: string;
  emoji: string;
  sticker?: unknown;
  isDeleted: 0 | 1;
  createdAt?: string;
}

export interface StreamChunk {
  clientMsgNo: string;
  streamSeq: number;
  content: MessageContent;
}

/** One message. The record is changed in place: whoever holds it sees its acknowledgement. */
export class Message implements SenderSpaceFields {
  channel: Channel;
  content: MessageContent;
  /** Empty, like `messageSeq` 0, until the server has stored the message. */
  messageID = '';
  messageSeq = 0;
  clientSeq = 0;
  clientMsgNo = '';
  fromUID = '';
  /** The signed-in user sent it, from this window or another. */
  send = false;
  /** Seconds. */
  timestamp = 0;
  status: MessageStatus = MessageStatus.normal;
  /** Milliseconds, by the clock of this computer. 0 for what was received. */
  writtenAt = 0;
  /** A page that has gone left it unsent. */
  isInherited = false;
  isDeleted = false;
  header = { reddot: false, noPersist: false };
  setting = new MessageSetting();
  remoteExtra = new MessageExtra();
  reactions?: MessageReactionRecord[];
  zunoReactions?: MessageReactionRecord[];
  voicePlaying = false;
  voiceReaded = false;
  streamOn = false;
  streamNo?: string;
  streamSeq?: number;
  streamFlag?: number;
  streams?: StreamChunk[];
  from_is_external?: number;
  from_source_space_name?: string;
  from_home_space_id?: string;
  from_home_space_name?: string;
  /** Raised by whoever changes the record, so that a row can tell whether it has to be drawn again. */
  revision = 0;

  constructor(channel: Channel, content: MessageContent = new UnknownContent()) {
    this.channel = channel;
    this.content = content;
  }

  get contentType(): number {
    return this.content.contentType;
  }

  setStatus(status: MessageStatus): void {
    this.status = status;
    this.revision++;
  }
}

/** While both wait, an inherited message goes before what was written here later. */
export function goesBefore(inherited: Message, other: Message): boolean {
  const areWaiting = [inherited, other].every(({ status }) => status === MessageStatus.waiting);
  return areWaiting && inherited.isInherited && inherited.writtenAt < other.writtenAt;
}

/** Empty for a message that is not streamed. A stream number is the sender's own choice: nobody else continues it. */
export function streamKeyOf({ fromUID, streamNo }: Message): string {
  return streamNo === undefined ? '' : `${fromUID}\n${streamNo}`;
}

export function isSameStream(a: Message, b: Message | undefined): boolean {
  return a.streamNo !== undefined && b !== undefined && streamKeyOf(a) === streamKeyOf(b);
}

/** A command of the server. One that concerns no channel has the channel ("", 0). */
export type CommandMessage = Message & { content: CommandContent };

export interface SendAck {
  clientSeq: number;
  clientMsgNo: string;
  messageID: string;
  messageSeq: number;
  reasonCode: number;
}

export const ReminderType = { mentionMe: 1, joinRequest: 2 } as const;

export interface Reminder {
  reminderID: number;
  channel: Channel;
  messageID: string;
  messageSeq: number;
  reminderType: number;
  text?: string;
  data?: unknown;
  isLocate: boolean;
  version: number;
  done: boolean;
}

export const ConversationAction = { add: 'add', update: 'update', remove: 'remove' } as const;
export type ConversationAction = (typeof ConversationAction)[keyof typeof ConversationAction];

/** Where the user left a conversation, kept by the service for all devices. */
export interface ConversationExtra {
  channel: Channel;
  browseTo: number;
  keepMessageSeq: number;
  keepOffsetY: number;
  draft: string;
  version: number;
}

/** A conversation's place in the list, and its state within the current space. */
export interface ConversationPlacement {
  top?: number;
  categoryId?: string | null;
  categorySort?: number;
  spaceId?: string;
  mySourceSpaceId?: string;
  spaceUnread?: number;
  spaceLastMessage?: Message;
}

/** What a conversation reads from its client instead of holding a copy that a sync would lose. */
export interface ConversationOwner {
  readonly config: { readonly uid: string };
  readonly channelManager: { getChannelInfo(channel: ChannelRef): ChannelInfo | undefined };
  readonly reminderManager: { remindersOf(channel: ChannelRef): readonly Reminder[] };
}

export class ImConversation {
  readonly #owner: ConversationOwner;
  readonly channel: Channel;
  unread = 0;
  /** Seconds. */
  timestamp = 0;
  lastMessage?: Message;
  /** While `lastMessage` is an own one that isn't stored yet: the last one that is. */
  lastStored?: Message;
  extra: ConversationPlacement = {};
  remoteExtra: ConversationExtra;
  isMentionMe = false;

  constructor(owner: ConversationOwner, channel: Channel) {
    this.#owner = owner;
    this.channel = channel;
    this.remoteExtra = { channel, browseTo: 0, keepMessageSeq: 0, keepOffsetY: 0, draft: '', version: 0 };
  }

  get channelInfo(): ChannelInfo | undefined {
    return this.#owner.channelManager.getChannelInfo(this.channel);
  }

  get reminders(): readonly Reminder[] {
    return this.#owner.reminderManager.remindersOf(this.channel);
  }

  /** One reminder of each type: the newest, and an open one before any that is done. */
  get simpleReminders(): Reminder[] {
    const weakestFirst = this.reminders.toSorted(
      (a, b) => Number(b.done) - Number(a.done) || a.messageSeq - b.messageSeq,
    );
    return [...new Map(weakestFirst.map((reminder) => [reminder.reminderType, reminder])).values()];
  }

  reloadIsMentionMe(): void {
    const mentioned = this.lastMessage?.content.mention?.uids?.includes(this.#owner.config.uid) ?? false;
    this.isMentionMe =
      (mentioned && this.unread > 0) ||
      this.reminders.some(({ reminderType, done }) => reminderType === ReminderType.mentionMe && !done);
  }

  isEqual(other: ImConversation | undefined): boolean {
    return this.channel.isEqual(other?.channel);
  }
}

type Placed = Pick<Message, 'messageSeq'>;

/** The highest sequence that the record knows of, also while an own message waits behind it. */
export function lastSeqOf(conversation: Partial<Record<'lastMessage' | 'lastStored', Placed>> | undefined): number {
  return Math.max(conversation?.lastMessage?.messageSeq ?? 0, conversation?.lastStored?.messageSeq ?? 0);
}

/**
 * Sets the count wherever it is shown from: a person chat shows its count within the space when it has one. Answers
 * whether it was another one before.
 */
export function setConversationUnread(conversation: ImConversation, unread: number): boolean {
  const { extra, unread: before } = conversation;
  const isNews = before !== unread || (extra.spaceUnread ?? unread) !== unread;
  conversation.unread = unread;
  if (extra.spaceUnread !== undefined) extra.spaceUnread = unread;
  return isNews;
}

/** One more message is unread. From the first one of another space on, this space needs a count of its own. */
export function countAsUnread(conversation: ImConversation, isHere: boolean): void {
  const { extra } = conversation;
  if (!isHere) extra.spaceUnread ??= conversation.unread;
  conversation.unread += 1;
  if (isHere && extra.spaceUnread !== undefined) extra.spaceUnread += 1;
}
