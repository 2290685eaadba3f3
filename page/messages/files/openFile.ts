import { bus } from '@/framework/app/bus';
import { getExtension } from '@/framework/format/files';
import { t } from '@/framework/text/i18n';
import type { Message } from '@/imClient/records';
import { FileContent } from './fileContent';
import { resolveSafeFileUrl } from './fileUrls';
import type { PreviewFile } from './previewFile';

/** Asks the chat page to show the message's file. One without a safe address is not shown. */
export function previewFileMessage({ content, channel, messageID, messageSeq, fromUID }: Message): void {
  if (!(content instanceof FileContent)) return;
  const file: PreviewFile = {
    url: resolveSafeFileUrl(content),
    sourceUrl: content.url || content.remoteUrl,
    name: content.name || t('base.messageFile.unknownFile'),
    extension: getExtension(content.extension, content.name),
    size: content.size,
    messageId: messageID,
    fromUID,
    conversationDigest: content.conversationDigest,
    // A message of a forwarded history has no place in any conversation.
    ...(channel.channelID && {
      sourceChannelId: channel.channelID,
      sourceChannelType: channel.channelType,
      messageSeq,
      attachmentIndex: 0,
    }),
  };
  if (file.url) bus.emit('vz:file-preview', file);
}
