import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { forbidden, Refusal } from './Refusal';
import { type Channel, ChannelType, enterRoom, findRoom, peopleIn, type Room, standsInSpace } from './rooms';
import { findThreadByChannelId, type Thread, threadChannelId } from './threads';

// What a user keeps under "Following". It has nothing to do with being a member of a thread.

export interface Category {
  id: string;
  name: string;
  isDefault: boolean;
}

/** A thread has no category of its own, but that of its group. */
export interface Followed extends Channel {
  categoryId?: string;
}

/** One user's, in one space. Both lists are in the user's order. */
export interface FollowList {
  uid: string;
  spaceId: string;
  /** Counts the changes of `items`. */
  version: number;
  items: Followed[];
  categories: Category[];
}

const followLists = table<FollowList>('followLists');

/** What the user can no longer read has dropped out. */
export function followListOf(service: Service, uid: string, spaceId: string): FollowList {
  const key = rowKey(uid, spaceId);
  const list = followLists(service).get(key) ?? { uid, spaceId, version: 0, items: [], categories: [] };
  followLists(service).set(key, list);
  dropItems(list, (item) => {
    const room = findRoom(service, uid, item);
    return !room || !peopleIn(room).includes(uid) || !standsInSpace(room, uid, spaceId);
  });
  return list;
}

export function findFollowed(list: FollowList, { id, type }: Channel): Followed | undefined {
  return list.items.find((item) => item.id === id && item.type === type);
}

export function categoryIdOf(list: FollowList, room: Room, channel: Channel): string | undefined {
  return findFollowed(list, room.kind === 'thread' ? groupChannel(room.group.no) : channel)?.categoryId;
}

/** With a category it also files what is followed already; without one, that stays where it is. */
export function follow(service: Service, list: FollowList, channel: Channel, category?: Category): void {
  if (!standsInSpace(enterRoom(service, list.uid, channel), list.uid, list.spaceId)) throw forbidden();
  const followed = findFollowed(list, channel);
  if (followed && (!category || category.id === followed.categoryId)) return;
  list.items = [...list.items.filter((item) => item !== followed), { ...channel, categoryId: category?.id }];
  list.version++;
}

/** A group takes its threads along. */
export function unfollow(service: Service, list: FollowList, channels: Channel[]): void {
  const isNamed = (item: Channel) => channels.some(({ id, type }) => id === item.id && type === item.type);
  dropItems(list, (item) => {
    const thread = item.type === ChannelType.thread ? findThreadByChannelId(service, item.id) : undefined;
    return isNamed(item) || (thread !== undefined && isNamed(groupChannel(thread.groupNo)));
  });
}

export function followNewThread(service: Service, thread: Thread): void {
  for (const list of followLists(service).values()) {
    if (!findFollowed(list, groupChannel(thread.groupNo))) continue;
    list.items.push({ id: threadChannelId(thread), type: ChannelType.thread });
    list.version++;
  }
}

/** The named items take each other's places; all others keep theirs. */
export function sortFollowed(list: FollowList, order: Channel[], version: number): void {
  if (version !== list.version) {
    // Clients look for these two words in any language, and then load the list and try again.
    throw new Refusal(
      409,
      'err.server.follow.version_conflict',
      '关注列表已变化（version conflict）',
      'The list has changed (version conflict).',
    );
  }
  const moved = new Set(order.flatMap((channel) => findFollowed(list, channel) ?? []));
  const waiting = [...moved];
  list.items = list.items.map((item) => (moved.has(item) ? (waiting.shift() ?? item) : item));
  list.version++;
}

export function groupChannel(no: string): Channel {
  return { id: no, type: ChannelType.group };
}

function dropItems(list: FollowList, isDropped: (item: Followed) => boolean): void {
  const kept = list.items.filter((item) => !isDropped(item));
  if (kept.length === list.items.length) return;
  list.items = kept;
  list.version++;
}
