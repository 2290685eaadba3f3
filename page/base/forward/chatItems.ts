import { sortConversations } from '@/chat/store/conversationRules';
import { getCurrentImConversationsDirectly } from '@/chat/store/currentImConversations';
import { ZERuv } from '@/framework/app/ZERuv';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { parentGroupOf } from '@/im/model/quietChannels';
import { shouldSkipChannelForSpace, shouldSkipConversationForSpace } from '@/im/model/spaceRules';
import type { ForwardItem } from '@/im/services/overlayHost';
import { filterArchivedThreads } from '@/im/sidebar/archivedThreads';
import { spaceMapKeyOf } from '@/imClient/channelIds';
import type { ChannelInfo } from '@/imClient/records';
import { mergeForwardSources, toForwardItem } from './forwardItems';

/** The current space's conversations, pinned and newest first, then the user's groups that have none. */
export function readChatItems(groups: readonly ChannelInfo[]): ForwardItem[] {
  // First the groups: they tell the space of a conversation that has no information yet.
  const groupItems = groups.filter(admitGroup).map((info) => toForwardItem(info.channel, info));
  const held = getCurrentImConversationsDirectly();
  const threadParents = new Set(held.map(({ channel }) => parentGroupOf(channel)?.channelID));
  const groupInfos = new Map(groups.map((info) => [info.channel.getChannelKey(), info]));

  const inSpace = filterArchivedThreads(held).filter((each) => !shouldSkipConversationForSpace(each));
  const items = sortConversations(inSpace.map((each) => new ConversationWrap(each))).map(
    ({ channel, channelInfo }) => ({
      ...toForwardItem(channel, channelInfo ?? groupInfos.get(channel.getChannelKey())),
      hasThreads: threadParents.has(channel.channelID),
      parentChannelID: parentGroupOf(channel)?.channelID,
    }),
  );
  return mergeForwardSources(items, groupItems);
}

/** Notes the group's space for the space rules, and answers whether the current space shows the group. */
function admitGroup({ channel, orgData: { space_id: spaceId } }: ChannelInfo): boolean {
  const { currentSpaceId, channelSpaceMap } = ZERuv.shared;
  if (!currentSpaceId || !spaceId) return true;
  channelSpaceMap.set(spaceMapKeyOf(channel), spaceId);
  return spaceId === currentSpaceId || !shouldSkipChannelForSpace(channel);
}
