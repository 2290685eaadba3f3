// A thread is pinned through the user's pinned list, a group or person chat through its channel setting.
import { APIClient } from '@/framework/rest/apiClient';
import { CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';
import type { ImConversation } from '@/imClient/records';
import type { ConversationWrap } from '../model/conversationWrap';
import { toldToOwnWindows } from '../services/unreadConversationSync';
import { channelFields } from '../sources/sourceRecords';

export interface PinnedChannel {
  channel_id: string;
  channel_type: number;
}

export const PinnedService = {
  list: () => APIClient.shared.get<PinnedChannel[]>('/user/pinned'),
  add: (channel: ChannelRef) => told(APIClient.shared.post('/user/pinned', channelFields(channel))),
  remove: (channel: ChannelRef) => told(APIClient.shared.delete('/user/pinned', { param: channelFields(channel) })),
};

/** The list of conversations brings the pins. */
const told = (request: Promise<unknown>) => toldToOwnWindows(request, { event: 'conversations-outdated' });

export function isConversationPinned({ channel, extra, channelInfo }: ConversationWrap): boolean {
  return channel.channelType === CHANNEL_TYPE_THREAD ? extra.top === 1 : Boolean(channelInfo?.top);
}

/** Without a list the threads keep the pins of the records that are held. */
export function applyPinnedThreadSnapshot(
  conversations: readonly ImConversation[],
  pinned: PinnedChannel[] | undefined,
  held: { findConversation(channel: ChannelRef): ImConversation | undefined },
): void {
  const isPinned = ({ channelID }: ChannelRef) =>
    pinned?.some((pin) => pin.channel_type === CHANNEL_TYPE_THREAD && pin.channel_id === channelID);
  for (const { channel, extra } of conversations) {
    if (channel.channelType !== CHANNEL_TYPE_THREAD) continue;
    extra.top = pinned ? Number(isPinned(channel)) : (held.findConversation(channel)?.extra.top ?? extra.top);
  }
}
