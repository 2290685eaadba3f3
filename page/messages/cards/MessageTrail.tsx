import { Check, CheckCheck } from 'lucide-react';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MessageWrap } from '@/im/message/messageWrap';
import { MessageStatus } from '@/imClient/records';

/** Whether an own message has been read. Its time, its edit, and that it waits or failed are told by the row. */
export function MessageTrail({ message }: { message: MessageWrap }) {
  const { t } = useI18n();
  if (!message.send || message.status !== MessageStatus.normal) return null;
  const isRead = message.readedCount > 0;
  const Icon = isRead ? CheckCheck : Check;
  return (
    <Icon
      className="vz-card__trail"
      size={14}
      role="img"
      aria-label={t(isRead ? 'base.message.delivery.read' : 'base.message.delivery.sent')}
    />
  );
}
