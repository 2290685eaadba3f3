/*
 * Shows a time relative to now, worded afresh on each render.
 */
import { formatRelativeTime } from '../format/time';
import { useMinute } from '../timing/useMinute';

interface RelativeTimeProps {
  value: string | number;
  className?: string;
}

/** "5 minutes ago", which moves on by itself. */
export function RelativeTime({ value, className }: RelativeTimeProps) {
  // Called for the re-render alone; its result isn't used.
  useMinute();
  return <time className={className}>{formatRelativeTime(value)}</time>;
}
