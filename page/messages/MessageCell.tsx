import type { ElementType } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import type { MessageWrap } from '@/im/message/messageWrap';
import type { CellProps } from './contracts';
import { RevokeCell } from './notices/RevokeCell';
import { FlameMessageCell, UnknownCell } from './notices/unshownCells';

/** Draws a message of any kind. One that breaks its cell is shown as unknown, and costs no other. */
export function MessageCell(props: CellProps) {
  const { revoke, remoteExtra } = props.message;
  const Cell = chooseCell(props.message);
  return (
    // A revoke or an edit replaces what was broken, so the cell gets another try.
    <ErrorBoundary resetKey={revoke ? 'revoked' : remoteExtra.editedAt} fallback={<UnknownCell {...props} />}>
      <Cell {...props} />
    </ErrorBoundary>
  );
}

function chooseCell(message: MessageWrap): ElementType {
  if (message.revoke) return RevokeCell;
  if (message.flame) return FlameMessageCell;
  return ZERuv.messageManager.getCell(message.contentType) ?? UnknownCell;
}
