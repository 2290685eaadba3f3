import { ZERuv } from '@/framework/app/ZERuv';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { shouldSkipConversationForSpace } from '@/im/model/spaceRules';
import { ProhibitwordsService } from '@/im/services/prohibitwordsService';
import { isConversationPinned } from '@/im/sidebar/pins';
import { CHANNEL_TYPE_GROUP, owningGroupOf, spaceMapKeyOf } from '@/imClient/channelIds';
import { lastMessagesOf } from '@/imClient/lastMessages';
import type { ImConversation } from '@/imClient/records';

const PIN_WEIGHT = 1e12;

/** Pinned ones first, and within each part the newest. Equals keep their order. */
export function sortConversations(list: readonly ConversationWrap[]): ConversationWrap[] {
  return list
    .map((wrap) => ({ wrap, weight: wrap.timestamp + (isConversationPinned(wrap) ? PIN_WEIGHT : 0) }))
    .sort((a, b) => b.weight - a.weight)
    .map(({ wrap }) => wrap);
}

/** Masks the prohibited words of the messages that a row may show. */
export function maskPreview(conversation: ImConversation): void {
  for (const message of lastMessagesOf(conversation)) {
    const said = [message.content, message.remoteExtra.contentEdit];
    if (said.filter((content) => ProhibitwordsService.shared.maskContent(content)).length > 0) message.revision++;
  }
}

/** What the current space shows of a synced list. */
export function prepareCurrentImConversationSnapshot(synced: readonly ImConversation[]): ImConversation[] {
  prefillSpaceMaps(synced);
  const kept = synced.filter((conversation) => !shouldSkipConversationForSpace(conversation));
  for (const conversation of kept) maskPreview(conversation);
  return kept;
}

/** A thread speaks for its group only where the group has not spoken itself. */
function prefillSpaceMaps(list: readonly ImConversation[]): void {
  const { channelSpaceMap, channelMySourceSpaceMap } = ZERuv.shared;
  for (const { channel, extra, channelInfo } of list) {
    const group = channel.channelID ? owningGroupOf(channel) : undefined;
    if (!group) continue;
    const key = spaceMapKeyOf(group);
    const spaceId = extra.spaceId || channelInfo?.orgData.space_id;
    if (spaceId && !channelSpaceMap.has(key)) channelSpaceMap.set(key, spaceId);
    const mayReplace = channel.channelType === CHANNEL_TYPE_GROUP || !channelMySourceSpaceMap.has(key);
    if (extra.mySourceSpaceId && mayReplace) channelMySourceSpaceMap.set(key, extra.mySourceSpaceId);
  }
}
