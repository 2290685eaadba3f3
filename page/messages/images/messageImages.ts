import { nameOf, textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import { numericOf, recordOf } from '../payload';

export interface MessageImage {
  /** The picture's place in its message; in a rich text, that of its block. */
  imageIndex: number;
  url: string;
  /** Pixels; 0 when unknown. */
  width: number;
  height: number;
  filename?: string;
}

/** The pictures of an image message, read from its content or from its payload. */
export function getImageMessageImages(content: unknown): MessageImage[] {
  const { images } = recordOf(content);
  return (Array.isArray(images) && images.length > 0 ? images : [content]).map(readImage);
}

export function getRichTextMessageImages(content: unknown): MessageImage[] {
  const blocks = recordOf(content).content;
  if (!Array.isArray(blocks)) return [];
  return blocks.flatMap((block: unknown, index) =>
    isJsonObject(block) && block.type === 'image' && textOf(block.url).trim() ? [readImage(block, index)] : [],
  );
}

function readImage(entry: unknown, imageIndex: number): MessageImage {
  const { url, remoteUrl, width, height, name } = recordOf(entry);
  return {
    imageIndex,
    url: textOf(url).trim() ? textOf(url) : textOf(remoteUrl),
    width: Math.max(numericOf(width), 0),
    height: Math.max(numericOf(height), 0),
    filename: nameOf(name) || undefined,
  };
}
