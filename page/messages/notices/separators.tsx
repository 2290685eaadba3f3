/*
 * Draws the lines that part a list of messages: one with a day and month, the other with a fixed
 * text.
 */
import { TimeContent } from '@/framework/format/separatorContents';
import { useI18n } from '@/framework/text/I18nProvider';
import type { CellProps } from '../contracts';
import './notices.css';

export function TimeCell({ message: { content } }: CellProps) {
  const { format } = useI18n();
  // The timestamp is in seconds and the formatter gets milliseconds, hence the 1000 below. Other
  // content counts as 0.
  const seconds = content instanceof TimeContent ? content.timestamp : 0;
  return <p className="vz-msg-separator">{format.date(seconds * 1000, { day: 'numeric', month: 'short' })}</p>;
}

export function HistorySplitCell() {
  const { t } = useI18n();
  return <p className="vz-msg-separator vz-msg-separator--unread">{t('base.message.historySplit')}</p>;
}
