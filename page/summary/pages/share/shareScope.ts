/*
 * Turns the dates and counts of a snapshot into at most three texts, in the order of days, people
 * and messages. A missing value or a count of zero leaves its text out, so the result may be
 * empty.
 */
import { t } from '@/framework/text/i18n';
import type { SummaryShareSnapshot } from '../../service/records';
import { parseBackendTime } from '../../service/times';

/** What a shared summary covers: its days, its people and its messages, as far as they are known. */
export function describeScope(snapshot: SummaryShareSnapshot, locale: string): string[] {
  const { time_range_start, time_range_end, participant_count = 0, message_count = 0 } = snapshot;
  const format = new Intl.DateTimeFormat(locale, { year: 'numeric', month: '2-digit', day: '2-digit' });
  const days = [time_range_start, time_range_end].map(parseBackendTime).filter((date) => date !== undefined);
  // The Set merges days that read alike: a start at 9:00 and an end at 18:00 of one day give a
  // single date.
  return [
    [...new Set(days.map((day) => format.format(day)))].join(' – '),
    participant_count > 0 ? t('summary.share.participantCount', { values: { count: participant_count } }) : '',
    message_count > 0 ? t('summary.share.messageCount', { values: { count: message_count } }) : '',
  ].filter((item) => item !== '');
}
