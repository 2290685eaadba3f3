import { memo, useEffect } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { i18n } from '@/framework/text/i18n';
import type { MessageWrap } from '@/im/message/messageWrap';
import type { CellProps } from '@/messages/contracts';
import { MessageCell } from '@/messages/MessageCell';
import { continuesRun } from '@/messages/row/getMessageRow';
import type { ConversationView } from '../ConversationView';
import { setLocated } from './locateMessage';
import { rowKeyOf } from './RowTable';

/** A message in the list. Its cell is drawn again only when something that it shows has changed. */
export function MessageItem({ view, message }: { view: ConversationView; message: MessageWrap }) {
  const { locateRemind, messageSeq } = message;
  useEffect(() => {
    if (locateRemind) view.highlights.endInTime(rowKeyOf(message), () => setLocated(view.vm, message, false));
  }, [locateRemind, message, view]);

  return (
    <div
      className={classNames('vz-message-item', locateRemind && 'vz-message-item--located')}
      data-locate-message-row
      data-message-seq={messageSeq || undefined}
    >
      <StillCell message={message} context={view} look={lookOf(view, message)} />
    </div>
  );
}

/** Everything that the row of a message shows, to be compared. */
export function lookOf(view: ConversationView, message: MessageWrap): string {
  return [
    message.revision,
    message.messageSeq,
    message.locateRemind,
    continuesRun(message) && !view.forceStandaloneMessage(message.message),
    view.editOn(),
    view.closure,
    view.isContextMenuOpen(message.message),
    view.getActivePreviewMessageId() === message.messageID,
    // Quotes, digests and times are worded while they are drawn.
    i18n.getLocale(),
    new Date().toDateString(),
  ].join();
}

/** `look` is only there to be compared: a message changes in place, and so does its context. */
const StillCell = memo(function StillCell({ message, context }: CellProps & { look: string }) {
  return <MessageCell message={message} context={context} />;
});
