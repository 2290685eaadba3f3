/*
 * Builds a candidate from a channel and the info that getCurrentImChannelInfo has for it. Without
 * a title the channel's id serves as the name, and without a numeric member count the count is
 * null. is_archived is present only for archived threads and is never false.
 */
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { threadStatusOf } from '@/im/model/quietChannels';
import { ThreadStatus } from '@/im/model/threads';
import { CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, parseThreadChannelId } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import type { ChatCandidate, ChatType } from '../service/records';

/** A chat that the IM client knows, as the summary service would list it. */
export function channelToChatCandidate(channel: Channel): ChatCandidate {
  const info = getCurrentImChannelInfo(channel);
  const memberCount = info?.orgData.member_count;
  const chatType = chatTypeOf(channel);
  return {
    chat_id: channel.channelID,
    chat_type: chatType,
    name: info?.title || channel.channelID,
    member_count: typeof memberCount === 'number' ? memberCount : null,
    ...(chatType === 'thread' && threadStatusOf(info) === ThreadStatus.Archived && { is_archived: true }),
  };
}

function chatTypeOf({ channelID, channelType }: Channel): ChatType {
  // The id counts as well as the type: a channel whose id parses as a thread's is a thread,
  // whatever its type says.
  if (channelType === CHANNEL_TYPE_THREAD || parseThreadChannelId(channelID)) return 'thread';
  return channelType === CHANNEL_TYPE_PERSON ? 'direct' : 'group';
}
