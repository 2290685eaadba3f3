import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { isChannelMuted, isInactiveThread } from '@/im/model/quietChannels';
import { spaceIdOfMessage } from '@/im/model/spaceRules';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import {
  CHANNEL_TYPE_PERSON,
  type ChannelRef,
  extractSpaceIdFromPrefix,
  owningGroupOf,
  spaceMapKeyOf,
} from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { loadOriginInfo } from '../listeners/originInfo';

function resolveIncomingMessageSpaceId(message: Message): string | undefined {
  const { channel } = message;
  const prefixed = extractSpaceIdFromPrefix(channel.channelID);
  if (prefixed) return prefixed;
  if (channel.channelType === CHANNEL_TYPE_PERSON) return spaceIdOfMessage(message) || undefined;
  const group = owningGroupOf(channel);
  return group && effectiveGroupSpaceId(group);
}

/** Counts a message of another space for the space switcher. Answers whether it did. */
export async function recordIncomingSpaceUnread(message: Message): Promise<boolean> {
  const { channel, header, messageID, clientMsgNo, messageSeq } = message;
  const isOwn = message.send || message.fromUID === ZERuv.loginInfo.uid;
  if (isOwn || header.noPersist || !header.reddot || message.contentType === MessageContentTypeConst.rtcData) {
    return false;
  }

  const group = owningGroupOf(channel);
  const knownSpaceId = resolveIncomingMessageSpaceId(message);
  if (knownSpaceId ? knownSpaceId === ZERuv.shared.currentSpaceId : !group) return false;

  const isSameContext = captureCurrentImConversationSyncContext();
  await loadOriginInfo(channel);
  if (!isSameContext() || !getCurrentImChannelInfo(group ?? channel)) return false;

  const spaceId = resolveIncomingMessageSpaceId(message);
  if (!spaceId || spaceId === ZERuv.shared.currentSpaceId) return false;
  if (isChannelMuted(channel) || isInactiveThread(channel)) return false;

  return spaceUnreadStore.recordIncoming(
    spaceId,
    messageID || clientMsgNo || `${channel.getChannelKey()}_${messageSeq}`,
  );
}

/** The space in which the user sees the group: for a group joined from outside, that is not the group's own. */
function effectiveGroupSpaceId(group: ChannelRef): string | undefined {
  return (
    spaceUnreadStore.getGroupSpaceId(group.channelID) ||
    ZERuv.shared.channelMySourceSpaceMap.get(spaceMapKeyOf(group)) ||
    getCurrentImChannelInfo(group)?.orgData.space_id ||
    undefined
  );
}
