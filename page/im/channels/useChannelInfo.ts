import { useEffect, useReducer, useState } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getPendingCurrentImChannelInfoFetch,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { watchImChannel } from '@/imClient/cache/watch';
import { CHANNEL_TYPE_GROUP, type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';
import { getImChannelDisplayName } from './channelName';
import { renewInTurn } from './renewInTurn';

/**
 * Follows the information of one channel, and fetches it when nobody has it. After a failure `info` stays absent.
 * `untilNamed` also asks once when the record has no name, or somebody else's request has brought none. With a `chat`
 * it also follows what the members of the chat's group are called there, whether or not there is a channel.
 */
export function useChannelInfo(
  channel: ChannelRef | undefined,
  { untilNamed = false, chat }: { untilNamed?: boolean; chat?: ChannelRef } = {},
): { info?: ChannelInfo; loading: boolean } {
  const { channelID, channelType = 0 } = channel ?? {};
  const groupNo = chat && owningGroupOf(chat)?.channelID;
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [triedID, setTriedID] = useState<string>();
  const info = channel && getCurrentImChannelInfo(channel);
  const missing = untilNamed ? !getImChannelDisplayName(info) : !info;

  useEffect(() => {
    if (!channelID) return;
    const watched = new Channel(channelID, channelType);
    const stops = [
      watchImChannel(currentImRuntime(), watched, redraw),
      // The service answers again, and its list may have brought another name. An outage has cost all others theirs.
      subscribeBus('conversation-list-refreshed', () => {
        redraw();
        void renewInTurn(currentImRuntime(), watched);
      }),
    ];
    // With each row that scrolls into view, a recent refusal is answer enough.
    if (isOutdated(watched)) void loadChannelInfo(watched);
    let live = true;
    const isWanted = () => live && !getImChannelDisplayName(getCurrentImChannelInfo(watched));
    if (missing)
      void loadChannelInfo(watched, untilNamed ? isWanted : undefined).then(() => live && setTriedID(channelID));
    return () => {
      live = false;
      for (const stop of stops) stop();
    };
  }, [channelID, channelType, missing, untilNamed]);

  useEffect(() => {
    if (!groupNo) return undefined;
    const group = { channelID: groupNo, channelType: CHANNEL_TYPE_GROUP };
    return currentImRuntime().channelManager.watchSubscribers(group, redraw);
  }, [groupNo]);

  return { info, loading: missing && channelID !== triedID };
}

/** Draws anew when the channel's information comes or changes, and never asks for it. */
export function useChannelChanges({ channelID, channelType }: ChannelRef): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => watchImChannel(currentImRuntime(), { channelID, channelType }, redraw), [channelID, channelType]);
}

const isOutdated = (channel: Channel) => currentImRuntime().channelManager.isOutdated(channel);

/** Joins a fetch that is under way, and never rejects. */
export async function loadChannelInfo(channel: Channel, isStillWanted?: () => boolean): Promise<void> {
  const pending = getPendingCurrentImChannelInfoFetch(channel);
  if (pending) await pending;
  const asks = isStillWanted?.() ?? (!pending && (!getCurrentImChannelInfo(channel) || isOutdated(channel)));
  if (asks) await fetchCurrentImChannelInfo(channel).catch(() => undefined);
}
