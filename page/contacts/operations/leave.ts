// The ways to be rid of a conversation or of its history.
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import {
  type Channel,
  ConversationAction,
  type ImConversation,
  lastSeqOf,
  setConversationUnread,
} from '@/imClient/records';
import { trackedChannel } from './settingOperations';

/** What is written during the request is not part of what the user wanted to be rid of. */
export async function clearChannelSettingMessages(channel: Channel): Promise<void> {
  const conversations = currentImRuntime().conversationManager;
  const provider = ZERuv.conversationProvider;
  const known = conversations.findConversation(channel);
  const upToSeq = await lastSeqToClear(channel, known);
  await provider?.clearConversationMessages({ channel, lastMessage: { messageSeq: upToSeq } });
  Zoz.shared.track('conversation_cleared', trackedChannel(channel));
  conversations.noteCleared(channel, upToSeq);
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

/**
 * The user's own messages that are only about to be acknowledged stay, and so does what came after them. Of a conversation
 * that was hidden from the list, nothing is known here, but it still has its history.
 */
async function lastSeqToClear(channel: Channel, known: ImConversation | undefined): Promise<number> {
  const im = currentImRuntime();
  const unsent = sendQueueOf(im).get(channel.getChannelKey()) ?? [];
  const knownSeq = lastSeqOf(known);
  if (knownSeq > 0 && unsent.length === 0) return knownSeq;

  const staying = new Set(unsent.map(({ clientMsgNo }) => clientMsgNo));
  // Also what is written during the request.
  const stop = im.chatManager.addMessageListener((message) => {
    if (channel.isEqual(message.channel)) staying.add(message.clientMsgNo);
  });
  const asked = ZERuv.conversationProvider?.syncMessages(channel) ?? Promise.resolve([]);
  const page = await asked.finally(stop);
  const firstToStay = page.find(
    ({ clientMsgNo, messageSeq }) => staying.has(clientMsgNo) || (knownSeq > 0 && messageSeq > knownSeq),
  );
  return firstToStay ? firstToStay.messageSeq - 1 : (page.at(-1)?.messageSeq ?? knownSeq);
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
