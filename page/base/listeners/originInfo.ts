import { loadChannelInfo } from '@/im/channels/useChannelInfo';
import { owningGroupOf } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';

/**
 * Fetches what is missing or outdated of the information about a channel and its group. Only that tells the space of a
 * group, and whether a chat is muted; the cache begins with the recent chats of the current space.
 */
export async function loadOriginInfo(channel: Channel): Promise<void> {
  const group = owningGroupOf(channel);
  const sources = group ? [new Channel(group.channelID, group.channelType), channel] : [channel];
  await Promise.all(sources.map((source) => loadChannelInfo(source)));
}
