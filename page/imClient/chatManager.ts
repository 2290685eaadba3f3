import type { Clock } from './clock';
import type { ImConfig } from './config';
import type { Traffic } from './connectManager';
import type { ContentRegistry } from './contentRegistry';
import { type MessageContent, UploadContent } from './contents';
import type { ConversationManager } from './conversationManager';
import { decodeCommand, decodeMessage } from './decodeRecords';
import { isJsonObject, MessageReasonCode, type SendFrame, type ServerFrame, type WireMessage } from './frames';
import { Listeners, type Unsubscribe } from './listeners';
import { type MessageTask, TaskStatus } from './messageTask';
import { Outbox } from './outbox';
import { RecentKeys } from './recentKeys';
import {
  Channel,
  type CommandMessage,
  Message,
  type MessageExtra,
  MessageSetting,
  MessageStatus,
  type SendAck,
} from './records';
import type { TaskManager } from './taskManager';

export type MessageListener = (message: Message) => void;
export type MessageStatusListener = (ack: SendAck) => void;
export type CommandListener = (command: CommandMessage) => void;

interface ChatParts {
  config: ImConfig;
  clock: Clock;
  contents: ContentRegistry;
  conversations: ConversationManager;
  tasks: TaskManager;
  write(frame: SendFrame): void;
  /** The user waits for the connection. */
  hurry(): void;
}

/** An own message that the server hasn't stored, as it is kept from one page to the next. */
export interface UnsentRecord extends Omit<SendFrame, 't' | 'clientSeq'> {
  timestamp: number;
  /** Milliseconds. Earlier versions didn't keep it. */
  writtenAt?: number;
  /** The client message number of what it answers, where the server hadn't stored that either. */
  quotes?: string;
  /** The reason code of one that has failed. */
  failedWith?: number;
  /** Its chat was taken out of the list since. */
  isRemoved?: boolean;
}

/** Where the server has put a message. */
interface Stored {
  messageId: string;
  messageSeq: number;
  timestamp: number;
}

const REMEMBERED_MESSAGES = 500;
const EXTRAS_PER_PAGE = 100;
/** Photos that were sent together enter the chat within this time. */
export const BATCH_SEC = 60;

/** Sends and receives messages. The conversation always hears of one before the message listeners do. */
export class ChatManager {
  readonly #parts: ChatParts;
  readonly #outbox: Outbox;
  readonly #seen = new RecentKeys(REMEMBERED_MESSAGES);
  readonly #messageListeners = new Listeners<[Message]>();
  readonly #statusListeners = new Listeners<[SendAck]>();
  readonly #commandListeners = new Listeners<[CommandMessage]>();
  /** Keeps the client message numbers of this page apart from those of every other window and run. */
  readonly instanceId = randomHex(12);
  #lastClientSeq = 0;

  readonly traffic: Traffic = {
    onOpen: (uid) => this.#outbox.open(uid),
    onFrame: (frame) => this.#onFrame(frame),
    onClose: () => this.#outbox.close(),
  };

  constructor(parts: ChatParts) {
    this.#parts = parts;
    this.#outbox = new Outbox(parts.clock, {
      write: parts.write,
      giveUp: (message, reasonCode) => this.#settle(message, reasonCode),
    });
    parts.tasks.addListener((task) => this.#followTask(task));
  }

  /** The messages that are still being sent, uploads and offline waits included. */
  get sendingClientSeqs(): ReadonlySet<number> {
    return this.#outbox.clientSeqs;
  }

  /** Hears every received message and, at once and still waiting, every one sent from here. */
  addMessageListener(listener: MessageListener): Unsubscribe {
    return this.#messageListeners.add(listener);
  }

  addMessageStatusListener(listener: MessageStatusListener): Unsubscribe {
    return this.#statusListeners.add(listener);
  }

  addCommandListener(listener: CommandListener): Unsubscribe {
    return this.#commandListeners.add(listener);
  }

  /** Resolves at once, also offline, with the record that the listeners got. It ends as normal or failed. */
  async send(content: MessageContent, channel: Channel, setting?: MessageSetting): Promise<Message> {
    const { config, clock } = this.#parts;
    const message = this.#ownMessage(channel, content, config.uid);
    message.clientMsgNo = `${this.instanceId}_${config.clientMsgDeviceId ?? 0}_${message.clientSeq}`;
    message.writtenAt = clock.now();
    message.timestamp = Math.floor(message.writtenAt / 1000);
    if (setting) message.setting = setting;

    this.#enter(message);
    if (content instanceof UploadContent) this.#upload(message);
    else this.#outbox.release(message);
    this.#parts.hurry();
    return message;
  }

  /**
   * Takes back a message of an earlier page. Unless it has failed it goes out again, under its old client message
   * number, by which the server knows a repeat.
   */
  restore(record: UnsentRecord, fromUID: string): Message {
    const content = this.#parts.contents.decode(record.payload);
    // As it was first sent, with its space and whatever else its class doesn't read.
    content.encodePayload = () => record.payload;
    const quoted = this.#outbox.find(record.quotes);
    if (quoted) quoteUnsent(content, quoted);
    const message = this.#ownMessage(new Channel(record.channelId, record.channelType), content, fromUID);
    message.clientMsgNo = record.clientMsgNo;
    message.timestamp = record.timestamp;
    message.setting = MessageSetting.fromByte(record.setting);
    message.writtenAt = record.writtenAt ?? 0;
    message.isInherited = true;

    if (record.failedWith === undefined) {
      this.#enter(message);
      this.#outbox.release(message);
    } else {
      message.status = MessageStatus.failed;
      this.#messageListeners.emit(message);
    }
    return message;
  }

  /** Tells the listeners why a restored message had failed. */
  reportFailure(message: Message, reasonCode: number): void {
    const { conversations } = this.#parts;
    const last = conversations.findConversation(message.channel)?.lastMessage;
    if (!last || last.timestamp <= message.timestamp) conversations.noteStatus(message);
    this.#tellStatus(message, reasonCode);
  }

  /** For an unsent message that the user deleted: stops its upload and sends it no more. */
  discard({ clientMsgNo }: Pick<Message, 'clientMsgNo'>): void {
    this.#outbox.take(clientMsgNo)?.setStatus(MessageStatus.failed);
    this.#parts.tasks.remove(clientMsgNo);
    this.#outbox.flush();
  }

  /** All extras of the channel that are newer than the given version. */
  async syncMessageExtras(channel: Channel, extraVersion: number): Promise<MessageExtra[]> {
    const page = await this.#parts.config.provider.syncMessageExtraCallback?.(channel, extraVersion, EXTRAS_PER_PAGE);
    if (!page) return [];
    const reached = Math.max(...page.map((extra) => extra.extraVersion));
    const hasMore = page.length >= EXTRAS_PER_PAGE && reached > extraVersion;
    return hasMore ? [...page, ...(await this.syncMessageExtras(channel, reached))] : page;
  }

  #ownMessage(channel: Channel, content: MessageContent, fromUID: string): Message {
    const message = new Message(channel, content);
    message.clientSeq = ++this.#lastClientSeq;
    message.fromUID = fromUID;
    message.send = true;
    message.status = MessageStatus.waiting;
    message.header.reddot = true;
    return message;
  }

  #enter(message: Message): void {
    this.#outbox.hold(message);
    this.#parts.conversations.noteMessage(message);
    this.#messageListeners.emit(message);
  }

  #upload(message: Message): void {
    try {
      const task = this.#parts.config.provider.messageUploadTaskCallback?.(message);
      if (!task) throw new Error('No upload callback is installed');
      void this.#parts.tasks.run(task);
    } catch (error) {
      console.error('[im] an upload could not begin', error);
      this.#answer(message.clientMsgNo, MessageReasonCode.reasonUnknown);
    }
  }

  #followTask({ message, status }: MessageTask): void {
    if (status === TaskStatus.failed || status === TaskStatus.cancelled) {
      if (!this.#outbox.take(message.clientMsgNo)) return;
      this.#settle(message, MessageReasonCode.reasonUnknown);
      this.#outbox.flush();
      return;
    }
    if (message.status === MessageStatus.failed && status === TaskStatus.processing) {
      message.setStatus(MessageStatus.waiting);
      this.#outbox.hold(message);
      this.#parts.conversations.noteStatus(message);
    }
    if (status === TaskStatus.success) this.#outbox.release(message);
  }

  #onFrame(frame: ServerFrame): void {
    if (frame.t === 'message') this.#receive(frame);
    else if (frame.t === 'sendack') this.#answer(frame.clientMsgNo, frame.reasonCode, frame);
    else if (frame.t === 'command') this.#commandListeners.emit(decodeCommand(frame));
  }

  #receive(wire: WireMessage): void {
    const message = decodeMessage(wire, this.#parts.contents, this.#parts.config.uid);
    const { messageID: messageId, messageSeq, timestamp, clientMsgNo } = message;
    if (messageId && !this.#seen.add(seenKey(messageId, message.streamSeq))) return;
    // What an earlier connection sent at its very end comes back over this one, as if from another window.
    const stored = { messageId, messageSeq, timestamp };
    if (message.send && this.#answer(clientMsgNo, MessageReasonCode.reasonSuccess, stored)) return;
    this.#parts.conversations.noteMessage(message);
    this.#messageListeners.emit(message);
  }

  /** False when no such message is being sent. */
  #answer(clientMsgNo: string, reasonCode: number, stored?: Stored): boolean {
    const message = this.#outbox.take(clientMsgNo);
    if (!message) return false;
    const sentAt = message.timestamp;
    if (stored && reasonCode === MessageReasonCode.reasonSuccess) {
      message.messageID = stored.messageId;
      message.messageSeq = stored.messageSeq;
      message.timestamp = stored.timestamp;
      this.#seen.add(seenKey(stored.messageId));
    }
    this.#parts.tasks.remove(clientMsgNo);
    this.#settle(message, reasonCode);
    if (message.content instanceof UploadContent) this.#moveFailedFilesDown(message.channel, sentAt);
    this.#outbox.flush();
    return true;
  }

  /** The photos of a batch enter the chat one by one, and the last ones must not cover up that an earlier one has failed. */
  #moveFailedFilesDown(channel: Channel, sentAt: number): void {
    for (const { status, message } of this.#parts.tasks.taskMap.values()) {
      const isOfBatch = sentAt - message.timestamp < BATCH_SEC;
      if (status === TaskStatus.failed && isOfBatch && channel.isEqual(message.channel)) {
        this.#settle(message, MessageReasonCode.reasonUnknown);
      }
    }
  }

  #settle(message: Message, reasonCode: number): void {
    message.setStatus(reasonCode === MessageReasonCode.reasonSuccess ? MessageStatus.normal : MessageStatus.failed);
    this.#parts.conversations.noteStatus(message);
    this.#tellStatus(message, reasonCode);
  }

  #tellStatus({ clientSeq, clientMsgNo, messageID, messageSeq }: Message, reasonCode: number): void {
    this.#statusListeners.emit({ clientSeq, clientMsgNo, messageID, messageSeq, reasonCode });
  }
}

/** The acknowledgement that is still to come says how the quoted message is named. */
function quoteUnsent(content: MessageContent, quoted: Message): void {
  const payload = content.encodePayload();
  const [reply, encoded] = [content.reply, payload.reply];
  if (!reply || !isJsonObject(encoded)) return;
  reply.clientMsgNo = quoted.clientMsgNo;
  Object.defineProperties(reply, {
    messageID: { get: () => quoted.messageID },
    messageSeq: { get: () => quoted.messageSeq },
  });
  content.encodePayload = () => ({
    ...payload,
    reply: { ...encoded, message_id: reply.messageID, message_seq: reply.messageSeq },
  });
}

function seenKey(messageId: string, streamSeq = 0): string {
  return `${messageId}/${streamSeq}`;
}

function randomHex(bytes: number): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(bytes)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );
}
