import { displayName, isRealnameVerified } from '@/framework/people/displayName';
import { apiPath, isPathSegment } from '@/framework/rest/apiPath';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import { Channel, type ChannelInfo, type OrgData } from '@/imClient/records';
import type { ServerGroup, ServerProfile, ServerUser } from './serverRecords';

export function userToChannelInfo(user: ServerUser): ChannelInfo {
  return toChannelInfo(new Channel(user.uid, CHANNEL_TYPE_PERSON), user, avatarPath('users', user.uid), {
    realname_verified: isRealnameVerified({ realname_verified: user.realname_verified }) ? 1 : 0,
    real_name: textOf(user.real_name),
    displayName: displayName(user) || user.name,
    shortNo: user.short_no ?? '',
    ...identityOf(user.category),
  });
}

export function groupToChannelInfo(group: ServerGroup): ChannelInfo {
  return toChannelInfo(new Channel(group.group_no, CHANNEL_TYPE_GROUP), group, avatarPath('groups', group.group_no), {
    displayName: group.remark || group.name,
    forbidden: group.forbidden,
    invite: group.invite,
    forbiddenAddFriend: group.forbidden_add_friend,
    save: group.save,
    allow_no_mention: group.allow_no_mention ?? 1,
  });
}

/** The badge that stands beside the name of an official account or a visitor. */
export function identityOf(category: unknown): OrgData {
  if (category === 'system' || category === 'customerService') {
    return { identityIcon: '/identity_icon/official.png', identitySize: { width: '18px', height: '18px' } };
  }
  if (category === 'visitor') {
    return { identityIcon: '/identity_icon/visitor.png', identitySize: { width: '48px', height: '24px' } };
  }
  return {};
}

/** Empty for an id that can be no path segment: one odd record must not cost the list that it came in. */
function avatarPath(owners: 'users' | 'groups', id: string): string {
  return id && isPathSegment(id) ? apiPath`${owners}/${id}/avatar` : '';
}

function toChannelInfo(channel: Channel, profile: ServerProfile, defaultLogo: string, derived: OrgData): ChannelInfo {
  return {
    channel,
    title: profile.name,
    logo: profile.logo || defaultLogo,
    mute: profile.mute === 1,
    top: profile.top === 1,
    online: profile.online === 1,
    lastOffline: profile.last_offline,
    orgData: { ...profile.extra, ...profile, online: profile.online, remark: profile.remark ?? '', ...derived },
  };
}
