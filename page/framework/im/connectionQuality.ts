/*
 * Grades a connection by status and latency, and puts a span of time into words of at most two
 * units.
 */
import { ConnectStatus } from '@/imClient/connectManager';
import { t } from '../text/i18n';

export interface ConnectionQuality {
  grade: 'good' | 'fair' | 'bad';
  bars: 0 | 1 | 2 | 3;
}

export function connectionQuality(status: ConnectStatus, latencyMs: number | undefined): ConnectionQuality {
  if (status === ConnectStatus.connecting) return { grade: 'fair', bars: 0 };
  if (status !== ConnectStatus.connected) return { grade: 'bad', bars: 0 };
  // Connected but not measured, or the last probe failed: still good, but one bar short of a
  // measured fast connection.
  if (latencyMs === undefined) return { grade: 'good', bars: 2 };
  if (latencyMs < 100) return { grade: 'good', bars: 3 };
  // The border belongs to the better grade: 300 is fair, 301 is bad.
  return latencyMs <= 300 ? { grade: 'fair', bars: 2 } : { grade: 'bad', bars: 1 };
}

export function connectedForText(elapsedMs: number): string {
  // Each step rounds down: 3,725,000 ms are 3725 s, then 62 min, then 1 h 2 min, and the 5 s left
  // over are dropped.
  const seconds = Math.floor(elapsedMs / 1000);
  if (seconds < 60) return t('base.connectionStatus.duration.seconds', { values: { count: seconds } });
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return t('base.connectionStatus.duration.minutes', { values: { count: minutes } });
  const values = { hours: Math.floor(minutes / 60), minutes: minutes % 60 };
  return t('base.connectionStatus.duration.hoursMinutes', { values });
}
