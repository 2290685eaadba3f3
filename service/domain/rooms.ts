import type { Service } from '../service';
import { type Group, getGroup, groups, homeOfGroup, readersOf } from './groups';
import { forbidden, notFound } from './Refusal';
import { findThreadByChannelId, type Thread, threadChannelId } from './threads';
import { nameOf, users } from './users';

export const ChannelType = { person: 1, group: 2, thread: 5 } as const;

export interface Channel {
  id: string;
  type: number;
}

/**
 * What a channel stands for, the same for all who are in it. The difference shows in a direct chat: each of the
 * two calls the channel by the other's uid, yet they share one history.
 */
export type Room =
  | { kind: 'direct'; key: string; prefix: string; people: [string, string] }
  | { kind: 'group'; key: string; group: Group }
  | { kind: 'thread'; key: string; group: Group; thread: Thread };

const SPACE_PREFIX = /^s[0-9a-f]{32}_/;

export function withoutSpacePrefix(id: string): string {
  return id.replace(SPACE_PREFIX, '');
}

/** The space to which a prefixed direct chat is bound; else empty. */
export function spaceOfPrefix(prefix: string): string {
  return prefix.slice(1, -1);
}

export function groupRoom(group: Group): Room & { kind: 'group' } {
  return { kind: 'group', key: `${ChannelType.group}/${group.no}`, group };
}

export function threadRoom(service: Service, thread: Thread): Room & { kind: 'thread' } {
  const key = `${ChannelType.thread}/${threadChannelId(thread)}`;
  return { kind: 'thread', key, group: getGroup(service, thread.groupNo), thread };
}

export function directRoom(a: string, b: string, prefix = ''): Room {
  const people: [string, string] = a < b ? [a, b] : [b, a];
  return { kind: 'direct', key: `${ChannelType.person}/${prefix}${people.join('/')}`, prefix, people };
}

/** The room behind a channel as this user names it, whether or not they may enter. */
export function findRoom(service: Service, uid: string, { id, type }: Channel): Room | undefined {
  if (type === ChannelType.person) {
    const peer = withoutSpacePrefix(id);
    return users(service).has(peer) ? directRoom(uid, peer, SPACE_PREFIX.exec(id)?.[0]) : undefined;
  }
  if (type === ChannelType.group) {
    const group = groups(service).get(id);
    return group && groupRoom(group);
  }
  const thread = type === ChannelType.thread ? findThreadByChannelId(service, id) : undefined;
  return thread && threadRoom(service, thread);
}

/** The room behind a channel, for a user who may read it. */
export function enterRoom(service: Service, uid: string, channel: Channel): Room {
  const room = findRoom(service, uid, channel);
  if (!room) throw notFound('channel');
  if (!peopleIn(room).includes(uid)) throw forbidden();
  return room;
}

export function roomOfKey(service: Service, key: string): Room | undefined {
  const [type, id = '', secondPerson = ''] = key.split('/');
  return findRoom(service, secondPerson, { id, type: Number(type) });
}

/** All rooms with a history that the user may read. */
export function roomsOf(service: Service, uid: string): Room[] {
  return [...service.store.messages.roomKeys()].flatMap((key) => {
    const room = roomOfKey(service, key);
    return room && peopleIn(room).includes(uid) ? [room] : [];
  });
}

export function peopleIn(room: Room): string[] {
  return room.kind === 'direct' ? [...new Set(room.people)] : readersOf(room.group);
}

/** Empty for a room that shows in every space. */
export function spaceOfRoom(room: Room, uid: string): string {
  return room.kind === 'direct' ? spaceOfPrefix(room.prefix) : homeOfGroup(room.group, uid);
}

/** Whether the user's lists of that space hold the room. Without a space they hold all. */
export function standsInSpace(room: Room, uid: string, spaceId: string): boolean {
  return !spaceId || [spaceId, ''].includes(spaceOfRoom(room, uid));
}

export function peerOf({ people: [a, b] }: Room & { kind: 'direct' }, uid: string): string {
  return a === uid ? b : a;
}

/** What this user sees the room as: the other person, the group or the thread. */
export function nameOfRoom(service: Service, room: Room, uid: string): string {
  if (room.kind === 'direct') return nameOf(service, peerOf(room, uid));
  return room.kind === 'thread' ? room.thread.name : room.group.name;
}

/** The room's channel as this user names it, in the fields of the wire. */
export function channelFields(room: Room, uid: string): { channel_id: string; channel_type: number } {
  switch (room.kind) {
    case 'direct':
      return { channel_id: room.prefix + peerOf(room, uid), channel_type: ChannelType.person };
    case 'group':
      return { channel_id: room.group.no, channel_type: ChannelType.group };
    case 'thread':
      return { channel_id: threadChannelId(room.thread), channel_type: ChannelType.thread };
  }
}
