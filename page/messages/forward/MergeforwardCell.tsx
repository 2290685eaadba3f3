/*
 * Shows a merged forward as a row of the chat and opens its history in an overlay, except while
 * `editOn` answers true, when the card has no click.
 */
import { useEffect, useRef } from 'react';
import { createOverlay, type Overlay } from '@/framework/controls/overlays';
import type { CellProps } from '../contracts';
import { MessageBase } from '../frame/MessageBase';
import { HistoryDialog } from './HistoryDialog';
import { MergeforwardCard } from './MergeforwardCard';
import type { MergeforwardContent } from './mergeforwardContent';

export function MergeforwardCell({ message, context }: CellProps) {
  const content = message.content as MergeforwardContent;
  // The dialog stands apart from the row, which new messages may push out of the list while one is reading.
  const dialog = useRef<Overlay>(undefined);
  // The work is all in the cleanup, which reads the flags only when the row goes. A revoked or
  // deleted message takes its dialog along; a row that merely scrolled away leaves it open.
  useEffect(
    () => () => {
      if (message.revoke || message.isDeleted) dialog.current?.close();
    },
    [message],
  );

  function open() {
    // The ref holds one overlay, so the former is closed before it is replaced.
    dialog.current?.close();
    dialog.current = createOverlay();
    const { show, close } = dialog.current;
    show(<HistoryDialog root={content} onClose={close} onMentionClick={(uid) => context.showUser(uid)} />);
  }

  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <MergeforwardCard content={content} onClick={context.editOn() ? undefined : open} />
    </MessageBase>
  );
}
