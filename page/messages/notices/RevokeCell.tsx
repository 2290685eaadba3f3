/*
 * Shows a system line that tells of a revoked message. Where the context has a check for it and
 * that check agrees, a button hands the message back to the context to be edited again.
 */
import type { MouseEvent } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { CellProps } from '../contracts';
import { personNamedIn, revokeTip } from '../digest/messageDigest';
import { SystemLine } from './SystemCell';

export function RevokeCell({ message, context }: CellProps) {
  const { t } = useI18n();
  useChannelInfo(personNamedIn(message.message), { chat: message.channel });

  function reedit(event: MouseEvent) {
    // Keeps the click from reaching handlers on the elements around the button.
    event.stopPropagation();
    void context.reeditRevokedMessage(message);
  }

  return (
    <SystemLine>
      <span>{revokeTip(message.message)}</span>
      {context.canReeditRevokedMessage?.(message) && (
        <button type="button" className="vz-link" onClick={reedit}>
          {t('base.revoke.reedit')}
        </button>
      )}
    </SystemLine>
  );
}
