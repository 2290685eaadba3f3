import { ZERuv } from '@/framework/app/ZERuv';
import { debounce } from '@/framework/timing/debounce';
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
import { Channel, type ChannelInfo, ConversationAction, type ImConversation, lastSeqOf } from '@/imClient/records';
import type { ConversationList } from './conversationList';
import { maskPreview } from './conversationRules';
import { createOwnedChannelInfoFetcher } from './ownedChannelInfoFetcher';

/** Several chats may come back at once, as with a message to many groups. */
const LIST_PAUSE_MS = 300;

/** Keep the list in step with the IM client between two syncs, while the gate holds. `syncNext` asks for another. */
export function createConversationRealtimeHandlers(
  im: ImClient,
  list: ConversationList,
  gate: () => boolean,
  syncNext: () => void,
) {
  const manager = im.conversationManager;
  const fetchChannelInfo = createOwnedChannelInfoFetcher(im, gate);
  const learning = new Set<string>();
  /** They came into the list without the service's word, which alone tells of their draft and pin. */
  const unfamiliar = new WeakSet<ImConversation>();
  const askForList = debounce(syncNext, LIST_PAUSE_MS);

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
    if (!list.findConversation(conversation.channel)) unfamiliar.add(conversation);
    maskPreview(conversation);
    list.showConversation(conversation);
    const lastSeq = lastSeqOf(conversation);
    // With its first message a chat has neither, and a first list is about to tell of all.
    if (lastSeq > 0 && unfamiliar.delete(conversation) && lastSeq > 1 && !list.loading) askForList();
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

  /** With its threads, whoever has found out its space, or that the user is a guest there. */
  function admitGroup(group: ChannelRef): void {
    if (shouldSkipChannelForSpace(group)) return;
    for (const conversation of manager.conversations) {
      const { channel } = conversation;
      const isOfGroup = owningGroupOf(channel)?.channelID === group.channelID;
      if (isOfGroup && !list.findConversation(channel)) show(conversation);
    }
  }

  return {
    stop: askForList.cancel,

    conversationListener(conversation: ImConversation, action: ConversationAction): void {
      if (!gate()) return;
      const { channel } = conversation;
      if (action === ConversationAction.remove) {
        list.removeConversation(channel);
        return;
      }
      // What is listed gets its information with the next list.
      const isOutdated = im.channelManager.isOutdated(channel) && !list.findConversation(channel);
      if (!conversation.channelInfo || isOutdated) fetchOrWarn(channel).catch(() => {});
      onChange(conversation, action === ConversationAction.add);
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

    memberListener(channel: ChannelRef): void {
      if (gate() && channel.channelType === CHANNEL_TYPE_GROUP) admitGroup(channel);
    },
  };
}
