import { useEffect, useReducer, useState } from 'react';
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getPendingCurrentImChannelInfoFetch,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { watchImChannel } from '@/imClient/cache/watch';
import type { ChannelRef } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';

/** Follows the information of one channel, and fetches it when nobody has it. After a failure `info` stays absent. */
export function useChannelInfo(channel: ChannelRef | undefined): { info?: ChannelInfo; loading: boolean } {
  const { channelID, channelType = 0 } = channel ?? {};
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [triedID, setTriedID] = useState<string>();
  const info = channel && getCurrentImChannelInfo(channel);
  const missing = !info;

  useEffect(() => {
    if (!channelID) return;
    const watched = new Channel(channelID, channelType);
    const stopWatching = watchImChannel(currentImRuntime(), watched, redraw);
    let live = true;
    if (missing) void loadChannelInfo(watched).then(() => live && setTriedID(channelID));
    return () => {
      live = false;
      stopWatching();
    };
  }, [channelID, channelType, missing]);

  return { info, loading: missing && channelID !== triedID };
}

async function loadChannelInfo(channel: Channel): Promise<void> {
  const pending = getPendingCurrentImChannelInfoFetch(channel);
  if (pending) await pending;
  else if (!getCurrentImChannelInfo(channel)) await fetchCurrentImChannelInfo(channel).catch(() => undefined);
}
