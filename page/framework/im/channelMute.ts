import { isJsonObject } from '@/imClient/frames';
import type { ChannelInfo } from '@/imClient/records';

interface MuteQuestion {
  isThread: boolean;
  channelInfo?: ChannelInfo;
  parentChannelInfo?: ChannelInfo;
}

/** A thread is muted by its group or by its own record. What is not cached counts as not muted. */
export function isEffectivelyMuted({ isThread, channelInfo, parentChannelInfo }: MuteQuestion): boolean {
  if (!isThread) return Boolean(channelInfo?.mute);
  const thread = channelInfo?.orgData.thread;
  const mutedItself = isJsonObject(thread) && thread.mute === 1;
  return mutedItself || Boolean(parentChannelInfo?.mute);
}
