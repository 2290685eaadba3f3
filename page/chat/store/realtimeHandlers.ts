import { ZERuv } from '@/framework/app/ZERuv';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { threadStatusOf } from '@/im/model/quietChannels';
import { shouldSkipChannelForSpace, shouldSkipConversationForSpace } from '@/im/model/spaceRules';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { insist } from '@/im/services/insist';
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  hasSpacePrefix,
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
  readonly pendingSpaceConversations: Map<string, ImConversation>;
  readonly lastThreadStatusByChannel: Map<string, unknown>;
  conversations: readonly ConversationWrap[];
  findConversation(channel: ChannelRef): ConversationWrap | undefined;
  removeConversation(channel: ChannelRef): void;
  removeThreadsOfParent(groupNo: string): void;
  sortConversations(): unknown;
  publish(change: 'data' | 'update'): void;
}

/** Keeps the store's list in step with the IM client between two syncs. Call them only while the gate holds. */
export function createConversationRealtimeHandlers(store: ConversationList, gate: () => boolean) {
  const manager = store.sdk.conversationManager;
  const fetchChannelInfo = createOwnedChannelInfoFetcher(store.sdk, gate);
  const knowsSpaceOf = (group: ChannelRef) => ZERuv.shared.channelSpaceMap.has(spaceMapKeyOf(group));

  const learning = new Set<string>();

  async function fetchOrWarn(channel: Channel, what: string): Promise<void> {
    try {
      await fetchChannelInfo(channel);
    } catch (error) {
      console.warn(`[conversationRealtime] fetch ${what} failed`, error);
      throw error;
    }
  }

  /** What is listed depends on the answer, so a bad line doesn't end the attempt. */
  async function learnSpaceOf(group: Channel, what: string): Promise<void> {
    const key = spaceMapKeyOf(group);
    if (learning.has(key)) return;
    learning.add(key);
    const ask = async () => {
      if (gate() && !knowsSpaceOf(group)) await fetchOrWarn(group, what);
    };
    await insist(systemClock, ask).catch(() => {});
    learning.delete(key);
  }

  /** Always in a new wrapper: records change in place, so the wrapper's identity is what tells a row to redraw. */
  function list(conversation: ImConversation): void {
    maskPreview(conversation);
    const wrap = new ConversationWrap(conversation);
    const index = store.conversations.findIndex((listed) => listed.isEqual(wrap));
    store.conversations = index < 0 ? [wrap, ...store.conversations] : store.conversations.with(index, wrap);
  }

  /** The group waits until its channel information tells its space. */
  function park(conversation: ImConversation, what: string): void {
    store.pendingSpaceConversations.set(spaceMapKeyOf(conversation.channel), conversation);
    void learnSpaceOf(conversation.channel, what);
  }

  function learnSpaceOfThread(channel: Channel): void {
    const parent = channel.channelType === CHANNEL_TYPE_THREAD ? owningGroupOf(channel) : undefined;
    if (!parent || knowsSpaceOf(parent) || !ZERuv.shared.currentSpaceId) return;
    void learnSpaceOf(new Channel(parent.channelID, parent.channelType), 'parent channelInfo');
  }

  function onAdd(conversation: ImConversation): void {
    const { channel } = conversation;
    if (channel.channelType === CHANNEL_TYPE_GROUP && !knowsSpaceOf(channel)) {
      const spaceId = conversation.channelInfo?.orgData.space_id || conversation.extra.spaceId;
      if (spaceId) {
        ZERuv.shared.channelSpaceMap.set(spaceMapKeyOf(channel), spaceId);
      } else if (ZERuv.shared.currentSpaceId && !hasSpacePrefix(channel.channelID)) {
        park(conversation, 'pending channelInfo');
        return;
      }
    }
    learnSpaceOfThread(channel);
    if (shouldSkipConversationForSpace(conversation)) return;
    list(conversation);
    store.sortConversations();
    store.publish('data');
  }

  function onUpdate(conversation: ImConversation): void {
    const { channel, extra } = conversation;
    const listed = store.findConversation(channel);
    const isPerson = channel.channelType === CHANNEL_TYPE_PERSON;
    const hasUnknownSpace = channel.channelType === CHANNEL_TYPE_GROUP && !knowsSpaceOf(channel);
    if (hasUnknownSpace && !listed) {
      park(conversation, 'update channelInfo');
      return;
    }
    learnSpaceOfThread(channel);

    if (!hasUnknownSpace && shouldSkipConversationForSpace(conversation)) {
      // Nothing is left here of a chat that goes on in another space. Its row stays until the next sync.
      if (!listed || !isPerson) return;
      list(conversation);
      store.publish('data');
      return;
    }

    // A person who wrote in another space first is known to the IM client, so their first message here is no "add".
    if (listed || (isPerson && manager.findConversation(channel))) {
      if (channel.channelType === CHANNEL_TYPE_THREAD && listed?.extra.top === 1) extra.top = 1;
      list(conversation);
    }
    store.sortConversations();
    store.publish('update');
  }

  function noteStatusOfUnlistedThread(info: ChannelInfo): void {
    const statuses = store.lastThreadStatusByChannel;
    const { channelID } = info.channel;
    if (statuses.has(channelID) && statuses.get(channelID) === threadStatusOf(info)) return;
    statuses.set(channelID, threadStatusOf(info));
    store.publish('data');
  }

  function admitGroup(channel: Channel, isCurrent: () => boolean): void {
    const key = spaceMapKeyOf(channel);
    const known = manager.findConversation(channel);
    // A parked record is older than what a sync or a live message has given the IM client since.
    const candidate = known ?? store.pendingSpaceConversations.get(key);
    store.pendingSpaceConversations.delete(key);
    if (!candidate || shouldSkipChannelForSpace(channel)) return;

    if (!known) manager.conversations = [candidate, ...manager.conversations];
    list(candidate);
    store.sortConversations();
    store.publish('data');
    if (!known && isCurrent()) manager.notifyConversationListeners(candidate, ConversationAction.add);
  }

  return {
    conversationListener(conversation: ImConversation, action: ConversationAction): void {
      const { channel } = conversation;
      if (!conversation.channelInfo) fetchOrWarn(channel, 'channelInfo').catch(() => {});
      if (action === ConversationAction.add) {
        onAdd(conversation);
      } else if (action === ConversationAction.update) {
        onUpdate(conversation);
      } else {
        store.pendingSpaceConversations.delete(spaceMapKeyOf(channel));
        store.removeConversation(channel);
      }
    },

    channelListener(info: ChannelInfo): void {
      const { channel, orgData } = info;
      const contextIsCurrent = captureCurrentImConversationSyncContext();
      const isCurrent = () => gate() && contextIsCurrent();

      if (channel.channelType === CHANNEL_TYPE_GROUP && orgData.space_id) {
        ZERuv.shared.channelSpaceMap.set(spaceMapKeyOf(channel), orgData.space_id);
        if (shouldSkipChannelForSpace(channel)) {
          store.pendingSpaceConversations.delete(spaceMapKeyOf(channel));
          store.removeConversation(channel);
          if (isCurrent()) store.removeThreadsOfParent(channel.channelID);
          return;
        }
      }

      const listed = store.findConversation(channel);
      if (listed) {
        list(listed.conversation);
        store.sortConversations();
        store.publish('data');
      } else if (channel.channelType === CHANNEL_TYPE_THREAD) {
        noteStatusOfUnlistedThread(info);
      } else if (channel.channelType === CHANNEL_TYPE_GROUP) {
        admitGroup(channel, isCurrent);
      }
    },
  };
}
