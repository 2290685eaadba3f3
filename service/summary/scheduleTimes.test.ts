/*
 * Checks that rhythms by days, months and cron give the right dates in UTC+8, and that unusable
 * ones are refused. Each case of dates follows several runs in a row, to catch drift and month
 * ends.
 */
import { expect, it } from 'vitest';
import { checkRhythm, nextRunAfter, type Rhythm, zonelessTime } from './scheduleTimes';

/**
 * Without any fields this is no valid rhythm, as it has neither an interval nor a cron text; the
 * first refused case relies on that.
 */
const rhythm = (fields: Partial<Rhythm>): Rhythm => ({
  cron: '',
  days: 0,
  months: 0,
  dayOfWeek: 0,
  dayOfMonth: 0,
  time: '09:00',
  ...fields,
});
/**
 * Reads the text by the clocks of UTC+8, so results do not depend on the zone of the machine.
 */
const at = (text: string) => Date.parse(`${text}+08:00`);

// 6 January 2025 was a Monday.
it.each<[string, Partial<Rhythm>, string, string[]]>([
  ['every day, from the day itself', { days: 1 }, '2025-01-06T08:59', ['2025-01-06', '2025-01-07']],
  ['every third day, from the day after', { days: 3 }, '2025-01-06T09:00', ['2025-01-07', '2025-01-10']],
  [
    'every second Wednesday',
    { days: 14, dayOfWeek: 3 },
    '2025-01-06T12:00',
    ['2025-01-08', '2025-01-22', '2025-02-05'],
  ],
  ['every Sunday', { days: 7, dayOfWeek: 7 }, '2025-01-06T12:00', ['2025-01-12', '2025-01-19']],
  ['the 31st', { months: 1, dayOfMonth: 31 }, '2025-01-31T10:00', ['2025-02-28', '2025-03-31', '2025-04-30']],
  ['every quarter on its own day', { months: 3 }, '2025-01-06T10:00', ['2025-02-06', '2025-05-06']],
  ['workdays by cron', { cron: '0 9 * * 1-5' }, '2025-01-10T08:00', ['2025-01-10', '2025-01-13']],
  ['Sundays by cron', { cron: '0 9 * * 7' }, '2025-01-06T08:00', ['2025-01-12', '2025-01-19']],
  ['a leap day', { cron: '0 9 29 2 *' }, '2025-01-06T08:00', ['2028-02-29']],
])('runs %s', (_, fields, since, days) => {
  let now = at(since);
  for (const day of days) {
    // Each result is the next present, while the start stays fixed, as it does for a stored
    // schedule. A missing result becomes 0 and fails the comparison as a date in 1970.
    now = nextRunAfter(checkRhythm(rhythm(fields)), at(since), now) ?? 0;
    expect(zonelessTime(now)).toBe(`${day} 09:00:00`);
  }
});

it('never runs on a day that no year has', () => {
  // The search ends after its 4000 days instead of looping forever.
  expect(nextRunAfter(rhythm({ cron: '0 9 30 2 *' }), 0, 0)).toBeUndefined();
});

// The numbers lie just beyond the limits of 3650 days, 120 months and weekday 7. A cron text needs
// a fixed minute and hour, and five fields.
it.each<Partial<Rhythm>>([
  {},
  { days: 3651 },
  { months: 121 },
  { days: 1, time: '9:00' },
  { days: 7, dayOfWeek: 8 },
  { cron: '* * * * *' },
  { cron: '0 9 * *' },
])('refuses %j', (fields) => {
  expect(() => checkRhythm(rhythm(fields))).toThrow('valid schedule');
});
