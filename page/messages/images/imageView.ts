import { resolveFileUrl } from '../files/fileUrls';
import type { Size } from './fitSize';
import type { ImageContent } from './imageContent';
import { getImageMessageImages, type MessageImage } from './messageImages';

/** Several pictures of one message stand side by side. */
export const ONE_OF_SEVERAL: Size = { width: 264, height: 128 };

/** The pictures of a message with the address to draw each from: the stored one, else the local one. */
export function shownImagesOf(content: ImageContent): (MessageImage & { src: string })[] {
  return getImageMessageImages(content).map((image) => ({
    ...image,
    src: image.url ? resolveFileUrl(image.url) : (content.imgData ?? ''),
  }));
}
