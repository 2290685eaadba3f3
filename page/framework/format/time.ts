import { i18n, t } from '../text/i18n';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const WEEK = 7 * DAY;

const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'] as const;

/** As seconds this lies in the year 2286, as milliseconds in April 1970. */
const FIRST_MILLISECOND_TIMESTAMP = 10_000_000_000;

/**
 * Writes a local time by a pattern such as `yyyy-MM-dd hh:mm:ss`; `h` is the 24-hour clock, `q` the quarter and `S` the
 * millisecond. A doubled letter gives two digits. Only the first run of each letter is replaced.
 */
export function dateFormat(date: Date, pattern: string): string {
  const padded = (value: number) => (run: string) => String(value).padStart(run.length > 1 ? 2 : 1, '0');
  return pattern
    .replace(/y+/, (run) => String(date.getFullYear()).slice(-run.length))
    .replace(/M+/, padded(date.getMonth() + 1))
    .replace(/d+/, padded(date.getDate()))
    .replace(/h+/, padded(date.getHours()))
    .replace(/m+/, padded(date.getMinutes()))
    .replace(/s+/, padded(date.getSeconds()))
    .replace(/q+/, padded(Math.floor(date.getMonth() / 3) + 1))
    .replace('S', String(date.getMilliseconds()));
}

/** Dates in lists take their words from the dictionary: the first date format of `Intl` in a page holds up its start. */
const weekdayOf = (date: Date) => WEEKDAYS[date.getDay()] ?? 'sun';

/** `2026/1/5` or `1/5/2026`. */
function formatCalendarDate(date: Date): string {
  return dateFormat(date, t('base.time.calendarDate'));
}

function formatWeekday(date: Date): string {
  return t(`base.time.weekday.${weekdayOf(date)}`);
}

export function formatShortWeekday(date: Date): string {
  return t(`base.time.shortWeekday.${weekdayOf(date)}`);
}

/** The label of a list row: "Just now", `09:46`, "Yesterday", a weekday or a date, other days with the time if asked. */
export function getTimeStringAutoShort2(milliseconds: number, withTime = false, now = new Date()): string {
  const date = new Date(milliseconds);
  const age = now.getTime() - milliseconds;
  const time = dateFormat(date, 'hh:mm');
  if (isDaysBefore(date, now, 0)) return age < MINUTE ? t('base.time.justNow') : time;
  return withTime ? `${dayLabel(date, now)} ${time}` : dayLabel(date, now);
}

/** Some times of the service come in seconds, others in milliseconds. */
export function dateOfTimestamp(timestamp: number): Date {
  return new Date(timestamp < FIRST_MILLISECOND_TIMESTAMP ? timestamp * 1000 : timestamp);
}

/** The time beside a message: the older it is, the more of its date shows. */
export function formatMessageTimestamp(timestamp: number, now = new Date()): string {
  const date = dateOfTimestamp(timestamp);
  const time = dateFormat(date, 'hh:mm');
  if (isDaysBefore(date, now, 0)) return time;
  if (isDaysBefore(date, now, 1)) return t('base.time.yesterdayWithTime', { values: { time } });
  if (now.getTime() - date.getTime() < WEEK) return `${formatShortWeekday(date)} ${time}`;
  return formatDayAndTime(date, now);
}

/** `01-05 09:46`, and for another year `2025-01-05 09:46`. */
export function formatDayAndTime(date: Date, now: Date): string {
  return dateFormat(date, date.getFullYear() === now.getFullYear() ? 'MM-dd hh:mm' : 'yyyy-MM-dd hh:mm');
}

/** "5 minutes ago" for up to a week, then the date. Empty for a time that is missing or unreadable. */
export function formatRelativeTime(time: number | string | null | undefined, now = new Date()): string {
  if (!time) return '';
  const date = new Date(time);
  const age = now.getTime() - date.getTime();
  if (Number.isNaN(age)) return '';
  if (age < MINUTE) return t('base.time.justNow');
  if (age < HOUR) return i18n.format.relativeTime(-Math.floor(age / MINUTE), 'minute');
  if (age < DAY) return i18n.format.relativeTime(-Math.floor(age / HOUR), 'hour');
  if (age < WEEK) return i18n.format.relativeTime(-daysSince(date, now), 'day');
  return formatCalendarDate(date);
}

function dayLabel(date: Date, now: Date): string {
  if (date.getFullYear() !== now.getFullYear()) return formatCalendarDate(date);
  if (isDaysBefore(date, now, 1)) return t('base.time.yesterday');
  if (isDaysBefore(date, now, 2)) return t('base.time.dayBeforeYesterday');
  return now.getTime() - date.getTime() <= WEEK ? formatWeekday(date) : formatCalendarDate(date);
}

function isDaysBefore(date: Date, now: Date, days: number): boolean {
  return daysSince(date, now) === days;
}

/** Counts calendar days, which are not all 24 hours long. */
function daysSince(date: Date, now: Date): number {
  const startOf = (day: Date) => new Date(day.getFullYear(), day.getMonth(), day.getDate()).getTime();
  return Math.round((startOf(now) - startOf(date)) / DAY);
}
