/*
 * Computes a user's conversation list from the rooms, the message log and the user's marks, and
 * keeps a table of saved positions beside it. A conversation is not stored itself: deleting one
 * only moves a mark, and a later message that shows there brings it back. Changes are written to
 * the marks or the table first and then announced to the user's windows by a command, so that
 * whoever syncs in response reads the new state.
 */
import { ContentType, isNoticeType } from '../im/protocol';
import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { nextNumber, rowKey, table } from '../store/table';
import { commandToOtherWindows, roomCommand } from './commands';
import { findMember, groupsOf } from './groups';
import type { Login } from './logins';
import { messageRecord } from './messageRecords';
import { preferencesOf } from './preferences';
import { groupRecord, userRecord } from './profiles';
import {
  changeMarks,
  lastSeqOf,
  leaveUnread,
  marksOf,
  newestFirst,
  showsInSpace,
  spaceOfMessage,
  unreadMessages,
} from './reading';
import { ChannelType, channelFields, groupRoom, peerOf, type Room, roomsOf, spaceOfRoom, standsInSpace } from './rooms';
import { spacesOf } from './spaces';
import { getUser } from './users';

/** Where the user left a conversation, and what they had typed. */
export interface Position {
  browse_to: number;
  keep_message_seq: number;
  keep_offset_y: number;
  draft: string;
}

/**
 * `uid` stands beside the record so that syncing can pick out a user's rows without sending it
 * along.
 */
interface ExtraRow {
  uid: string;
  record: Position & { channel_id: string; channel_type: number; version: number };
}

const extras = table<ExtraRow>('conversationExtras');

/** The conversation list of one space, or of all, newest first, with all that a client needs to draw it. */
export function syncConversations(service: Service, uid: string, spaceId: string, messageCount: number) {
  const shown = conversationRooms(service, uid, spaceId);
  const peers = new Set(shown.flatMap((room) => (room.kind === 'direct' ? [peerOf(room, uid)] : [])));
  // A group and its threads share one `room.group`, so the set makes it go out once.
  const groups = new Set(shown.flatMap((room) => (room.kind === 'direct' ? [] : [room.group])));
  return {
    conversations: shown.map((room) => conversationRecord(service, room, uid, spaceId, messageCount)),
    users: [...peers].map((peer) => userRecord(service, getUser(service, peer), uid, spaceId)),
    groups: [...groups].map((group) => groupRecord(service, group, uid)),
    space_memberships: groupsOf(service, uid).map((group) => ({
      channel_id: group.no,
      channel_type: ChannelType.group,
      space_id: group.spaceId,
      my_source_space_id: findMember(group, uid)?.sourceSpaceId ?? '',
    })),
    space_unreads: unreadBySpace(service, conversationRooms(service, uid), uid),
  };
}

/** The rooms of the user's conversation list in one space, or in all, newest first. */
export function conversationRooms(service: Service, uid: string, spaceId = ''): Room[] {
  return roomsOf(service, uid)
    .filter((room) => standsInSpace(room, uid, spaceId))
    .filter((room) => !isHidden(service, room, uid, spaceId))
    .sort((a, b) => newestId(service, b) - newestId(service, a));
}

function hiddenUpTo(service: Service, room: Room, uid: string, spaceId: string): number {
  // One mark holds for all spaces, the other for a single one: with 5 for all and 8 for this
  // space, 8 holds here and 5 elsewhere.
  const { hiddenSeq, hiddenSeqInSpace } = marksOf(service, room, uid);
  return Math.max(hiddenSeq, hiddenSeqInSpace?.[spaceId] ?? 0);
}

function isHidden(service: Service, room: Room, uid: string, spaceId: string): boolean {
  const upToSeq = hiddenUpTo(service, room, uid, spaceId);
  // Works as long as `seq` counts from 1 without gaps: slicing at 5 then starts with the message
  // whose `seq` is 6.
  const later = service.store.messages.room(room.key).messages.slice(upToSeq);
  // With no mark set, one message of whatever space is enough; an empty room stays hidden.
  return !later.some((message) => upToSeq === 0 || showsInSpace(room, message, spaceId));
}

function newest(service: Service, room: Room): StoredMessage | undefined {
  return service.store.messages.room(room.key).messages.at(-1);
}

/**
 * Ids are compared as numbers, since as text `9` would sort after `10`; an empty room gets 0.
 */
function newestId(service: Service, room: Room): number {
  return Number(newest(service, room)?.id ?? 0);
}

function conversationRecord(service: Service, room: Room, uid: string, spaceId: string, messageCount: number) {
  const recents: StoredMessage[] = [];
  for (const message of newestFirst(service, room, uid)) {
    if (recents.length >= messageCount) break;
    recents.push(message);
  }
  // In a direct room without a space, the last spread gets an empty string, which adds no fields.
  return {
    ...channelFields(room, uid),
    unread: unreadMessages(service, room, uid).length,
    timestamp: newest(service, room)?.timestamp ?? 0,
    recents: recents.map((message) => messageRecord(service, room, message, uid)),
    stick: preferencesOf(service, room, uid).top,
    extra: extras(service).get(rowKey(uid, room.key))?.record,
    ...(room.kind === 'direct'
      ? spaceId && directChatInSpace(service, room, uid, spaceId)
      : { space_id: room.group.spaceId, my_source_space_id: findMember(room.group, uid)?.sourceSpaceId ?? '' }),
  };
}

/** `space_last_message` is there only when the newest message belongs to another space. */
function directChatInSpace(service: Service, room: Room, uid: string, spaceId: string) {
  const space_unread = unreadMessages(service, room, uid, spaceId).length;
  // Turns false once a message is passed over, so a hit on the first message leaves
  // `space_last_message` undefined.
  let isNewest = true;
  for (const message of newestFirst(service, room, uid)) {
    if (showsInSpace(room, message, spaceId)) {
      return { space_unread, space_last_message: isNewest ? undefined : messageRecord(service, room, message, uid) };
    }
    isNewest = false;
  }
  return { space_unread };
}

/**
 * Muted conversations and the threads of muted groups don't count, nor does a lone notice, nor do messages that belong to
 * no space in particular.
 */
function unreadBySpace(service: Service, rooms: Room[], uid: string): Record<string, number> {
  // Seeding with zeros makes spaces without unread messages appear, and decides which are counted:
  // a message of a space missing here is skipped below.
  const counts = new Map(spacesOf(service, uid).map((space) => [space.id, 0]));
  const isMuted = (room: Room) => preferencesOf(service, room, uid).mute === 1;
  for (const room of rooms) {
    if (isMuted(room) || (room.kind === 'thread' && isMuted(groupRoom(room.group)))) continue;
    const roomSpace = spaceOfRoom(room, uid);
    const unread = unreadMessages(service, room, uid);
    const last = newest(service, room);
    // The notice has to be both the sole unread message and the newest one. With a second unread
    // message, both count.
    if (last && unread.length === 1 && unread[0] === last && isGroupNotice(last)) continue;
    for (const message of unread) {
      // The space of the room wins; only where it is empty does each message decide, so one room
      // may add to several counts.
      const spaceId = roomSpace || spaceOfMessage(room, message);
      const count = counts.get(spaceId);
      if (count !== undefined) counts.set(spaceId, count + 1);
    }
  }
  return Object.fromEntries(counts);
}

/** About the group itself. That a thread has begun is news. */
function isGroupNotice({ payload: { type } }: StoredMessage): boolean {
  return isNoticeType(type) && type !== ContentType.threadCreated;
}

export function setUnread(service: Service, room: Room, uid: string, count: number, spaceId: string): void {
  leaveUnread(service, room, uid, count, spaceId);
  // Counted again after the marks have changed, so the command carries what is unread by them
  // instead of echoing `count`.
  const unread = unreadMessages(service, room, uid, spaceId).length;
  const param = {
    unread,
    // By these a window can tell whether it has heard of something later, and a person's count of another space.
    message_seq: lastSeqOf(service, room),
    cleared_seq: marksOf(service, room, uid).clearedSeq,
    ...(room.kind === 'direct' && spaceId && { space_id: spaceId }),
  };
  roomCommand(service, room, 'unreadClear', { to: [uid], param });
}

/**
 * The user knew of the messages up to `upToSeq`, and stays with what has come after them. A direct chat stays in the other
 * spaces.
 */
export function deleteConversation(
  service: Service,
  room: Room,
  uid: string,
  { spaceId = '', upToSeq = lastSeqOf(service, room) } = {},
): void {
  // Another window may have known more, and been faster.
  const knownSeq = Math.max(upToSeq, hiddenUpTo(service, room, uid, spaceId));
  // The messages run newest first, so `findLast` yields the oldest one that came later and shows
  // here. If its `seq` is 9, the mark becomes 8; if there is none, the room is hidden up to its
  // last message.
  const later = [...newestFirst(service, room, uid, knownSeq)].findLast((each) => showsInSpace(room, each, spaceId));
  const hiddenSeq = later ? later.seq - 1 : lastSeqOf(service, room);
  const isInSpace = room.kind === 'direct' && spaceId !== '';
  const hiddenSeqInSpace = { ...marksOf(service, room, uid).hiddenSeqInSpace, [spaceId]: hiddenSeq };
  changeMarks(service, room, uid, isInSpace ? { hiddenSeqInSpace } : { hiddenSeq });
  const param = { message_seq: hiddenSeq, ...(isInSpace && { space_id: spaceId }) };
  roomCommand(service, room, 'conversationDeleted', { to: [uid], param });
}

export function savePosition(service: Service, room: Room, login: Login, position: Position): { version: number } {
  const { uid } = login;
  // One counter serves all conversations, so versions order the saves across rooms and a client
  // can ask for what is newer than the last it saw.
  const version = nextNumber(service, 'conversationExtra');
  // The key is user and room, so a save replaces the earlier one and syncing gives just the latest
  // position of each room.
  extras(service).set(rowKey(uid, room.key), { uid, record: { ...channelFields(room, uid), ...position, version } });
  commandToOtherWindows(service, login, 'syncConversationExtra');
  return { version };
}

export function syncPositions(service: Service, uid: string, sinceVersion: number) {
  return [...extras(service).values()]
    .filter((row) => row.uid === uid && row.record.version > sinceVersion)
    .map((row) => row.record)
    .sort((a, b) => a.version - b.version);
}
