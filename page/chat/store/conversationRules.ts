import { ZERuv } from '@/framework/app/ZERuv';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { shouldSkipChannelForSpace, shouldSkipPersonConversationForSpace } from '@/im/model/spaceRules';
import { ProhibitwordsService } from '@/im/services/prohibitwordsService';
import { isConversationPinned } from '@/im/sidebar/pins';
import { CHANNEL_TYPE_GROUP, owningGroupOf, spaceMapKeyOf } from '@/imClient/channelIds';
import type { ImConversation, Message } from '@/imClient/records';

const PIN_WEIGHT = 1e12;

/** Pinned ones first, and within each part the newest. Equals keep their order. */
export function sortConversations(list: readonly ConversationWrap[]): ConversationWrap[] {
  return list
    .map((wrap) => ({ wrap, weight: wrap.timestamp + (isConversationPinned(wrap) ? PIN_WEIGHT : 0) }))
    .sort((a, b) => b.weight - a.weight)
    .map(({ wrap }) => wrap);
}

/** A person who wrote last in another space still belongs here as long as messages of this space are unread. */
export function isOfOtherSpace(conversation: ImConversation): boolean {
  if (shouldSkipChannelForSpace(conversation.channel)) return true;
  return shouldSkipPersonConversationForSpace(conversation) && !conversation.extra.spaceUnread;
}

/** Masks the prohibited words of a conversation's last message. */
export function maskPreview(message: Message | undefined): void {
  if (!message) return;
  const said = [message.content, message.remoteExtra.contentEdit];
  if (said.filter((content) => ProhibitwordsService.shared.maskContent(content)).length > 0) message.revision++;
}

/** What the current space shows of a synced list. */
export function prepareCurrentImConversationSnapshot(synced: readonly ImConversation[]): ImConversation[] {
  prefillSpaceMaps(synced);
  const kept = synced.filter((conversation) => !isOfOtherSpace(conversation));
  for (const { lastMessage } of kept) maskPreview(lastMessage);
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
