import { ZERuv } from '@/framework/app/ZERuv';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';

const SEARCHABLE_TYPES = [CHANNEL_TYPE_PERSON, CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD];

declare module '@/framework/app/bus' {
  interface BusEvents {
    'vz:open-channel-search': { channelId: string; channelType: number };
  }
}

/** The service offers the search, for this kind of channel, and there is a panel to show it in. */
export function isChannelSearchEnabled(channel: ChannelRef | undefined): boolean {
  if (!channel || !SEARCHABLE_TYPES.includes(channel.channelType)) return false;
  return ZERuv.remoteConfig.messagesSearchOn && ZERuv.endpoints.isFilled('channelSearchPanel');
}
