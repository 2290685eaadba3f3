// What a page that shows something of a message, outside of its chat, has to hear of it.
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { SyncMessageOptions } from '@/im/model/messagePaging';
import { type ChannelRef, channelKeyOf } from '@/imClient/channelIds';
import { ConnectStatus } from '@/imClient/connectManager';
import { textOf } from '@/imClient/contents';
import { MessageReasonCode, PullMode } from '@/imClient/frames';
import type { Unsubscribe } from '@/imClient/listeners';
import type { PreviewFile } from '@/messages/files/previewFile';

const LISTED_AS_FILES: number[] = [
  MessageContentTypeConst.image,
  MessageContentTypeConst.smallVideo,
  MessageContentTypeConst.file,
  // Pictures that were sent together with a text.
  MessageContentTypeConst.richText,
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
  const im = currentImRuntime();
  const isListed = ({ contentType }: { contentType: number }) => LISTED_AS_FILES.includes(contentType);
  // By client message number. The user's own are stored only once that is acknowledged.
  const sent = new Set(
    (sendQueueOf(im).get(channelKeyOf(channel)) ?? []).filter(isListed).map(({ clientMsgNo }) => clientMsgNo),
  );
  const stops = [
    im.chatManager.addMessageListener((message) => {
      if (!message.channel.isEqual(channel) || !isListed(message)) return;
      if (message.messageSeq > 0) listener();
      else sent.add(message.clientMsgNo);
    }),
    im.chatManager.addMessageStatusListener(({ clientMsgNo, reasonCode }) => {
      if (reasonCode === MessageReasonCode.reasonSuccess && sent.delete(clientMsgNo)) listener();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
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
