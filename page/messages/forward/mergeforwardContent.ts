import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, type ReplyDecoder, senderSpaceFieldsOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { Channel, Message } from '@/imClient/records';
import { idOf, numberOf, recordOf, recordsOf } from '../payload';

export interface ForwardedUser {
  uid: string;
  name?: string;
  is_external?: 0 | 1;
  source_space_name?: string;
}

/** A history inside so many others keeps its people and loses its messages. */
const MAX_DECODE_DEPTH = 8;
/** Decoding is synchronous, so the number of decodes under way is the present nesting. */
let decodeDepth = 0;

/** A run of messages, with their senders, carried inside one message. */
export class MergeforwardContent extends MessageContent {
  /** Of the conversation that the messages came from; 0 when unknown. */
  channelType: number;
  users: ForwardedUser[];
  msgs: Message[];

  constructor(channelType = 0, users: ForwardedUser[] = [], msgs: Message[] = []) {
    super();
    this.channelType = channelType;
    this.users = users;
    this.msgs = msgs;
  }

  override get contentType(): number {
    return MessageContentTypeConst.mergeForward;
  }

  override get conversationDigest(): string {
    return t('base.mergeForward.digest');
  }

  override decode(bytes: Uint8Array, decodeReply?: ReplyDecoder): void {
    try {
      super.decode(bytes, decodeReply);
    } catch {
      this.decodePayload({});
    }
  }

  override decodeJSON(json: JsonObject): void {
    this.channelType = numberOf(json.channel_type);
    this.users = readUsers(json.users);
    this.msgs = [];
    if (decodeDepth >= MAX_DECODE_DEPTH) return;
    decodeDepth++;
    try {
      this.msgs = recordsOf(json.msgs).map((entry) => readMessage(entry, this.channelType));
    } finally {
      decodeDepth--;
    }
  }

  override encodeJSON(): JsonObject {
    return { channel_type: this.channelType, users: this.users, msgs: this.msgs.map(writeMessage) };
  }
}

function readUsers(json: unknown): ForwardedUser[] {
  const users = new Map<string, ForwardedUser>();
  for (const user of recordsOf(json)) {
    const uid = nameOf(user.uid);
    if (users.has(uid)) continue;
    const { is_external } = user;
    const source_space_name = nameOf(user.source_space_name);
    users.set(uid, {
      uid,
      name: nameOf(user.name) || undefined,
      ...((is_external === 0 || is_external === 1) && { is_external }),
      ...(source_space_name && { source_space_name }),
    });
  }
  return [...users.values()];
}

function readMessage(entry: JsonObject, channelType: number): Message {
  const message = new Message(new Channel('', channelType), currentImRuntime().contents.decode(entry.payload ?? {}));
  message.messageID = idOf(entry.message_id);
  message.timestamp = numberOf(entry.timestamp);
  message.fromUID = nameOf(entry.from_uid);
  return Object.assign(message, senderSpaceFieldsOf(entry));
}

function writeMessage({ messageID, fromUID, timestamp, content }: Message): JsonObject {
  // What was received wins over what is encoded anew, so that fields unknown to this client travel on.
  const payload = { ...content.encodeJSON(), type: content.contentType, ...content.contentObj };
  return { message_id: messageID, from_uid: fromUID, timestamp, payload: mergeMentionIntoPayload(payload, content) };
}

/** A message that was written in this window has its mention only on the content. */
function mergeMentionIntoPayload(payload: JsonObject, { mention: live = {} }: MessageContent): JsonObject {
  const mention = { ...recordOf(payload.mention) };
  if (live.all) mention.all = 1;
  else if (live.all === false) mention.all ??= 0;
  if (live.uids) mention.uids = live.uids;
  if (live.entities) mention.entities = live.entities;
  if (live.humans !== undefined) mention.humans = Number(live.humans);
  if (live.ais !== undefined) mention.ais = Number(live.ais);
  return Object.keys(mention).length > 0 ? { ...payload, mention } : payload;
}
