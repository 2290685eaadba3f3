import { dateFormat } from '@/framework/format/time';

/** The value of a "datetime-local" field. */
export function formatLocalDateTime(date: Date): string {
  return dateFormat(date, 'yyyy-MM-ddThh:mm');
}

/** Tomorrow at nine. */
export function defaultQuickMuteTime(now = new Date()): string {
  return formatLocalDateTime(new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 9));
}
