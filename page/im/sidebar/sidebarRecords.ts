/** The service's records of the sidebar: what the user follows, and the categories that it is filed under. */
import type { ChannelRef } from '@/imClient/channelIds';

/** The same numbers as the channel types. */
export const SidebarTargetType = { DM: 1, CHANNEL: 2, THREAD: 5 } as const;

export interface SidebarTarget {
  target_type: number;
  /** The peer's uid, the group number or the thread's channel id. */
  target_id: string;
}

export interface SidebarItem extends SidebarTarget {
  channel_id: string;
  channel_type: number;
  category_id?: string | null;
  /** Smaller first; an item without one comes last. */
  follow_sort?: number;
  is_followed?: boolean;
  is_pinned?: boolean;
  /** Counts only where there is no conversation. */
  unread?: number;
  /** Seconds. */
  timestamp?: number;
  /** Of a thread. */
  status?: number;
  /** Of a thread: its group's number. */
  parent_channel_id?: string;
}

export interface SidebarSyncRequest {
  tab: 'follow' | 'recent';
  device_uuid: string;
  version?: number | null;
  last_msg_seqs?: string | null;
  msg_count?: number | null;
}

export interface SidebarSyncResult {
  items?: SidebarItem[] | null;
  version?: number;
  /** A new order of the follow list has to name it. */
  follow_version?: number;
}

export interface SidebarCategory {
  category_id: string | null;
  name: string;
  sort?: number;
  groups?: { group_no: string }[] | null;
  is_default?: boolean;
}

export interface FollowSortItem extends SidebarTarget {
  sort: number;
}

/** The one key under which a follow item and its conversation find each other. */
export function followKeyOf(target: SidebarTarget | ChannelRef): string {
  return 'target_id' in target
    ? `${target.target_type}::${target.target_id}`
    : `${target.channelType}::${target.channelID}`;
}
