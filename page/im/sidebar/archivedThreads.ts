/*
 * Takes archived threads out of a list of conversations. A thread's status comes from its channel
 * information, or else from a map built out of the sidebar's items, which the caller makes first
 * and hands to the filter. Nothing is kept between calls.
 */
import { CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';
import type { ChannelInfo } from '@/imClient/records';
import { threadStatusOf } from '../model/quietChannels';
import { ThreadStatus } from '../model/threads';
import { type SidebarItem, SidebarTargetType } from './sidebarRecords';

/** By the thread's channel id. */
export type ThreadStatuses = ReadonlyMap<string, number>;

interface Listed {
  readonly channel: ChannelRef;
  readonly channelInfo?: ChannelInfo;
}

export function threadStatusesOf(items: readonly SidebarItem[]): ThreadStatuses {
  const statuses = new Map<string, number>();
  for (const { target_type, target_id, status } of items) {
    // A status of 0 is kept, since only null and undefined are passed over. If an id comes twice,
    // the later item wins.
    if (target_type === SidebarTargetType.THREAD && status != null) statuses.set(target_id, status);
  }
  return statuses;
}

/** The thread's own information follows every change, so the statuses of a list count only without it. */
function isArchivedThreadConversation({ channel, channelInfo }: Listed, statuses?: ThreadStatuses): boolean {
  if (channel.channelType !== CHANNEL_TYPE_THREAD) return false;
  // A thread whose status neither source knows stays in the list.
  return (threadStatusOf(channelInfo) ?? statuses?.get(channel.channelID)) === ThreadStatus.Archived;
}

export function filterArchivedThreads<Item extends Listed>(list: readonly Item[], statuses?: ThreadStatuses): Item[] {
  return list.filter((conversation) => !isArchivedThreadConversation(conversation, statuses));
}
