import type { ComponentProps } from 'react';
import { MessageRemark } from '../frame/MessageBase';
import type { shownImagesOf } from './imageView';
import { SingleImage } from './SingleImage';

/** Each loads a file of its own, and one message has room for ten thousands. The viewer has the others. */
const MAX_DRAWN = 100;

interface MessageImagesProps extends Pick<ComponentProps<typeof SingleImage>, 'limit' | 'transferState'> {
  images: ReturnType<typeof shownImagesOf>;
  onOpen?: (imageIndex: number) => void;
}

export function MessageImages({ images, onOpen, ...look }: MessageImagesProps) {
  return (
    <div className="vz-msg-images">
      {images.slice(0, MAX_DRAWN).map(({ imageIndex, url, filename, ...image }) => (
        <SingleImage
          key={imageIndex}
          {...image}
          {...look}
          alt={filename}
          onClick={url && onOpen ? () => onOpen(imageIndex) : undefined}
        />
      ))}
      {images.length > MAX_DRAWN && <MessageRemark>{`+${images.length - MAX_DRAWN}`}</MessageRemark>}
    </div>
  );
}
