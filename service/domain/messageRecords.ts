import {
  isJsonObject,
  type SenderSpaceFields,
  type WireMessage,
  type WireMessageExtra,
  type WireReaction,
} from '@/imClient/frames';
import { ContentType, textOf } from '../im/protocol';
import type { Service } from '../service';
import type { Payload, Reaction, StoredMessage } from '../store/MessageLog';
import { channelFields, peopleIn, type Room, threadRoom } from './rooms';
import { burnsAfterReading, ownText } from './search/searchedTexts';
import { spaces } from './spaces';
import { threads } from './threads';
import { nameOf, WEBHOOK_UID_PREFIX } from './users';

/** A message as this user may see it, on the socket and in the REST interface alike. */
export function messageRecord(service: Service, room: Room, message: StoredMessage, uid: string): WireMessage {
  const { stream } = message;
  return {
    message_id: Number(message.id),
    message_idstr: message.id,
    message_seq: message.seq,
    client_seq: message.clientSeq,
    client_msg_no: message.clientMsgNo,
    from_uid: message.fromUid,
    ...channelFields(room, uid),
    timestamp: message.timestamp,
    header: { red_dot: Number(message.redDot), no_persist: Number(message.seq === 0) },
    setting: message.setting,
    payload: isWithheld(message, uid)
      ? shellOf(message)
      : withThreadState(service, room, withoutRecalledQuote(service, message.payload)),
    revoke: Number(Boolean(message.extra?.revoker)),
    is_deleted: Number(isDeletedFor(message, uid)),
    message_extra: message.extra && extraRecord(service, room, message, uid),
    reactions: message.reactions?.map((reaction) => reactionRecord(service, reaction)),
    ...(stream && { stream_no: stream.no, stream_seq: stream.seq, stream_flag: stream.flag }),
    ...senderSpaceFields(service, room, message.fromUid),
  };
}

export function extraRecord(service: Service, room: Room, message: StoredMessage, uid: string): WireMessageExtra {
  const { version = 0, revoker, edit, readBy = [] } = message.extra ?? {};
  const ownReceipt = readBy.find((receipt) => receipt.uid === uid);
  return {
    message_id: Number(message.id),
    message_id_str: message.id,
    message_seq: message.seq,
    extra_version: version,
    readed: Number(Boolean(ownReceipt)),
    readed_at: ownReceipt?.at ?? 0,
    readed_count: readBy.length,
    unread_count: Math.max(0, peopleIn(room).length - 1 - readBy.length),
    revoke: Number(Boolean(revoker)),
    revoker,
    edited_at: edit?.at ?? 0,
    content_edit: isWithheld(message, uid) ? undefined : edit && withoutRecalledQuote(service, edit.payload),
  };
}

export function reactionRecord(service: Service, reaction: Reaction): WireReaction {
  return {
    uid: reaction.uid,
    name: nameOf(service, reaction.uid),
    emoji: reaction.emoji,
    seq: reaction.seq,
    is_deleted: Number(reaction.withdrawn),
    created_at: reaction.createdAt,
  };
}

export function isDeletedFor(message: StoredMessage, uid: string): boolean {
  return message.deletedFor?.includes(uid) ?? false;
}

/** The present text or title of a message, for previews; empty if it has none, was revoked or burns after reading. */
export function previewOf(message: StoredMessage | undefined): string {
  if (!message || message.extra?.revoker || burnsAfterReading(message.payload)) return '';
  const payload = message.extra?.edit?.payload ?? message.payload;
  return typeof payload.content === 'string' ? payload.content : ownText(payload);
}

/** A webhook is no user. Its messages carry the name that it had then. */
export function senderNameOf(service: Service, { fromUid, payload: { from } }: StoredMessage): string {
  const isWebhook = fromUid.startsWith(WEBHOOK_UID_PREFIX) && isJsonObject(from);
  return isWebhook ? textOf(from.name) : nameOf(service, fromUid);
}

/** A quote is a copy, and must not outlive what it quotes. */
function withoutRecalledQuote(service: Service, payload: Payload): Payload {
  const { reply } = payload;
  const isRecalled = isJsonObject(reply) && service.store.messages.find(textOf(reply.message_id))?.extra?.revoker;
  return isRecalled ? { ...payload, reply: { ...reply, payload: undefined } } : payload;
}

/** The notice of a new thread tells how far the thread has come since, and what it was begun from as that reads now. */
function withThreadState(service: Service, room: Room, payload: Payload): Payload {
  if (payload.type !== ContentType.threadCreated || room.kind !== 'group') return payload;
  // Also for a deleted thread, whose notice would hand out a source that was recalled.
  const thread = threads(service).get(textOf(payload.short_id));
  if (thread?.groupNo !== room.group.no) return payload;
  const { messages } = service.store.messages.room(threadRoom(service, thread).key);
  const participants = thread.members.map((uid) => ({ uid, name: nameOf(service, uid) }));
  const { sourceMessageId } = thread;
  const content = sourceMessageId ? previewOf(service.store.messages.find(sourceMessageId)) : payload.content;
  return { ...payload, content, source_message_id: sourceMessageId, message_count: messages.length, participants };
}

/** What was revoked is handed only to its author, who may edit it and send it again. */
function isWithheld(message: StoredMessage, uid: string): boolean {
  return Boolean(message.extra?.revoker) && message.fromUid !== uid;
}

/** Without its space a revoked direct message would turn up in every other space, and a webhook's would have no name. */
function shellOf({ fromUid, payload: { type, space_id, from } }: StoredMessage): Payload {
  return { type, space_id, ...(fromUid.startsWith(WEBHOOK_UID_PREFIX) && { from }) };
}

function senderSpaceFields(service: Service, room: Room, fromUid: string): SenderSpaceFields | undefined {
  const sender = room.kind === 'direct' ? undefined : room.group.members.find((member) => member.uid === fromUid);
  const home = sender?.sourceSpaceId ? spaces(service).get(sender.sourceSpaceId) : undefined;
  return (
    home && {
      from_is_external: 1,
      from_source_space_name: home.name,
      from_home_space_id: home.id,
      from_home_space_name: home.name,
    }
  );
}
