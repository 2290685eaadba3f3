/*
 * Draws the rows of text and rich text messages. Both cells hand their body to `TextRow`, which
 * puts the quotation of an answered message above it and passes the row's remaining props to
 * `MessageRow`. Clicks on names, quotations and images lead back to the conversation's context or
 * to the image gallery.
 */
import { type MouseEventHandler, use } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import type { CellProps } from '../contracts';
import { ImageGalleryContext } from '../images/gallery';
import { imageGalleryKey } from '../images/galleryImages';
import { ReactionSlot } from '../reactions/ReactionSlot';
import { MessageRow, type MessageRowProps } from '../row/MessageRow';
import { MessageText } from './MessageText';
import { MixedContent } from './MixedContent';
import { ReplyBlock } from './ReplyBlock';
import { RichTextContent } from './richTextContent';

export function TextCell({ message, context }: CellProps) {
  return (
    <TextRow
      message={message}
      context={context}
      footer={<ReactionSlot message={message.message} channel={context.channel()} />}
    >
      <MessageText message={message} onMentionClick={(uid) => context.showUser(uid)} />
    </TextRow>
  );
}

export function RichTextCell({ message, context }: CellProps) {
  // Without a gallery the preview answers false. While `editOn` holds it answers true and opens
  // nothing, so the click counts as dealt with.
  const gallery = use(ImageGalleryContext);
  // The edited content comes first, but only if it is a rich text; otherwise the one that was sent
  // is shown. If neither is, the row has no body.
  const content = [getEffectiveContent(message), message.content].find((each) => each instanceof RichTextContent);
  return (
    <TextRow message={message} context={context}>
      {content && (
        <MixedContent
          content={content}
          onMentionClick={(uid) => context.showUser(uid)}
          onImagePreview={(index) => context.editOn() || Boolean(gallery?.openImage(imageGalleryKey(message, index)))}
        />
      )}
    </TextRow>
  );
}

/** An edit changes the text only, so the quote is always that of the message as it was sent. */
export function TextRow({ children, ...row }: MessageRowProps) {
  const { message, context } = row;
  const { reply } = message.content;
  // A reply without a sequence number, or with 0, can't be located. It gets no handler, which also
  // disables the button in the quotation.
  return (
    <MessageRow {...row} onBodyClick={convoyPreviewClickHandler(context)}>
      {reply && (
        <ReplyBlock
          reply={reply}
          chat={message.channel}
          onClick={reply.messageSeq ? () => context.locateMessage(reply.messageSeq) : undefined}
        />
      )}
      {children}
    </MessageRow>
  );
}

/** A feature that previews issue links may take the clicks on them, where the conversation has a place for it. */
function convoyPreviewClickHandler(context: CellProps['context']): MouseEventHandler | undefined {
  // The method is handed on by itself and would lose its `this` without `bind`. If the context has
  // none, the endpoint isn't invoked and the row gets no handler.
  const open = context.openWebhookPreview?.bind(context);
  return open && ZERuv.endpointManager.invoke<MouseEventHandler>(EndpointID.convoyPreviewClickHandler, open);
}
