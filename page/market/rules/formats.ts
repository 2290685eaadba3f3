// Dates and counts follow the platform's locale and time zone, not the client's own language.
import { t } from '@/framework/text/i18n';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const MONTH_AND_DAY = { month: '2-digit', day: '2-digit' } as const;
const FULL_DATE = { year: 'numeric', ...MONTH_AND_DAY } as const;
const FULL_DATE_TIME = { ...FULL_DATE, hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;

/** A text of the service or milliseconds. What cannot be read as a time gives the empty text everywhere. */
export type TimeValue = string | number | undefined;

export const formatDate = (time: TimeValue): string => format(time, MONTH_AND_DAY);
export const formatFullDate = (time: TimeValue): string => format(time, FULL_DATE);
export const formatFullDateTime = (time: TimeValue): string => format(time, FULL_DATE_TIME);

/** "5 minutes ago" and the like, after thirty days the date. */
export function formatRelativeTime(time: TimeValue, now = Date.now()): string {
  const elapsed = elapsedSince(time, now);
  if (elapsed.unit === 'unreadable') return '';
  if (elapsed.unit === 'now') return t('skillMarket.time.justNow');
  if (elapsed.unit === 'day' && elapsed.count >= 30) return formatDate(time);
  return t(`skillMarket.time.${elapsed.unit}sAgo`, { values: { count: elapsed.count } });
}

/** The relative time within a week, then the date. */
export function formatRecentOrDate(time: TimeValue, now = Date.now()): string {
  return now - toMilliseconds(time) >= 7 * DAY ? formatFullDate(time) : formatRelativeTime(time, now);
}

/** The largest whole unit since then, for a text of one's own. What lies ahead counts as now. */
export function elapsedSince(
  time: TimeValue,
  now: number,
): { unit: 'unreadable' | 'now' | 'minute' | 'hour' | 'day'; count: number } {
  const elapsed = now - toMilliseconds(time);
  if (Number.isNaN(elapsed)) return { unit: 'unreadable', count: 0 };
  if (elapsed < MINUTE) return { unit: 'now', count: 0 };
  if (elapsed < HOUR) return { unit: 'minute', count: Math.floor(elapsed / MINUTE) };
  if (elapsed < DAY) return { unit: 'hour', count: Math.floor(elapsed / HOUR) };
  return { unit: 'day', count: Math.floor(elapsed / DAY) };
}

const compact = new Intl.NumberFormat(undefined, { notation: 'compact', maximumFractionDigits: 1 });

/** 1234 is "1.2K" in English. */
export function formatCount(count: number | undefined): string {
  return compact.format(Number.isFinite(count) ? Math.max(0, Math.floor(count as number)) : 0);
}

function format(time: TimeValue, options: Intl.DateTimeFormatOptions): string {
  const milliseconds = toMilliseconds(time);
  return Number.isNaN(milliseconds) ? '' : new Date(milliseconds).toLocaleString(undefined, options);
}

function toMilliseconds(time: TimeValue): number {
  return time === undefined || time === '' ? Number.NaN : new Date(time).getTime();
}
