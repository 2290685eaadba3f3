/*
 * Turns the service's answer about a person or group, or a thread record, into the `ChannelInfo`
 * the client keeps. Fields with a place of their own, such as title, logo and mute, are set at the
 * top, and the rest goes into `orgData`. There the service's `extra` object forms the base, and
 * later spreads overwrite it, so the order of the spreads decides which source wins.
 */
import { displayName } from '@/framework/people/displayName';
import { apiPath } from '@/framework/rest/apiPath';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import type { Channel, ChannelInfo, OrgData } from '@/imClient/records';
import { identityOf } from '../../convert/channelInfos';
import type { ThreadRecord } from '../sourceRecords';

/** What the service says about one person or group. */
export interface ServerChannel extends JsonObject {
  channel?: { channel_id?: string; channel_type?: number };
  logo?: string;
  last_offline?: number;
  extra?: JsonObject | null;
}

/**
 * The caller's `channel` goes into the result; `reply.channel` is not read.
 */
export function serverChannelToInfo(reply: ServerChannel, channel: Channel): ChannelInfo {
  const extra = reply.extra ?? {};
  const remark = textOf(reply.remark).trim();
  // A blank name gives way to the remark: name "  " and remark "Bo" give the title "Bo".
  // `displayName` below then gets this title as its name.
  const title = textOf(reply.name).trim() || remark;
  // Named fields replace those in `extra` even when they are undefined here. `robot` is the
  // exception: it is spread only when present, so a value inside `extra` survives.
  const { online, receipt, robot, status, follow, category, be_deleted, be_blacklist, notice } = reply;
  return {
    channel,
    title,
    logo: reply.logo || defaultLogoOf(channel),
    mute: reply.mute === 1,
    top: reply.stick === 1,
    online: online === 1,
    lastOffline: reply.last_offline,
    orgData: {
      ...extra,
      ...{ online, remark, displayName: displayName({ ...extra, remark, name: title }), receipt },
      ...{ status, follow, category, be_deleted, be_blacklist, notice },
      ...(robot != null && { robot }),
      ...(channel.channelType === CHANNEL_TYPE_PERSON && { shortNo: extra.short_no ?? '' }),
      ...(channel.channelType === CHANNEL_TYPE_GROUP && groupFields(reply, extra)),
      ...identityOf(category),
    },
  };
}

function defaultLogoOf({ channelID, channelType }: Channel): string | undefined {
  if (channelType === CHANNEL_TYPE_PERSON) return apiPath`users/${channelID}/avatar`;
  return channelType === CHANNEL_TYPE_GROUP ? apiPath`groups/${channelID}/avatar` : undefined;
}

/** Depending on its version, the service sends some of these beside `extra` and some inside it. */
function groupFields(reply: JsonObject, extra: JsonObject): OrgData {
  // A value beside `extra` wins even if it is 0: 0 outside and 1 inside give false. The version
  // and time of the note use `||` instead, so an outer 0 gives way to an inner 3.
  const flag = (name: string) => Boolean(reply[name] ?? extra[name]);
  return {
    forbidden: reply.forbidden,
    invite: reply.invite,
    save: reply.save,
    forbiddenAddFriend: extra.forbidden_add_friend,
    allow_no_mention: reply.allow_no_mention ?? extra.allow_no_mention ?? 1,
    has_group_md: flag('has_group_md'),
    can_edit_group_md: flag('can_edit_group_md'),
    can_manage_bot_admin: flag('can_manage_bot_admin'),
    group_md_version: reply.group_md_version || extra.group_md_version || 0,
    group_md_updated_at: reply.group_md_updated_at || extra.group_md_updated_at || null,
  };
}

/**
 * A thread shows the avatar of its group. The whole record stays in `orgData.thread`, next to the
 * fields copied out of it.
 */
export function threadToChannelInfo(thread: ThreadRecord, channel: Channel): ChannelInfo {
  const { name, group_no, has_thread_md, thread_md_version, thread_md_updated_at } = thread;
  return {
    channel,
    title: name,
    logo: apiPath`groups/${group_no}/avatar`,
    mute: thread.mute === 1,
    orgData: {
      displayName: name,
      thread,
      parentGroupNo: group_no,
      has_thread_md,
      thread_md_version,
      thread_md_updated_at,
    },
  };
}
