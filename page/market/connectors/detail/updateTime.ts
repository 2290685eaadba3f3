import { t } from '@/framework/text/i18n';
import { elapsedSince, formatFullDate } from '../../rules/formats';

const MINUTE = 60_000;
const MAX_DAYS = 30;

/** How long ago a connector was changed; the date after thirty days, or when the service's clock is far ahead. */
export function formatUpdateTime(time: string, now = Date.now()): string {
  const { unit, count } = elapsedSince(time, now);
  if (unit === 'unreadable') return '';
  const isAhead = Date.parse(time) - now > MINUTE;
  if (isAhead || (unit === 'day' && count >= MAX_DAYS)) return formatFullDate(time);
  return unit === 'now' ? t('mcp.time.justNow') : t(`mcp.time.${unit}sAgo`, { values: { count } });
}
