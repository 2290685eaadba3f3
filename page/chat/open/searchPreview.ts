// A search hit as a file to preview. Its addresses are the sender's, so only what resolves to a safe one is taken.
import { getExtension } from '@/framework/format/files';
import { t } from '@/framework/text/i18n';
import type { ChannelRef } from '@/imClient/channelIds';
import { resolveFileUrl } from '@/messages/files/fileUrls';
import type { PreviewFile } from '@/messages/files/previewFile';

interface Hit {
  channelId?: string;
  channelType?: number;
  messageId?: string;
  messageSeq?: number;
  senderUid?: string;
}

interface Stored {
  name?: string;
  url?: string;
  previewUrl?: string;
  downloadUrl?: string;
}

export interface FileHit extends Hit {
  file?: Stored & { extension?: string; size?: number };
}

export interface MediaHit extends Hit {
  kind: string;
  media?: Stored & { thumbUrl?: string; inlineThumbUrl?: string; width?: number; height?: number; duration?: number };
}

/** Nothing for a hit without a file; a record with an empty `url` when it has no usable address. */
export function previewOfFileHit(hit: FileHit, channel: ChannelRef): PreviewFile | undefined {
  const { file } = hit;
  if (!file) return undefined;
  const name = file.name || t('base.conversation.file.unknown');
  // `url` takes the first usable address, with the one meant for previews ahead. `downloadUrl`
  // takes no substitute and is undefined without an address of its own.
  return {
    ...sourceOf(hit, channel),
    url: firstSafe(file.previewUrl, file.downloadUrl, file.url),
    downloadUrl: firstSafe(file.downloadUrl) || undefined,
    name,
    extension: getExtension(file.extension, name),
    size: file.size,
  };
}

export function previewOfMediaHit(hit: MediaHit, channel: ChannelRef): PreviewFile | undefined {
  const { kind, media } = hit;
  // Other kinds have no preview, even when they carry media.
  if (!media || (kind !== 'image' && kind !== 'video')) return undefined;
  // A thumbnail can stand in for an image but not for a video. A video with nothing else gets an
  // empty `url` and keeps the thumbnail as its poster.
  const url = firstSafe(media.previewUrl, media.url, media.downloadUrl, kind === 'image' ? media.thumbUrl : undefined);
  const fileName = url.split(/[?#]/)[0]?.split('/').at(-1);
  const extension = getExtension(kind === 'video' ? 'mp4' : 'jpg', fileName);
  return {
    ...sourceOf(hit, channel),
    url,
    name: media.name || `${kind}-${hit.messageSeq || hit.messageId || 'preview'}.${extension}`,
    extension,
    category: kind,
    posterUrl: firstSafe(media.thumbUrl, media.inlineThumbUrl) || undefined,
    width: media.width,
    height: media.height,
    duration: media.duration,
  };
}

/**
 * Each address is resolved before the choice, so one that resolves to nothing does not hide a
 * usable one after it.
 */
function firstSafe(...addresses: (string | undefined)[]): string {
  return addresses.map(resolveFileUrl).find(Boolean) ?? '';
}

/**
 * The hit's own channel wins. The searched channel fills in for a missing ID or type, and also for
 * an empty ID or a type of 0.
 */
function sourceOf(hit: Hit, channel: ChannelRef) {
  return {
    sourceChannelId: hit.channelId || channel.channelID,
    sourceChannelType: hit.channelType || channel.channelType,
    messageId: hit.messageId,
    messageSeq: hit.messageSeq,
    fromUID: hit.senderUid,
    attachmentIndex: 0,
  };
}
