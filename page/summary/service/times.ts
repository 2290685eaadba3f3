// How the feature reads and shows times.
import { dateFormat } from '@/framework/format/time';
import { t } from '@/framework/text/i18n';
import { DAY_IN_MS } from './timeRanges';

const HAS_ZONE = /(?:z|[+-]\d{2}:?\d{2})$/i;
/**
 * Not anchored at the end, so fractions of a second are dropped; the seconds themselves may be
 * missing.
 */
const WITHOUT_ZONE = /^(\d{4}-\d{2}-\d{2})[ T](\d{2}:\d{2})(:\d{2})?/;
const SERVICE_ZONE = 'Asia/Shanghai';
const MAX_DAYS = 31;

export type TimeValue = string | number | Date | null | undefined;

/** A text without a zone is the service's own time, in UTC+8. */
export function parseBackendTime(text: string | null | undefined): Date | undefined {
  const trimmed = text?.trim();
  if (!trimmed) return undefined;
  // A text with its own zone, or one that `WITHOUT_ZONE` doesn't fit, leaves `day` undefined, and
  // `Date` reads it as it stands. Otherwise "2024-05-06 07:08" becomes
  // "2024-05-06T07:08:00+08:00", which is 23:08 UTC on the 5th.
  const [, day, time, seconds = ':00'] = (!HAS_ZONE.test(trimmed) && WITHOUT_ZONE.exec(trimmed)) || [];
  const date = new Date(day ? `${day}T${time}${seconds}+08:00` : trimmed);
  return isValid(date) ? date : undefined;
}

/** In the zone in which the service runs its schedules, whatever the reader's. */
export function formatNextRunAt(text: string | null | undefined): string {
  if (!text) return '';
  const date = parseBackendTime(text);
  // A text that can't be read is shown as it came.
  if (!date) return text;
  const format = new Intl.DateTimeFormat('en-CA', {
    timeZone: SERVICE_ZONE,
    hourCycle: 'h23',
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  });
  // Picked by type, so the locale's own order and punctuation don't matter: "2024-05-06T20:30:00Z"
  // gives "2024-05-07 04:30".
  const parts = Object.fromEntries(format.formatToParts(date).map(({ type, value }) => [type, value]));
  return `${parts.year}-${parts.month}-${parts.day} ${parts.hour}:${parts.minute}`;
}

export function formatDate(value: TimeValue): string {
  const date = toDate(value);
  return date ? dateFormat(date, 'yyyy-MM-dd hh:mm') : '-';
}

/** "5m ago", and the date after ten days. */
export function formatRelativeTime(value: TimeValue): string {
  const date = toDate(value);
  if (!date) return '-';
  const seconds = Math.floor((Date.now() - date.getTime()) / 1000);
  // A time in the future gives negative seconds, so it ends here too.
  if (seconds < 60) return t('summary.summaryCard.justNow');
  if (seconds < 3600) return t('summary.summaryCard.minutesAgo', { values: { count: Math.floor(seconds / 60) } });
  if (seconds < 86_400) return t('summary.summaryCard.hoursAgo', { values: { count: Math.floor(seconds / 3600) } });
  // Exactly ten days still count as days ago; one second more gives the date.
  if (seconds > 10 * 86_400) return dateFormat(date, 'yyyy-MM-dd');
  return t('summary.summaryCard.daysAgo', { values: { count: Math.floor(seconds / 86_400) } });
}

/** The text of the first problem. */
export function validateTimeRange(start: Date, end: Date): string | undefined {
  if (end.getTime() <= start.getTime()) return t('summary.timeRange.validationEndAfterStart');
  // Fractions stay: 31 times 24 hours pass, and a millisecond more is too long.
  const days = (end.getTime() - start.getTime()) / DAY_IN_MS;
  return days > MAX_DAYS ? t('summary.timeRange.validationMaxDays', { values: { maxDays: MAX_DAYS } }) : undefined;
}

function toDate(value: TimeValue): Date | undefined {
  if (typeof value === 'string') return parseBackendTime(value);
  // `new Date(null)` would be the start of 1970, so a missing value becomes NaN and then
  // undefined. The number 0 still means that moment.
  const date = new Date(value ?? Number.NaN);
  return isValid(date) ? date : undefined;
}

const isValid = (date: Date) => !Number.isNaN(date.getTime());
