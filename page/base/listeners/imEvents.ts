import { composeRecoveryKey } from '@/conversation/recovery/composeKey';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { isRealnameVerified } from '@/framework/people/displayName';
import { t } from '@/framework/text/i18n';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import type { MessageAttentionSession } from '@/im/services/readAttention';
import { TypingManager } from '@/im/services/typingManager';
import { canBeRead } from '@/im/upload/upload';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf, UploadContent } from '@/imClient/contents';
import { type MessageTask, TaskStatus } from '@/imClient/messageTask';
import { type ChannelInfo, type Message, MessageStatus } from '@/imClient/records';
import { scheduleMessageAttention } from '../alerts/attention';
import { recordIncomingSpaceUnread } from '../unread/incomingSpaceUnread';
import { inBackground, refetchChannelInfo, resyncMembers } from './backgroundWork';

export function onMessage(message: Message, session: MessageAttentionSession): void {
  const { channel, contentType } = message;
  inBackground('count for another space', recordIncomingSpaceUnread(message));
  if (!message.send && TypingManager.shared.hasTyping(channel)) TypingManager.shared.removeTyping(channel);

  const { channelUpdate, addMembers, removeMembers } = MessageContentTypeConst;
  const changesMembers = contentType === addMembers || contentType === removeMembers;
  if (changesMembers) void resyncMembers(channel);
  // Whether a group is external depends on who is in it.
  if (contentType === channelUpdate || changesMembers) refetchChannelInfo(channel);
  scheduleMessageAttention(message, session);
}

/** The login session follows the user's own profile. */
export function onChannelInfo({ channel, title, orgData }: ChannelInfo): void {
  const { loginInfo } = ZERuv;
  if (channel.channelType !== CHANNEL_TYPE_PERSON || channel.channelID !== loginInfo.uid) return;
  loginInfo.name = title;
  // A record without the field says nothing about it.
  if (orgData.short_no !== undefined) loginInfo.shortNo = textOf(orgData.short_no);
  if (typeof orgData.sex === 'number') loginInfo.sex = orgData.sex;
  const { realname_verified } = orgData;
  if (realname_verified !== undefined) {
    loginInfo.realnameVerified = isRealnameVerified({ realname_verified });
    loginInfo.realName = (loginInfo.realnameVerified && textOf(orgData.real_name)) || undefined;
  }
  loginInfo.save();
}

/** Tells the open conversation that a message of its queue has failed with its upload. */
export function onUploadTask({ status, message }: MessageTask): void {
  if (status !== TaskStatus.failed && status !== TaskStatus.cancelled) return;
  if (status === TaskStatus.failed) void tellUnreadableFile(message);
  const queued = sendQueueOf(currentImRuntime()).find(message.clientMsgNo);
  if (!queued) return;
  queued.status = MessageStatus.failed;
  ZERuv.mittBus.emit('task-upload-failed', { channelKey: message.channel.getChannelKey() });
}

/** No further try can help, so the row's offer to send it again isn't enough. */
async function tellUnreadableFile({ content, channel }: Message): Promise<void> {
  const file = content instanceof UploadContent && content.file;
  if (!file || (await canBeRead(file))) return;
  // The same deed as sending it from the composer, so that the notice goes once the file is sent anew.
  const complain = beginDeed('base.conversation.upload.fileSendFailed', `${composeRecoveryKey(channel)} ${file.name}`);
  complain(t('base.conversation.upload.fileUnreadable', { values: { name: file.name } }));
}
