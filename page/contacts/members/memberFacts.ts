// What the views of members read from a member's record.
import { isBot } from '@/framework/controls/isBot';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { resolveExternalForViewer } from '@/framework/people/external';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { Subscriber } from '@/imClient/records';

const SUPER_GROUP = 1;

/** Its members come in pages, and the cache holds only the first ones. */
export function isSuperGroup(group: ChannelRef): boolean {
  return getCurrentImChannelInfo(group)?.orgData.group_type === SUPER_GROUP;
}

export function personOf({ uid }: Subscriber): ChannelRef {
  return { channelID: uid, channelType: CHANNEL_TYPE_PERSON };
}

/** The member's record knows it before the person's own information has come. */
export function isBotMember(member: Subscriber): boolean {
  return member.orgData?.robot === 1 || isBot(member.uid);
}

export function isBotAdmin(member: Subscriber): boolean {
  return isBotMember(member) && member.orgData?.bot_admin === 1;
}

/** The name of the space that a guest comes from; empty for everybody else. */
export function guestSpaceOf({ orgData }: Subscriber): string {
  return resolveExternalForViewer({
    homeSpaceId: textOf(orgData?.home_space_id),
    homeSpaceName: textOf(orgData?.home_space_name),
    isExternalLegacy: Number(orgData?.is_external),
    sourceSpaceNameLegacy: textOf(orgData?.source_space_name),
  }).sourceSpaceName;
}
