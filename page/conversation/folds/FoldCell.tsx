import { TypingContent } from '@/im/services/typingManager';
import { PlainTextContent } from '@/imClient/contents';
import type { CellProps } from '@/messages/contracts';
import { messageDigest } from '@/messages/digest/messageDigest';
import { MessageCell } from '@/messages/MessageCell';
import { MessageRow } from '@/messages/row/MessageRow';

/** In a session a text is drawn as anywhere else, with its menu and reactions. Other kinds shrink to their digest. */
export function FoldCell({ message, context }: CellProps) {
  const { content, revoke, streamOn } = message;
  if (revoke || streamOn || content instanceof PlainTextContent || content instanceof TypingContent) {
    return <MessageCell message={message} context={context} />;
  }
  return (
    <MessageRow message={message} context={context}>
      <p className="vz-fold__digest">{messageDigest(message.message)}</p>
    </MessageRow>
  );
}
