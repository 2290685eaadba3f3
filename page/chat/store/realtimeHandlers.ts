import { ZERuv } from '@/framework/app/ZERuv';
import { isSpaceUnknown, shouldSkipChannelForSpace, shouldSkipConversationForSpace } from '@/im/model/spaceRules';
import { insist } from '@/im/services/insist';
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  owningGroupOf,
  spaceMapKeyOf,
} from '@/imClient/channelIds';
import { systemClock } from '@/imClient/clock';
import type { ImClient } from '@/imClient/ImClient';
import { Channel, type ChannelInfo, ConversationAction, type ImConversation } from '@/imClient/records';
import type { ConversationList } from './conversationList';
import { maskPreview } from './conversationRules';
import { createOwnedChannelInfoFetcher } from './ownedChannelInfoFetcher';

/** Keep the list in step with the IM client between two syncs, while the gate holds. */
export function createConversationRealtimeHandlers(im: ImClient, list: ConversationList, gate: () => boolean) {
  const manager = im.conversationManager;
  const fetchChannelInfo = createOwnedChannelInfoFetcher(im, gate);
  const learning = new Set<string>();

  async function fetchOrWarn(channel: Channel, insists?: boolean): Promise<void> {
    try {
      await fetchChannelInfo(channel, insists);
    } catch (error) {
      console.warn('[conversationRealtime] fetch channelInfo failed', error);
      throw error;
    }
  }

  /** What is listed depends on the answer, so a bad line doesn't end the attempt. */
  async function learnSpaceOf(group: Channel): Promise<void> {
    const key = spaceMapKeyOf(group);
    if (learning.has(key)) return;
    learning.add(key);
    const ask = async () => {
      if (gate() && isSpaceUnknown(group)) await fetchOrWarn(group, true);
    };
    await insist(systemClock, ask).catch(() => {});
    learning.delete(key);
    if (gate()) admitGroup(group);
  }

  function show(conversation: ImConversation): void {
    maskPreview(conversation);
    list.showConversation(conversation);
  }

  /** A conversation that began or has changed. */
  function onChange(conversation: ImConversation, isNew: boolean): void {
    const { channel, extra } = conversation;
    const listed = list.findConversation(channel);
    const owner = owningGroupOf(channel);
    const isUndecided = isSpaceUnknown(channel);
    if (owner && isSpaceUnknown(owner)) void learnSpaceOf(new Channel(owner.channelID, owner.channelType));
    if (isUndecided && !listed) return;

    if (!isUndecided && shouldSkipConversationForSpace(conversation)) {
      // Nothing is left here of a chat that goes on in another space. Its row stays until the next sync.
      if (listed && channel.channelType === CHANNEL_TYPE_PERSON) show(conversation);
      return;
    }
    // Somebody may still change a conversation that has been removed, or clear what another space has of it.
    if (!listed && (!manager.findConversation(channel) || (!isNew && !conversation.lastMessage))) return;
    if (channel.channelType === CHANNEL_TYPE_THREAD && listed?.extra.top === 1) extra.top = 1;
    show(conversation);
  }

  /** Whoever has found out its space. */
  function admitGroup(group: ChannelRef): void {
    const conversation = manager.findConversation(group);
    if (conversation && !list.findConversation(group) && !shouldSkipChannelForSpace(group)) show(conversation);
  }

  return {
    conversationListener(conversation: ImConversation, action: ConversationAction): void {
      if (!gate()) return;
      const { channel } = conversation;
      if (!conversation.channelInfo) fetchOrWarn(channel).catch(() => {});
      if (action === ConversationAction.remove) list.removeConversation(channel);
      else onChange(conversation, action === ConversationAction.add);
    },

    channelListener(info: ChannelInfo): void {
      if (!gate()) return;
      const { channel, orgData } = info;

      if (channel.channelType === CHANNEL_TYPE_GROUP && orgData.space_id) {
        ZERuv.shared.channelSpaceMap.set(spaceMapKeyOf(channel), orgData.space_id);
        if (shouldSkipChannelForSpace(channel)) {
          list.removeConversation(channel);
          list.removeThreadsOfParent(channel.channelID);
          return;
        }
      }

      const listed = list.findConversation(channel);
      if (listed) show(listed.conversation);
      else if (channel.channelType === CHANNEL_TYPE_GROUP) admitGroup(channel);
    },
  };
}
