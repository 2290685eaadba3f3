// The channels whose unread messages ask for no attention. What is not cached counts as not quiet.
import { isEffectivelyMuted } from '@/framework/im/channelMute';
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD, type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import { isJsonObject } from '@/imClient/frames';
import type { ChannelInfo } from '@/imClient/records';
import { pageScope } from './imScope';
import { ThreadStatus } from './threads';

export function threadStatusOf(info: ChannelInfo | undefined): unknown {
  const thread = info?.orgData.thread;
  return isJsonObject(thread) ? thread.status : undefined;
}

export function isInactiveThread(channel: ChannelRef, { im } = pageScope): boolean {
  if (channel.channelType !== CHANNEL_TYPE_THREAD) return false;
  return (threadStatusOf(getImChannelInfo(im, channel)) ?? ThreadStatus.Active) !== ThreadStatus.Active;
}

/** Nothing for a channel that is no thread. */
export function parentGroupOf(channel: ChannelRef, { im } = pageScope): ChannelRef | undefined {
  if (channel.channelType !== CHANNEL_TYPE_THREAD) return undefined;
  const groupNo = getImChannelInfo(im, channel)?.orgData.parentGroupNo;
  return groupNo ? { channelID: groupNo, channelType: CHANNEL_TYPE_GROUP } : owningGroupOf(channel);
}

export function isChannelMuted(channel: ChannelRef, scope = pageScope): boolean {
  const parent = parentGroupOf(channel, scope);
  return isEffectivelyMuted({
    isThread: channel.channelType === CHANNEL_TYPE_THREAD,
    channelInfo: getImChannelInfo(scope.im, channel),
    parentChannelInfo: parent && getImChannelInfo(scope.im, parent),
  });
}
