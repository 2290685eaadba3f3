import { ZERuv } from '@/framework/app/ZERuv';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { threadStatusOf } from '@/im/model/quietChannels';
import { isSpaceUnknown, shouldSkipChannelForSpace, shouldSkipConversationForSpace } from '@/im/model/spaceRules';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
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
import { maskPreview } from './conversationRules';
import { createOwnedChannelInfoFetcher } from './ownedChannelInfoFetcher';

/** As much of the conversation store as the handlers work on. */
interface ConversationList {
  readonly sdk: ImClient;
  readonly lastThreadStatusByChannel: Map<string, unknown>;
  conversations: readonly ConversationWrap[];
  findConversation(channel: ChannelRef): ConversationWrap | undefined;
  removeConversation(channel: ChannelRef): void;
  removeThreadsOfParent(groupNo: string): void;
  sortConversations(): unknown;
  publish(change: 'data'): void;
}

/** Keeps the store's list in step with the IM client between two syncs. Call them only while the gate holds. */
export function createConversationRealtimeHandlers(store: ConversationList, gate: () => boolean) {
  const manager = store.sdk.conversationManager;
  const fetchChannelInfo = createOwnedChannelInfoFetcher(store.sdk, gate);
  const learning = new Set<string>();

  async function fetchOrWarn(channel: Channel): Promise<void> {
    try {
      await fetchChannelInfo(channel);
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
      if (gate() && isSpaceUnknown(group)) await fetchOrWarn(group);
    };
    await insist(systemClock, ask).catch(() => {});
    learning.delete(key);
    if (gate()) admitGroup(group);
  }

  /** Always in a new wrapper: records change in place, so the wrapper's identity is what tells a row to redraw. */
  function show(conversation: ImConversation): void {
    maskPreview(conversation);
    const wrap = new ConversationWrap(conversation);
    const index = store.conversations.findIndex((listed) => listed.isEqual(wrap));
    store.conversations = index < 0 ? [wrap, ...store.conversations] : store.conversations.with(index, wrap);
    store.sortConversations();
    store.publish('data');
  }

  /** A conversation that began or has changed. */
  function onChange(conversation: ImConversation, isNew: boolean): void {
    const { channel, extra } = conversation;
    const listed = store.findConversation(channel);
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

  function noteStatusOfUnlistedThread(info: ChannelInfo): void {
    const statuses = store.lastThreadStatusByChannel;
    const { channelID } = info.channel;
    if (statuses.has(channelID) && statuses.get(channelID) === threadStatusOf(info)) return;
    statuses.set(channelID, threadStatusOf(info));
    store.publish('data');
  }

  /** Whoever has found out its space. */
  function admitGroup(group: ChannelRef): void {
    const conversation = manager.findConversation(group);
    if (conversation && !store.findConversation(group) && !shouldSkipChannelForSpace(group)) show(conversation);
  }

  return {
    conversationListener(conversation: ImConversation, action: ConversationAction): void {
      const { channel } = conversation;
      if (!conversation.channelInfo) fetchOrWarn(channel).catch(() => {});
      if (action === ConversationAction.remove) store.removeConversation(channel);
      else onChange(conversation, action === ConversationAction.add);
    },

    channelListener(info: ChannelInfo): void {
      const { channel, orgData } = info;
      const contextIsCurrent = captureCurrentImConversationSyncContext();
      const isCurrent = () => gate() && contextIsCurrent();

      if (channel.channelType === CHANNEL_TYPE_GROUP && orgData.space_id) {
        ZERuv.shared.channelSpaceMap.set(spaceMapKeyOf(channel), orgData.space_id);
        if (shouldSkipChannelForSpace(channel)) {
          store.removeConversation(channel);
          if (isCurrent()) store.removeThreadsOfParent(channel.channelID);
          return;
        }
      }

      const listed = store.findConversation(channel);
      if (listed) {
        show(listed.conversation);
      } else if (channel.channelType === CHANNEL_TYPE_THREAD) {
        noteStatusOfUnlistedThread(info);
      } else if (channel.channelType === CHANNEL_TYPE_GROUP) {
        admitGroup(channel);
      }
    },
  };
}
