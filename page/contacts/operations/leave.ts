// The ways to be rid of a conversation or of its history.
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { type Channel, ConversationAction, lastSeqOf, type Message, setConversationUnread } from '@/imClient/records';
import { trackedChannel } from './settingOperations';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Only the service can tell how the user's conversations stand now. */
    'conversations-outdated': undefined;
  }
}

/** What is written during the request is not part of what the user wanted to be rid of. */
export async function clearChannelSettingMessages(channel: Channel): Promise<void> {
  const conversations = currentImRuntime().conversationManager;
  const provider = ZERuv.conversationProvider;
  // One that was hidden from the list still has its history. Its record has gone, or begins with what is being sent.
  const known = conversations.findConversation(channel);
  const conversation = known && lastSeqOf(known) > 0 ? known : { channel, lastMessage: await lastStoredIn(channel) };
  const upToSeq = lastSeqOf(conversation);
  await provider?.clearConversationMessages(conversation);
  Zoz.shared.track('conversation_cleared', trackedChannel(channel));
  // A sync may have replaced the record during the request.
  const cleared = conversations.findConversation(channel);
  if (cleared && lastSeqOf(cleared) <= upToSeq) {
    // What the user is still sending comes after all that is gone.
    if (cleared.lastMessage?.messageSeq) cleared.lastMessage = undefined;
    cleared.lastStored = undefined;
    setConversationUnread(cleared, 0);
    conversations.notifyConversationListeners(cleared, ConversationAction.update);
  } else if (cleared?.unread) {
    // Some of the unread messages may be gone, and some are new.
    ZERuv.mittBus.emit('conversations-outdated');
  }
  ZERuv.endpointManager.invoke(EndpointID.clearChannelMessages, { ...channel, upToSeq });
}

/** Not the user's own that is only about to be acknowledged: that one stays. */
async function lastStoredIn(channel: Channel): Promise<Message | undefined> {
  const page = (await ZERuv.conversationProvider?.syncMessages(channel)) ?? [];
  const unsent = sendQueueOf(currentImRuntime()).get(channel.getChannelKey()) ?? [];
  return page.findLast(({ clientMsgNo }) => !unsent.some((message) => message.clientMsgNo === clientMsgNo));
}

export async function exitChannelSettingGroup(channel: Channel): Promise<void> {
  await ZERuv.dataSource.channelDataSource.exitChannel(channel);
  await dropConversation(channel, '[ChannelSetting] delete conversation after leaving failed:');
}

export async function leaveChannelSettingThread(channel: Channel, shortId: string): Promise<void> {
  await ZERuv.dataSource.channelDataSource.threadLeave(shortId);
  await dropConversation(channel, '[ChannelSetting] delete thread conversation after leaving failed:');
}

/** The user has left, so the conversation goes here even when the service keeps it. */
async function dropConversation(channel: Channel, failureNote: string): Promise<void> {
  Zoz.shared.track('conversation_left');
  await ZERuv.conversationProvider?.deleteConversation(channel).catch((failure) => console.warn(failureNote, failure));
  currentImRuntime().conversationManager.removeConversation(channel);
  if (ZERuv.shared.openChannel?.isEqual(channel)) {
    ZERuv.shared.openChannel = undefined;
    ZERuv.endpoints.closeConversation();
  }
  ZERuv.shared.notifyListener();
  ZERuv.mittBus.emit('sidebar-reload');
}
