import { channelNameText, getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { isChannelMuted, parentGroupOf } from '@/im/model/quietChannels';
import { CHANNEL_TYPE_GROUP, type ChannelRef } from '@/imClient/channelIds';

/** What a row shows of its channel and, for a thread, of its group. The row follows both by itself. */
export function useRowChannel(channel: ChannelRef) {
  const own = useChannelInfo(channel);
  const parent = parentGroupOf(channel);
  const parentInfo = useChannelInfo(parent).info;
  const groupInfo = channel.channelType === CHANNEL_TYPE_GROUP ? own.info : parentInfo;

  return {
    ...own,
    name: channelNameText(own),
    parent,
    parentName: getImChannelDisplayName(parentInfo),
    muted: isChannelMuted(channel),
    isExternal: groupInfo?.orgData.is_external_group === 1,
  };
}
