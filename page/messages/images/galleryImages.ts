/*
 * Turns a list of messages into the flat, ordered list of pictures that a viewer can page through.
 * For each message, `imagesOf` decides whether its content may be shown and reads its pictures,
 * `hasArrived` holds back what is still being sent, and `slideOf` shapes what remains. Whoever
 * wants to open one of these pictures has to build its key with `imageGalleryKey` from the same
 * sender, id and picture index, and from the same position where the message has no id.
 */
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { Examined } from '@/framework/pictures/lookAtPicture';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { isFlameContent } from '@/im/message/flame';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { TaskStatus } from '@/imClient/messageTask';
import { type Message, MessageStatus } from '@/imClient/records';
import { resolveFileUrl } from '../files/fileUrls';
import { getImageMessageImages, getRichTextMessageImages, type MessageImage } from './messageImages';

export interface ImageSlide {
  src: string;
  alt?: string;
  filename?: string;
  width?: number;
  height?: number;
}

/** Its `src` is where the viewer's element finds the picture. */
export interface DrawnSlide extends ImageSlide {
  address: string;
  picture?: Examined;
}

export interface GalleryImage extends ImageSlide {
  key: string;
}

/** A record or its wrapper. */
type ListedMessage = Pick<
  Message,
  'fromUID' | 'clientMsgNo' | 'messageID' | 'content' | 'remoteExtra' | 'status' | 'isDeleted'
>;

interface CollectOptions {
  /** The messages of a forwarded history, which may lack an id and are never on their way. */
  forwarded?: boolean;
  resolveUrl?: (url: string) => string;
  getUploadStatus?: (clientMsgNo: string) => TaskStatus | undefined;
}

/** The position stands in for the id that a forwarded message may lack. */
export function imageGalleryKey(message: ListedMessage, imageIndex: number, position?: number): string {
  // An empty string falls through as well, hence `||`. A message with neither id needs the
  // position, or its key would end in `position:undefined` like that of its neighbours.
  const id = message.clientMsgNo || message.messageID || `position:${position}`;
  // The sender is part of the key, so two people whose messages carry the same number don't
  // collide.
  return JSON.stringify([message.fromUID, id, imageIndex]);
}

/** The pictures that the viewer walks through, in the order of their messages. */
export function collectGalleryImages(messages: readonly ListedMessage[], options: CollectOptions = {}): GalleryImage[] {
  const { forwarded = false, resolveUrl = resolveFileUrl, getUploadStatus = uploadStatusOf } = options;
  const gallery = new Map<string, GalleryImage>();
  messages.forEach((message, position) => {
    const images = imagesOf(message);
    if (images.length === 0 || !(forwarded || hasArrived(message, getUploadStatus))) return;
    for (const image of images) {
      const key = imageGalleryKey(message, image.imageIndex, position);
      // Blank, `data:` and `blob:` addresses are left out before they are resolved, whatever their
      // case or leading spaces: ' BLOB:x' goes too.
      const src = /^\s*($|data:|blob:)/i.test(image.url) ? '' : resolveUrl(image.url);
      // The first picture under a key wins, and the map keeps the order of insertion.
      if (src && !gallery.has(key)) gallery.set(key, { key, ...slideOf(image, src) });
    }
  });
  return [...gallery.values()];
}

export function slideOf({ filename, width, height }: MessageImage, src: string): ImageSlide {
  // A size is passed on whole or not at all: 40 by 0 gives neither field.
  return { src, alt: '', filename, ...(width > 0 && height > 0 && { width, height }) };
}

function imagesOf({ content, remoteExtra, isDeleted }: ListedMessage): MessageImage[] {
  if (remoteExtra.revoke || isDeleted || isFlameContent(content)) return [];
  if (content.contentType === MessageContentTypeConst.image) return getImageMessageImages(content);
  if (content.contentType !== MessageContentTypeConst.richText) return [];
  return getRichTextMessageImages(getEffectiveContent({ content, remoteExtra }));
}

function hasArrived({ clientMsgNo, messageID, status }: ListedMessage, uploadStatus: typeof uploadStatusOf): boolean {
  if (!(clientMsgNo || messageID) || status !== MessageStatus.normal) return false;
  // No upload task counts as success, so a message without one passes on its status alone.
  return (uploadStatus(clientMsgNo) ?? TaskStatus.success) === TaskStatus.success;
}

function uploadStatusOf(clientMsgNo: string): TaskStatus | undefined {
  return currentImRuntime().taskManager.taskMap.get(clientMsgNo)?.status;
}
