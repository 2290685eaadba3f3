/** The service's records of members, threads and list entries, and what the client makes of them. */
import { displayName } from '@/framework/people/displayName';
import {
  buildThreadChannelId,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  parseThreadChannelId,
} from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { Channel, ChannelInfo, OrgData, Subscriber } from '@/imClient/records';

export interface ServerMember extends OrgData {
  uid: string;
  name: string;
  role?: number;
  version?: number;
  status?: number;
  is_deleted?: number;
}

/** An entry of the saved groups, the friends or a space's members. */
export interface ServerListEntry extends OrgData {
  name: string;
}

export interface ServerThread {
  short_id: string;
  name: string;
  status: number;
  creator_uid: string;
  creator_name?: string;
  source_message_id?: string;
  created_at: string;
  updated_at: string;
  last_message_at?: string;
  is_member?: boolean;
  member_count?: number;
  message_count?: number;
  unread_count?: number;
  last_message_content?: string;
  last_message_sender_name?: string;
  group_name?: string;
  has_thread_md?: unknown;
  can_edit_thread_md?: unknown;
  thread_md_version?: number;
  thread_md_updated_at?: string | null;
  mute?: number | null;
}

export interface ThreadRecord extends ServerThread {
  group_no: string;
  channel_id: string;
  channel_type: number;
  has_thread_md?: boolean;
}

/** How every request body names a channel. */
export function channelFields({ channelID, channelType }: ChannelRef) {
  return { channel_id: channelID, channel_type: channelType };
}

/** The service answers an empty list as a list, as null or with no body at all. */
export function listOf<Entry>(reply: Entry[] | null | undefined): Entry[] {
  return Array.isArray(reply) ? reply : [];
}

/** The answer to a creation may name the thread by its channel alone. */
export function toThread(thread: ServerThread & { channel_id?: string }, groupNo: string): ThreadRecord {
  const short_id = thread.short_id || (parseThreadChannelId(textOf(thread.channel_id))?.shortId ?? '');
  return {
    ...thread,
    short_id,
    group_no: groupNo,
    channel_id: buildThreadChannelId(groupNo, short_id),
    channel_type: CHANNEL_TYPE_THREAD,
    has_thread_md: Boolean(thread.has_thread_md),
    thread_md_version: thread.thread_md_version || 0,
    mute: thread.mute ?? null,
  };
}

/** A member of a thread. Being a bot's administrator is a matter of the group. */
export function toThreadMember(member: ServerMember, avatarOf: (uid: string) => string): Subscriber {
  const { uid, remark, role, version, status } = member;
  // One member without a name must not break the lists that search by it.
  const name = textOf(member.name);
  const isDeleted = member.is_deleted === 1;
  return { uid, name, remark, role, version, status, isDeleted, avatar: avatarOf(uid), orgData: member };
}

export function toSubscriber(member: ServerMember, avatarOf: (uid: string) => string): Subscriber {
  return toThreadMember({ ...member, bot_admin: member.bot_admin ?? 0 }, avatarOf);
}

/** It has no logo: an avatar's address stores a tag, and a list of thousands must not store one for each entry. */
export function listEntryToChannelInfo(entry: ServerListEntry, channel: Channel): ChannelInfo {
  return {
    channel,
    title: entry.name,
    mute: entry.mute === 1,
    top: entry.top === 1,
    orgData: { ...entry, displayName: displayName(entry) },
  };
}
