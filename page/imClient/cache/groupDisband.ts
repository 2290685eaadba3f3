import { CHANNEL_TYPE_GROUP, type ChannelRef, owningGroupOf } from '../channelIds';
import type { ImClient } from '../ImClient';
import type { Channel, ChannelInfo } from '../records';
import {
  fetchImChannelInfo,
  getImChannelInfo,
  notifyImChannelInfoListeners,
  patchImChannelInfoOrgData,
  setImChannelInfoCache,
} from './channelInfo';
import { isShutOutOf } from './subscribers';

export const GroupStatusNormal = 1;
const GroupStatusDisband = 2;

export function isGroupDisbanded(info: ChannelInfo | undefined): boolean {
  return info?.orgData.status === GroupStatusDisband;
}

/** A thread ends with its group. */
export function isConversationDisbanded(im: ImClient, channel: ChannelRef): boolean {
  const group = owningGroupOf(channel);
  return group !== undefined && isGroupDisbanded(getImChannelInfo(im, group));
}

/** The user, if anybody, can't write there any more. */
export function isConversationClosed(im: ImClient, channel: ChannelRef): boolean {
  return isConversationDisbanded(im, channel) || isShutOutOf(im, channel);
}

/** Shows a group as disbanded at once when it is cached; anything else is fetched. */
export function syncGroupDisbandState(im: ImClient, channel: Channel): void {
  if (!channel.channelID) return;
  const info = channel.channelType === CHANNEL_TYPE_GROUP ? getImChannelInfo(im, channel) : undefined;
  if (!info) {
    fetchImChannelInfo(im, channel).catch(() => {});
    return;
  }
  setImChannelInfoCache(im, patchImChannelInfoOrgData(info, { status: GroupStatusDisband }));
  notifyImChannelInfoListeners(im, info);
}
