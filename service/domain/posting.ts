import type { Connection } from '../im/Connections';
import { isCallSignalType, textOf } from '../im/protocol';
import type { Service } from '../service';
import type { StoredMessage, StreamPosition } from '../store/MessageLog';
import { messageRecord } from './messageRecords';
import { remindMentioned } from './reminders';
import { peopleIn, type Room } from './rooms';
import { randomId } from './secrets';
import { nowInSeconds } from './time';

export type Draft = Pick<StoredMessage, 'fromUid' | 'payload'> &
  Partial<Pick<StoredMessage, 'clientMsgNo' | 'clientSeq' | 'setting' | 'timestamp' | 'stream'>> & {
    /** Delivered to those online and then forgotten; it uses up no sequence. */
    unstored?: boolean;
  };

/** Stores a message and only then delivers it, to every connection in the room but the sending one. Checks no rights. */
export function post(service: Service, room: Room, draft: Draft, sender?: Connection): StoredMessage {
  const { messages } = service.store;
  const fields = {
    roomKey: room.key,
    fromUid: draft.fromUid,
    payload: draft.payload,
    clientMsgNo: draft.clientMsgNo ?? randomId(),
    clientSeq: draft.clientSeq ?? 0,
    setting: draft.setting ?? 0,
    timestamp: draft.timestamp ?? nowInSeconds(),
    redDot: !isCallSignalType(draft.payload.type),
    stream: draft.stream,
  };

  const streamed = draft.stream && messages.findStream(room.key, draft.fromUid, draft.stream.no);
  if (streamed && draft.stream) {
    addChunk(service, streamed, draft.stream, draft.payload.content);
    return deliver(service, room, { ...fields, id: streamed.id, seq: streamed.seq, redDot: false }, sender);
  }
  if (draft.unstored) return deliver(service, room, { ...fields, id: messages.takeId(), seq: 0 }, sender);

  const message = deliver(service, room, messages.append(fields), sender);
  remindMentioned(service, room, message);
  return message;
}

/** Fills a history quickly, with the payload for each number from 1. It wakes no bot. */
export function postMany(
  service: Service,
  room: Room,
  { fromUid, count, payload }: { fromUid: string; count: number; payload(number: number): Draft['payload'] },
): void {
  for (let number = 1; number <= count; number++) {
    const clientMsgNo = `seed-${service.store.messages.room(room.key).messages.length}`;
    post(service, room, { fromUid, payload: payload(number), clientMsgNo });
  }
}

/** In the history a stream is one message that holds the text so far. */
function addChunk(service: Service, streamed: StoredMessage, position: StreamPosition, text: unknown): void {
  if (position.seq <= (streamed.stream?.seq ?? 0)) return;
  streamed.payload = { ...streamed.payload, content: textOf(streamed.payload.content) + textOf(text) };
  streamed.stream = position;
  service.store.messages.update(streamed);
}

function deliver(service: Service, room: Room, message: StoredMessage, sender?: Connection): StoredMessage {
  for (const uid of peopleIn(room)) {
    for (const connection of service.connections.of(uid)) {
      if (connection !== sender) connection.send({ t: 'message', ...messageRecord(service, room, message, uid) });
    }
  }
  return message;
}
