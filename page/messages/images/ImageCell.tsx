/*
 * Draws an image message: its pictures, the state of their transfer, and the caption. The upload
 * and the message's status are reduced to one transfer state, which also carries the two ways to
 * retry. A click goes to the surrounding gallery if there is one, otherwise to a viewer that the
 * cell opens itself. While the conversation is in edit mode, pictures don't open.
 */
import { use, useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { Caption } from '../cards/MessageCard';
import type { CellProps } from '../contracts';
import { restartUpload, useUpload } from '../files/upload';
import { MessageBase } from '../frame/MessageBase';
import { ImageGalleryContext, ImagePreviewLightbox } from './gallery';
import { imageGalleryKey, slideOf } from './galleryImages';
import type { ImageContent } from './imageContent';
import { ONE_OF_SEVERAL, shownImagesOf } from './imageView';
import { MessageImages } from './MessageImages';
import { getImageTransferState } from './transferState';

export function ImageCell({ message, context }: CellProps) {
  const gallery = use(ImageGalleryContext);
  // Undefined means closed. 0 is the first picture, so this must be compared with undefined and
  // not tested for truth.
  const [ownViewerAt, setOwnViewerAt] = useState<number>();
  const content = message.content as ImageContent;
  const images = shownImagesOf(content);

  const transferState = getImageTransferState({
    file: content.file,
    hasRemoteUrl: content.isStored,
    messageStatus: message.status,
    upload: useUpload(message),
    onUploadRetry() {
      const complain = beginDeed('base.message.uploadTaskExpired');
      // A false result means that there was no upload to take up again, and the user is told so.
      if (!restartUpload(message)) complain(undefined, { tone: 'warning' });
    },
    // The conversation reports a failure itself.
    onMessageRetry: () => void context.resendMessage(message.message).catch(() => undefined),
  });

  function open(index: number) {
    // The gallery finds the picture by a key made of message and index, whereas the cell's own
    // viewer needs just the index.
    if (gallery) gallery.openImage(imageGalleryKey(message, index));
    else setOwnViewerAt(index);
  }

  return (
    <MessageBase message={message} context={context} hiddeBubble ownRetry>
      <MessageImages
        images={images}
        limit={images.length > 1 ? ONE_OF_SEVERAL : undefined}
        transferState={transferState}
        onOpen={context.editOn() ? undefined : open}
      />
      <Caption>{content.caption}</Caption>
      {ownViewerAt !== undefined && (
        <ImagePreviewLightbox
          slides={images.map((image) => slideOf(image, image.src))}
          index={ownViewerAt}
          filename={content.name}
          onView={setOwnViewerAt}
          onClose={() => setOwnViewerAt(undefined)}
        />
      )}
    </MessageBase>
  );
}
