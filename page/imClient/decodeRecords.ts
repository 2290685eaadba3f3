/*
 * Turns wire records, with their optional fields and 0/1 numbers, into the client's message
 * objects, filling gaps with defaults. A message's payload and the edited content in its extra go
 * through the same content registry. Commands take a path of their own without it, since their
 * content is built straight from the frame.
 */
import type { ContentRegistry } from './contentRegistry';
import { CommandContent, senderSpaceFieldsOf } from './contents';
import { type CommandFrame, isJsonObject, type WireMessage, type WireMessageExtra } from './frames';
import { Channel, type CommandMessage, Message, MessageExtra, MessageSetting } from './records';

/** The one reader of messages, so that those from the socket and those from a REST page look the same. */
export function decodeMessage(wire: WireMessage, contents: ContentRegistry, ownUid: string): Message {
  const message = new Message(new Channel(wire.channel_id, wire.channel_type), contents.decode(wire.payload));
  // An empty text id falls back to the numeric one too, and with neither the id is empty. The text
  // goes first because a JSON number above 2^53 can lose digits when parsed.
  message.messageID = wire.message_idstr || String(wire.message_id ?? '');
  message.messageSeq = wire.message_seq;
  message.clientSeq = wire.client_seq ?? 0;
  message.clientMsgNo = wire.client_msg_no;
  message.fromUID = wire.from_uid;
  message.send = wire.from_uid === ownUid;
  message.timestamp = wire.timestamp;
  message.isDeleted = wire.is_deleted === 1;
  message.header = { reddot: wire.header?.red_dot === 1, noPersist: wire.header?.no_persist === 1 };
  if (wire.setting) message.setting = MessageSetting.fromByte(wire.setting);
  // An extra, when present, decides alone whether the message is revoked; the top-level flag is
  // then not read.
  if (wire.message_extra) message.remoteExtra = decodeMessageExtra(wire.message_extra, contents);
  else message.remoteExtra.revoke = wire.revoke === 1;
  if (wire.stream_no) {
    message.streamOn = true;
    message.streamNo = wire.stream_no;
    message.streamSeq = wire.stream_seq;
    message.streamFlag = wire.stream_flag;
  }
  return Object.assign(message, senderSpaceFieldsOf(wire));
}

export function decodeMessageExtra(wire: WireMessageExtra, contents: ContentRegistry): MessageExtra {
  const extra = new MessageExtra();
  extra.messageID = wire.message_id_str || String(wire.message_id ?? '');
  extra.messageSeq = wire.message_seq ?? 0;
  extra.readed = wire.readed === 1;
  if (typeof wire.readed_at === 'number' && wire.readed_at > 0) extra.readedAt = new Date(wire.readed_at);
  extra.revoke = wire.revoke === 1;
  extra.revoker = wire.revoker ?? undefined;
  extra.readedCount = wire.readed_count ?? 0;
  extra.unreadCount = wire.unread_count ?? 0;
  // `noteEdits` skips a different extra whose version isn't above the held one, so a missing
  // version, read as 0, can't replace an edit with version 1.
  extra.extraVersion = wire.extra_version ?? 0;
  extra.editedAt = wire.edited_at ?? 0;
  if (wire.content_edit) {
    extra.isEdit = true;
    extra.contentEdit = contents.decode(wire.content_edit);
  }
  return extra;
}

export function decodeCommand(frame: CommandFrame): CommandMessage {
  return Object.assign(new Message(new Channel(frame.channel_id ?? '', frame.channel_type ?? 0)), {
    content: new CommandContent(frame.cmd, isJsonObject(frame.param) ? frame.param : {}),
    fromUID: frame.from_uid ?? '',
    timestamp: frame.timestamp,
  });
}
