import { useEffect, useEffectEvent } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { fetchCurrentImChannelInfo, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { channelNameText, getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { isChannelMuted, parentGroupOf } from '@/im/model/quietChannels';
import { CHANNEL_TYPE_GROUP, type ChannelRef } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';

/** What a row shows of its channel and, for a thread, of its group. The row follows both by itself. */
export function useRowChannel(channel: ChannelRef) {
  const own = useChannelInfo(channel);
  const parent = parentGroupOf(channel);
  const parentInfo = useChannelInfo(parent).info;
  const groupInfo = channel.channelType === CHANNEL_TYPE_GROUP ? own.info : parentInfo;

  // A row stays drawn through an outage, and with it the lack of a name. By this event the service answers again.
  const askForNames = useEffectEvent(() => {
    for (const each of parent ? [channel, parent] : [channel]) {
      if (getImChannelDisplayName(getCurrentImChannelInfo(each))) continue;
      fetchCurrentImChannelInfo(new Channel(each.channelID, each.channelType), true).catch(() => undefined);
    }
  });
  useEffect(() => subscribeBus('conversation-list-refreshed', () => askForNames()), []);

  return {
    ...own,
    name: channelNameText(own),
    parent,
    parentName: getImChannelDisplayName(parentInfo),
    muted: isChannelMuted(channel),
    isExternal: groupInfo?.orgData.is_external_group === 1,
  };
}
