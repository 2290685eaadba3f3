/*
 * Renders a sticker message as an ordinary message row whose picture repeats without end, and
 * names that picture for screen readers with the digest that the conversation list carries.
 */
import type { CellProps } from '../contracts';
import { MessageRow } from '../row/MessageRow';
import { StickerPicture } from './StickerPicture';
import type { LottieSticker } from './stickerContent';

export function LottieStickerCell({ message, context }: CellProps) {
  const { url, format, conversationDigest } = message.content as LottieSticker;
  return (
    <MessageRow message={message} context={context}>
      <div className="vz-sticker-body" role="img" aria-label={conversationDigest}>
        <StickerPicture path={url} format={format} loop />
      </div>
    </MessageRow>
  );
}
