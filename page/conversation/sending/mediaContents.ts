// Each of these asks the service before anything shows in the list, so that a refused file returns to the composer.
import { getExtension } from '@/framework/format/files';
import { isSafeUrl } from '@/framework/format/security';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { pageSourceScope } from '@/im/sources/sourceScope';
import { getUploadCredentials, MissingCredentialsError, uploadFile } from '@/im/upload/mediaUploadTask';
import { isUnanswered } from '@/im/upload/untilAnswered';
import { canBeRead, type Upload } from '@/im/upload/upload';
import type { ChannelRef } from '@/imClient/channelIds';
import { FileContent } from '@/messages/files/fileContent';
import { ImageContent } from '@/messages/images/imageContent';
import { makeImageBlock, type RichTextBlock } from '@/messages/text/richTextContent';
import { isImageFile } from '../composer/parts/fileKinds';
import { readImagePreview, readLocalImageSize } from './localImage';
import { SendRefusal } from './sendFailure';

type Kind = 'image' | 'file';

/** A picture that cannot be decoded goes as a file, which its receivers can at least save. */
export async function prepareMediaContent(file: File, channel: ChannelRef): Promise<ImageContent | FileContent> {
  await refuseUnreadable(file);
  const size = isImageFile(file) ? await readLocalImageSize(file) : undefined;
  const upload = uploadOf(file, channel);
  await getUploadCredentials(upload, pageSourceScope).catch((error) => {
    // Without an answer it can as well wait in the chat, where its upload outlasts the outage.
    if (!isUnanswered(error)) return refuse(size ? 'image' : 'file', file, error);
  });
  if (!size) return new FileContent(file, file.name || 'unknown', upload.extension, file.size);

  const preview = await readImagePreview(file);
  return preview ? new ImageContent(file, preview, size.width, size.height) : failToRead(file);
}

/** A picture within rich text has no upload of its own to wait for, so it is stored before the message is sent. */
export async function uploadImageBlock(file: File, channel: ChannelRef): Promise<RichTextBlock> {
  await refuseUnreadable(file);
  const size = (await readLocalImageSize(file)) ?? failToRead(file);
  const url = await uploadFile(uploadOf(file, channel), pageSourceScope).catch((error) => refuse('image', file, error));
  if (!isSafeUrl(url)) await refuse('image', file, new Error('The service named an unsafe address'));
  return makeImageBlock({ url, ...size, size: file.size, name: file.name });
}

function uploadOf(file: File, channel: ChannelRef): Upload {
  const { signal } = new AbortController();
  return { file, channel, extension: getExtension('', file.name), signal, onProgress() {} };
}

async function refuse(kind: Kind, file: File, error: unknown): Promise<never> {
  console.warn('[Conversation] upload refused', error);
  await refuseUnreadable(file);
  const fallback =
    error instanceof MissingCredentialsError
      ? 'base.uploadCredentials.missingFields'
      : 'base.conversation.upload.failed';
  const message = extractErrorMsg(error) || t(fallback);
  throw new SendRefusal(t(`base.conversation.upload.${kind}Failed`, { values: { name: file.name, message } }));
}

/** It goes back to the composer even without a line, since no wait helps. */
async function refuseUnreadable(file: File): Promise<void> {
  if (await canBeRead(file)) return;
  throw new SendRefusal(t('base.conversation.upload.fileUnreadable', { values: { name: file.name } }));
}

function failToRead({ name }: File): never {
  throw new SendRefusal(t('base.conversation.upload.imageReadFailed', { values: { name } }));
}
