// What a page that shows something of a message, outside of its chat, has to hear of it.
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { SyncMessageOptions } from '@/im/model/messagePaging';
import type { ChannelRef } from '@/imClient/channelIds';
import { ConnectStatus } from '@/imClient/connectManager';
import { textOf } from '@/imClient/contents';
import { PullMode } from '@/imClient/frames';
import type { Unsubscribe } from '@/imClient/listeners';
import type { PreviewFile } from '@/messages/files/previewFile';

const LISTED_AS_FILES: number[] = [
  MessageContentTypeConst.image,
  MessageContentTypeConst.smallVideo,
  MessageContentTypeConst.file,
];

/** Tells of every message that is recalled, or that the user deletes here, in whichever conversation. */
export function onMessageGone(listener: (messageId: string) => void): Unsubscribe {
  const stopRecalls = currentImRuntime().chatManager.addCommandListener(({ content: { cmd, param } }) => {
    if (cmd === 'messageRevoke') listener(textOf(param.message_id));
  });
  const stopDeletions = ZERuv.shared.addMessageDeleteListener(({ messageID }) => messageID && listener(messageID));
  return () => {
    stopRecalls();
    stopDeletions();
  };
}

/** Tells where a message has been edited, and by whom, who is always its sender. */
export function onMessageEdited(listener: (channelId: string, uid: string) => void): Unsubscribe {
  return currentImRuntime().chatManager.addCommandListener(({ content: { cmd }, channel, fromUID }) => {
    if (cmd === 'syncMessageExtra') listener(channel.channelID, fromUID);
  });
}

/** The socket replays nothing, so whatever came while it was closed has to be asked for. */
export function onReconnected(listener: () => void): Unsubscribe {
  return currentImRuntime().connectManager.addConnectStatusListener((status) => {
    if (status === ConnectStatus.connected) listener();
  });
}

/** Tells of each file, picture or video that is stored in a conversation, whoever has sent it. */
export function onFileStored(channel: ChannelRef, listener: () => void): Unsubscribe {
  const { conversationManager } = currentImRuntime();
  let newest = conversationManager.findConversation(channel)?.lastMessage?.messageID;
  return conversationManager.addConversationListener((conversation) => {
    const { lastMessage } = conversation;
    if (!lastMessage?.messageSeq || lastMessage.messageID === newest || !conversation.channel.isEqual(channel)) return;
    newest = lastMessage.messageID;
    if (LISTED_AS_FILES.includes(lastMessage.contentType)) listener();
  });
}

/** Calls back once the message of a file no longer exists, also when that happened without a connection. */
export function onFileGone(file: PreviewFile, listener: () => void): Unsubscribe {
  const { messageId, messageSeq, sourceChannelId: channelID, sourceChannelType: channelType } = file;
  if (!messageId) return () => {};
  let isWatched = true;

  async function lookAgain() {
    if (!messageSeq || !channelID || !channelType) return;
    const options = new SyncMessageOptions({ startMessageSeq: messageSeq, pullMode: PullMode.down, limit: 1 });
    const found = await ZERuv.conversationProvider?.syncMessages({ channelID, channelType }, options).catch(() => []);
    const message = found?.find(({ messageID }) => messageID === messageId);
    if (isWatched && (message?.isDeleted || message?.remoteExtra.revoke)) listener();
  }

  const stops = [onMessageGone((id) => id === messageId && listener()), onReconnected(lookAgain)];
  return () => {
    isWatched = false;
    for (const stop of stops) stop();
  };
}
