import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { rowKey, table } from '../store/table';
import { isDeletedFor } from './messageRecords';
import type { Room } from './rooms';

/** How far one user has got in one room. */
export interface Marks {
  /** Everything up to here is read. */
  readSeq: number;
  /** A direct chat runs through several spaces and is read in each of them apart. */
  readSeqInSpace: Record<string, number>;
  /** Up to here it is read in the spaces that aren't named there. */
  readSeqElsewhere?: number;
  /** The history up to here was cleared. */
  clearedSeq: number;
  /** The conversation was deleted at this point; a later message brings it back. */
  hiddenSeq: number;
  /** The same for a direct chat, which is deleted in each space apart. */
  hiddenSeqInSpace?: Record<string, number>;
}

const marks = table<Marks>('readingMarks');

export function marksOf(service: Service, room: Room, uid: string): Marks {
  return marks(service).get(rowKey(uid, room.key)) ?? { readSeq: 0, readSeqInSpace: {}, clearedSeq: 0, hiddenSeq: 0 };
}

export function changeMarks(service: Service, room: Room, uid: string, change: Partial<Marks>): void {
  marks(service).set(rowKey(uid, room.key), { ...marksOf(service, room, uid), ...change });
}

export function lastSeqOf(service: Service, room: Room): number {
  return service.store.messages.room(room.key).messages.length;
}

/** The space in which a direct message was sent; empty if it names none, and then it shows in all. */
export function spaceOfMessage(room: Room, { payload }: StoredMessage): string {
  return room.kind === 'direct' && typeof payload.space_id === 'string' ? payload.space_id : '';
}

export function showsInSpace(room: Room, message: StoredMessage, spaceId: string): boolean {
  return !spaceId || [spaceId, ''].includes(spaceOfMessage(room, message));
}

/** The messages that the user can see, newest first, down to the one after `afterSeq`. */
export function* newestFirst(service: Service, room: Room, uid: string, afterSeq = 0): Generator<StoredMessage> {
  const { messages } = service.store.messages.room(room.key);
  const end = Math.max(afterSeq, marksOf(service, room, uid).clearedSeq);
  for (let index = messages.length - 1; index >= end; index--) {
    const message = messages[index];
    if (message && !isDeletedFor(message, uid)) yield message;
  }
}

/** The unread messages, newest first: all of them, or those that show in one space. Who hides a conversation has read it. */
export function unreadMessages(service: Service, room: Room, uid: string, spaceId = ''): StoredMessage[] {
  const marks = marksOf(service, room, uid);
  const { readSeq, readSeqInSpace, readSeqElsewhere = 0, hiddenSeq, hiddenSeqInSpace = {} } = marks;
  const readIn = new Map(Object.entries(readSeqInSpace));
  for (const [hiddenIn, seq] of Object.entries(hiddenSeqInSpace)) {
    readIn.set(hiddenIn, Math.max(seq, readIn.get(hiddenIn) ?? readSeqElsewhere));
  }
  // What shows in every space is read as soon as it was read in one.
  readIn.set('', Math.max(0, ...readIn.values()));

  const unread: StoredMessage[] = [];
  for (const message of newestFirst(service, room, uid, Math.max(readSeq, hiddenSeq))) {
    const isRead = message.seq <= (readIn.get(spaceOfMessage(room, message)) ?? readSeqElsewhere);
    if (!isRead && countsAsUnread(room, message, uid, spaceId)) unread.push(message);
  }
  return unread;
}

/** Moves the read mark, either way, so that the newest `count` messages from others are unread. */
export function leaveUnread(service: Service, room: Room, uid: string, count: number, spaceId = ''): void {
  let seq = lastSeqOf(service, room);
  let left = count;
  for (const message of newestFirst(service, room, uid)) {
    if (left <= 0) break;
    if (!countsAsUnread(room, message, uid, spaceId)) continue;
    seq = message.seq - 1;
    left--;
  }

  if (!spaceId || room.kind !== 'direct') {
    changeMarks(service, room, uid, { readSeq: seq, readSeqInSpace: {}, readSeqElsewhere: 0 });
    return;
  }
  const { readSeq, readSeqInSpace, readSeqElsewhere = 0 } = marksOf(service, room, uid);
  changeMarks(service, room, uid, {
    readSeq: Math.min(readSeq, seq),
    readSeqElsewhere: Math.max(readSeq, readSeqElsewhere),
    readSeqInSpace: { ...readSeqInSpace, [spaceId]: seq },
  });
}

function countsAsUnread(room: Room, message: StoredMessage, uid: string, spaceId: string): boolean {
  return message.redDot && message.fromUid !== uid && showsInSpace(room, message, spaceId);
}
