/*
 * Checks the presence line at the edges of its time steps, against a fixed clock.
 */
import { expect, it } from 'vitest';
import { t } from '@/framework/text/i18n';
import { getProfileOnlineStatus } from './onlineLine';

/**
 * Early on 2 January, so that two days back falls in the previous year and the expected text
 * includes the year.
 */
const now = new Date(2026, 0, 2, 9, 5).getTime();
/**
 * lastOffline is in seconds, whereas now is in milliseconds.
 */
const ago = (seconds: number) => ({ lastOffline: now / 1000 - seconds });

it.each([
  [{ online: true, ...ago(9999) }, 'online', {}],
  [{ orgData: { online: 0 }, lastOffline: 0 }, 'offline', {}],
  [ago(-5), 'justOffline', {}],
  [ago(59), 'justOffline', {}],
  [ago(60), 'minutesAgo', { count: 1 }],
  [ago(3599), 'minutesAgo', { count: 59 }],
  [ago(3600), 'hoursAgo', { count: 1 }],
  [ago(86_399), 'hoursAgo', { count: 23 }],
  [ago(86_400), 'lastOnline', { time: '01-01 09:05' }],
  [ago(2 * 86_400), 'lastOnline', { time: '2025-12-31 09:05' }],
] as const)('%j reads as %s %j', (info, key, values) => {
  expect(getProfileOnlineStatus(info, now)?.text).toBe(t(`base.profileOnlineStatus.${key}`, { values }));
});

it('says nothing where the service has said nothing', () => {
  expect(getProfileOnlineStatus({ online: false, orgData: {} }, now)).toBeUndefined();
});
