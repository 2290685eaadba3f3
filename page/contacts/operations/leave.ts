// The ways to be rid of a conversation or of its history.
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { forgetHistory } from '@/im/conversation/clearChannelMessages';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { pageScope } from '@/im/model/imScope';
import { toldToOwnWindows } from '@/im/services/unreadConversationSync';
import { type Channel, type ImConversation, lastSeqOf } from '@/imClient/records';
import { trackedChannel } from './settingOperations';

/** What is written during the request is not part of what the user wanted to be rid of. */
export async function clearChannelSettingMessages(channel: Channel): Promise<void> {
  const upToSeq = await lastSeqToClear(channel, currentImRuntime().conversationManager.findConversation(channel));
  const cleared = { channelID: channel.channelID, channelType: channel.channelType, upToSeq };
  const clearing = ZERuv.conversationProvider?.clearConversationMessages({
    channel,
    lastMessage: { messageSeq: upToSeq },
  });
  await toldToOwnWindows(Promise.resolve(clearing), { cleared });
  Zoz.shared.track('conversation_cleared', trackedChannel(channel));
  forgetHistory(cleared, pageScope);
  const mentions = currentImRuntime().reminderManager.doneUpTo(channel, upToSeq);
  mentions.catch((failure) => console.warn('[ChannelSetting] finishing cleared reminders failed:', failure));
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
