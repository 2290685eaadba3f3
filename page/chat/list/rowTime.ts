import { dateFormat, formatShortWeekday, getTimeStringAutoShort2 } from '@/framework/format/time';

/** The time in a conversation's row, short enough to leave the name its room: 09:46, Yesterday, Thu, 12-18. */
export function rowTime(milliseconds: number, now = new Date()): string {
  const date = new Date(milliseconds);
  const isInLast = (days: number) => date >= new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1 - days);
  if (date.getFullYear() !== now.getFullYear()) return dateFormat(date, 'yyyy-MM-dd');
  if (isInLast(2)) return getTimeStringAutoShort2(milliseconds, false, now);
  return isInLast(7) ? formatShortWeekday(date) : dateFormat(date, 'MM-dd');
}
