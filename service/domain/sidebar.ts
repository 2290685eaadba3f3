/*
 * Builds the rows for one sidebar tab. The tab only decides where the rooms come from; after that
 * they go through the same steps, which join a room's channel fields with its place in the follow
 * list, its pin, its unread count and the time of its latest visible message. Nothing is sorted
 * here, so the rows keep the order of their source.
 */
import type { Service } from '../service';
import { conversationRooms } from './conversations';
import { categoryIdOf, type FollowList, findFollowed } from './followLists';
import { isPinned } from './pins';
import { preferencesOf } from './preferences';
import { newestFirst, showsInSpace, unreadMessages } from './reading';
import { channelFields, enterRoom, type Room } from './rooms';

/** A whole tab of the sidebar: what the user follows, in their order, or their conversations, newest first. */
export function syncSidebar(service: Service, list: FollowList, tab: 'follow' | 'recent') {
  const rooms =
    tab === 'follow'
      ? list.items.map((item) => enterRoom(service, list.uid, item))
      : conversationRooms(service, list.uid, list.spaceId);
  return { items: rooms.map((room) => itemRecord(service, list, room)), version: 0, follow_version: list.version };
}

function itemRecord(service: Service, list: FollowList, room: Room) {
  const { uid, spaceId } = list;
  const fields = channelFields(room, uid);
  const channel = { id: fields.channel_id, type: fields.channel_type };
  const followed = findFollowed(list, channel);
  // A room outside the list gets `category_id` null and `follow_sort` undefined, while the first
  // followed one gets 0, so test `follow_sort` against undefined, not for truth.
  return {
    ...fields,
    target_id: channel.id,
    target_type: channel.type,
    category_id: (followed && categoryIdOf(list, room, channel)) ?? null,
    follow_sort: followed && list.items.indexOf(followed),
    is_followed: Boolean(followed),
    is_pinned: room.kind === 'thread' ? isPinned(service, uid, fields) : preferencesOf(service, room, uid).top === 1,
    unread: unreadMessages(service, room, uid, spaceId).length,
    timestamp: lastActivity(service, room, uid, spaceId),
    ...(room.kind === 'thread' && { status: room.thread.status, parent_channel_id: room.group.no }),
  };
}

/**
 * Stops at the first message, going back, that shows in this space. A newer one hidden here does
 * not count, and a room with nothing to show gives 0.
 */
function lastActivity(service: Service, room: Room, uid: string, spaceId: string): number {
  for (const message of newestFirst(service, room, uid)) {
    if (showsInSpace(room, message, spaceId)) return message.timestamp;
  }
  return 0;
}
