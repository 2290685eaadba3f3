/*
 * Draws one mail as a row with two buttons side by side: a wide one that opens the mail and a
 * small one that turns its star. They are siblings because HTML allows no button inside another.
 * The row keeps no state, so a click only hands the message to the caller, and the new look
 * arrives with the next props. The role of the folder decides whose names are shown and whether
 * the delivery is.
 */
import { Star } from 'lucide-react';
import { Badge } from '@/framework/controls/Badge';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { DELIVERY_TONES, DeliveryIcon } from '../DeliveryIcon';
import { FLAGGED, formatMessageDate, hasKeyword } from '../format';
import type { DeliverySummary, MailMessage } from '../gateway/records';

interface MessageRowProps {
  message: MailMessage;
  /**
   * Without a role the row shows the sender and no delivery badge.
   */
  folderRole?: string;
  selected: boolean;
  /** The change of its star is under way. */
  starring: boolean;
  /**
   * Goes to both buttons, so that they enter and leave the tab order together.
   */
  tabIndex: number;
  onSelect(message: MailMessage): void;
  onToggleStar(message: MailMessage): void;
}

export function MessageRow(props: MessageRowProps) {
  const { message, folderRole, selected, starring, tabIndex, onSelect, onToggleStar } = props;
  const { t, locale } = useI18n();
  const { from, to, subject, preview, unread, receivedAt, delivery } = message;
  // In these folders the sender is the user, so the recipients tell the mails apart.
  const isOwn = folderRole === 'sent' || folderRole === 'drafts';
  // Joining an empty list gives an empty string, which counts as false and leads to the
  // placeholder; two recipients become "a, b".
  const recipients = to.join(', ') || t('mail.unknownRecipient');
  const starred = hasKeyword(message.keywords, FLAGGED);
  return (
    <div className={classNames('vz-mail-row', unread && 'is-unread', selected && 'is-selected')}>
      <button
        type="button"
        className="vz-press-row vz-mail-row__open"
        aria-pressed={selected}
        tabIndex={tabIndex}
        onClick={() => onSelect(message)}
      >
        <span className="vz-mail-row__line vz-mail-row__line--first">
          <CutText className="vz-mail-row__name">{isOwn ? recipients : from || t('mail.unknownSender')}</CutText>{' '}
          {unread && <Badge dot role="img" aria-label={t('mail.status.unread')} />}
        </span>{' '}
        <CutText className="vz-mail-row__subject">{subject || t('mail.noSubject')}</CutText>{' '}
        <span className="vz-mail-row__line">
          <span className="vz-cut-text vz-mail-row__preview">{preview}</span>{' '}
          <time className="vz-mail-row__time">{formatMessageDate(receivedAt, locale)}</time>
        </span>{' '}
        {folderRole === 'sent' && <DeliveryBadge delivery={delivery} />}
      </button>
      <IconButton
        size="sm"
        className="vz-mail-row__star"
        icon={<Star size={16} fill={starred ? 'currentColor' : 'none'} />}
        label={t(starred ? 'mail.actions.unstar' : 'mail.actions.star')}
        aria-pressed={starred}
        tabIndex={tabIndex}
        disabled={starring}
        onClick={() => onToggleStar(message)}
      />
    </div>
  );
}

/**
 * A sent mail may come without a delivery summary, and then has no badge at all.
 */
function DeliveryBadge({ delivery }: { delivery?: DeliverySummary }) {
  const { t } = useI18n();
  if (!delivery) return null;
  return (
    <Tag className="vz-mail-row__delivery" tone={DELIVERY_TONES[delivery.status]}>
      <DeliveryIcon status={delivery.status} size={12} />
      {t(`mail.delivery.status.${delivery.status}`)}
    </Tag>
  );
}
