/*
 * Shows a GIF message as a single picture without a bubble, limited to 150 by 150 pixels. It
 * passes no click handler, so the picture opens no viewer.
 */
import type { CellProps } from '../contracts';
import { resolveFileUrl } from '../files/fileUrls';
import { MessageBase } from '../frame/MessageBase';
import type { GifContent } from './gifContent';
import { SingleImage } from './SingleImage';

const LARGEST = { width: 150, height: 150 };

export function GifCell({ message, context }: CellProps) {
  const { url, width, height, conversationDigest } = message.content as GifContent;
  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <SingleImage src={resolveFileUrl(url)} width={width} height={height} alt={conversationDigest} limit={LARGEST} />
    </MessageBase>
  );
}
