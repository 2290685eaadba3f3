import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { ConversationWrap } from '@/im/model/conversationWrap';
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
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import type { Message } from '@/imClient/records';
import { loadOriginInfo } from '../listeners/originInfo';

/** What is said to a person names its space itself. */
function resolveSpaceId(channel: ChannelRef, named: string): string | undefined {
  const prefixed = extractSpaceIdFromPrefix(channel.channelID);
  if (prefixed) return prefixed;
  if (channel.channelType === CHANNEL_TYPE_PERSON) return named || undefined;
  const group = owningGroupOf(channel);
  return group && effectiveGroupSpaceId(group);
}

const resolveIncomingMessageSpaceId = (message: Message) => resolveSpaceId(message.channel, spaceIdOfMessage(message));

/** Whoever reads something, in whichever window or device, has seen what is new in its space. */
export function noteSpaceRead({ channel_id, channel_type, space_id }: JsonObject): void {
  const channel = { channelID: textOf(channel_id), channelType: Number(channel_type) };
  const spaceId = resolveSpaceId(channel, textOf(space_id));
  if (spaceId) spaceUnreadStore.clearNewUnreads(spaceId);
}

/** Counts a message of another space for the space switcher. Answers whether it did. */
export async function recordIncomingSpaceUnread(message: Message): Promise<boolean> {
  const { channel, header, messageID, clientMsgNo, messageSeq, contentType } = message;
  const isOwn = message.send || message.fromUID === ZERuv.loginInfo.uid;
  // The list there shows no count for a notice alone.
  const isRead = isOwn || header.noPersist || !header.reddot || ConversationWrap.systemContentTypes.has(contentType);
  if (isRead || contentType === MessageContentTypeConst.rtcData) return false;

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
