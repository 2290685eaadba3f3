import { ZERuv } from '@/framework/app/ZERuv';
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { resolveExternalForViewer } from '@/framework/people/external';
import type { UserInfoTarget } from '@/framework/registry/endpointCommon';
import { CHANNEL_TYPE_PERSON, owningGroupOf } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import { Channel, type ChannelInfo, type OrgData, type Subscriber } from '@/imClient/records';

/** A bot has a view of its own, unless it belongs to another space: then it has a profile like any guest. */
export async function opensBotDetail(target: UserInfoTarget): Promise<boolean> {
  const channel = new Channel(target.uid, CHANNEL_TYPE_PERSON);
  const info = getCurrentImChannelInfo(channel) ?? (await fetchCurrentImChannelInfo(channel));
  return info?.orgData.robot === 1 && !isExternalToViewer(target, info);
}

/** The user's member record in the group or thread that the profile was opened from, else in that thread's group. */
export function memberRecordOf({ uid, fromChannel }: UserInfoTarget): Subscriber | undefined {
  if (!fromChannel || fromChannel.channelType === CHANNEL_TYPE_PERSON) return undefined;
  return [fromChannel, owningGroupOf(fromChannel)]
    .map((channel) => channel && getCurrentImChannelSubscribers(channel).find((member) => member.uid === uid))
    .find(Boolean);
}

export function isExternalToViewer(target: UserInfoTarget, info: ChannelInfo | undefined): boolean {
  return target.uid !== ZERuv.loginInfo.uid && [memberRecordOf(target)?.orgData, info?.orgData].some(saysExternal);
}

function saysExternal(record: OrgData | undefined): boolean {
  const origin = { homeSpaceId: textOf(record?.home_space_id), isExternalLegacy: Number(record?.is_external) };
  return resolveExternalForViewer(origin).isExternal;
}
