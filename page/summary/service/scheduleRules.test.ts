/*
 * Checks that a schedule record and the editor's setting turn into each other, where the interval
 * limits lie, and which words and times a reader sees. The records share one base without a
 * rhythm, so a row names just the fields that matter to it. Expected texts are English unless a
 * test switches the locale, which is reset after each test.
 */
import { afterEach, describe, expect, it, test, vi } from 'vitest';
import { i18n } from '@/framework/text/i18n';
import { resetLocale } from '../../../test/texts';
import type { ScheduleItem } from './records';
import {
  describeCron,
  describeSchedule,
  formatScheduleSummary,
  type ScheduleConfig,
  scheduleItemToConfig,
  scheduleToParams,
  shouldReactivateOnSave,
  timeOptions,
  validateScheduleConfig,
} from './scheduleRules';
import { formatDate, formatNextRunAt, formatRelativeTime, parseBackendTime, validateTimeRange } from './times';

afterEach(resetLocale);

/**
 * The round trip compares whole objects against this base, so a field that a unit doesn't use must
 * be sent as 0 or as an empty text, not left out.
 */
const never = {
  cron_expr: '',
  interval_days: 0,
  interval_months: 0,
  day_of_week: 0,
  day_of_month: 0,
  run_time: '09:00',
};
const item = (fields: Partial<ScheduleItem>) => ({ ...never, is_active: true, ...fields }) as ScheduleItem;

describe('a schedule’s setting', () => {
  const weekly = { interval_days: 14, day_of_week: 3, run_time: '08:30' };
  const monthly = { interval_months: 3, day_of_month: 15 };

  // The intervals are chosen to come back in the same unit: 14 days divide by 7 and are read as 2
  // weeks, 4 days don't and stay days.
  test.each<[Partial<ScheduleConfig>, Partial<ScheduleItem>]>([
    [{ unit: 'week', every: 2, dayOfWeek: 3, time: '08:30' }, weekly],
    [{ unit: 'month', every: 3, dayOfMonth: 15, time: '09:00' }, monthly],
    [{ unit: 'day', every: 4, time: '09:00' }, { interval_days: 4 }],
  ])('%o is sent and read back', (config, fields) => {
    expect(scheduleToParams(config as ScheduleConfig)).toEqual({ ...never, ...fields });
    expect(scheduleItemToConfig(item(fields))).toEqual({ ...config, generationInstruction: '' });
  });

  it('counts whole units from 1, and passes a policy on', () => {
    const config = { unit: 'day', every: 0, time: '09:00', confirm_policy: 1 } as const;
    expect(scheduleToParams(config)).toMatchObject({ interval_days: 1, confirm_policy: 1 });
    expect(scheduleToParams({ ...config, every: 1.7 })).toMatchObject({ interval_days: 1 });
  });

  it('takes from an older rule its time and says so', () => {
    const legacyCron = '30 8 * * 1-5';
    // The empty run_time leaves the rule as the only source of the time: minute 30 and hour 8
    // become 08:30.
    const config = scheduleItemToConfig(item({ cron_expr: legacyCron, run_time: '' }));
    expect(config).toMatchObject({ unit: 'day', every: 1, time: '08:30', legacyCron });
  });

  // Limits are tried on both sides. Weeks are judged in days: 521 weeks are 3647 days and pass,
  // 522 are 3654 and don't. 0.5 is cut to 0 and so falls below 1.
  test.each<[ScheduleConfig['unit'], number, RegExp | undefined]>([
    ['month', 120, undefined],
    ['month', 121, /120 months/],
    ['week', 521, undefined],
    ['week', 522, /3650 days/],
    ['day', 3650, undefined],
    ['day', 3651, /3650 days/],
    ['day', 0.5, />= 1/],
    ['day', Number.NaN, />= 1/],
  ])('of %s and %d is judged', (unit, every, problem) => {
    // No problem becomes an empty text that must match /^$/, so an unexpected message fails the
    // row as well.
    expect(validateScheduleConfig({ unit, every }) ?? '').toMatch(problem ?? /^$/);
  });

  it('offers a day in half hours', () => {
    expect([0, 19, 47, 48].map((at) => timeOptions[at]?.value)).toEqual(['00:00', '09:30', '23:30', undefined]);
  });

  it('turns on again what was off when it is saved', () => {
    expect([item({}), item({ is_active: false }), null].map(shouldReactivateOnSave)).toEqual([false, true, false]);
  });
});

describe('a schedule in words', () => {
  test.each([
    ['30 8 * * 1-5', 'Workdays 08:30'],
    ['0 9 * * 0', 'Sunday 09:00'],
    ['0 9 * * 7', 'Sunday 09:00'],
    ['0 9 * * 3-4', 'Weekday 3-4 09:00'],
    // A rule that isn't about weekdays has no words of its own.
    ['0 9 1 * *', '0 9 1 * *'],
    ['0 9 * *', '0 9 * *'],
  ])('reads the rule %s as "%s"', (expression, words) => {
    expect(describeCron(expression)).toBe(words);
  });

  // The two texts differ for an interval of 1: the list keeps the number, the line under the title
  // drops it.
  test.each<[Partial<ScheduleItem>, string, string]>([
    [{ interval_days: 14, day_of_week: 1 }, 'Every 2 weeks Monday 09:00', 'Every 2 weeks Monday 09:00'],
    [{ interval_days: 7, day_of_week: 1 }, 'Every 1 week Monday 09:00', 'Every week Monday 09:00'],
    [{ interval_days: 3 }, 'Every 3 days 09:00', 'Every 3 days 09:00'],
    [{ interval_months: 1, day_of_month: 5 }, 'Every 1 month Day 5 09:00', 'Every month Day 5 09:00'],
    [{ cron_expr: '0 9 * * 1-5', run_time: '' }, 'Workdays 09:00', 'Workdays 09:00'],
  ])('is %o', (fields, inList, underTitle) => {
    expect(describeSchedule(item(fields))).toBe(inList);
    expect(formatScheduleSummary(item(fields))).toBe(`Schedule: ${underTitle}`);
  });

  it('names the next run, or only that it is off', () => {
    const weekly = item({ interval_days: 7, day_of_week: 1, next_run_at: '2025-01-06 09:00:00' });
    expect(formatScheduleSummary(weekly)).toBe('Schedule: Every week Monday 09:00 · next 2025-01-06 09:00');
    expect(formatScheduleSummary({ ...weekly, is_active: false })).toBe('Schedule is off');
    // The same record is worded anew, so the texts must be looked up at each call.
    i18n.setLocale('zh-CN', { persist: false });
    expect(formatScheduleSummary(weekly)).toBe('定时：每周 周一 09:00 · 下次 2025-01-06 09:00');
  });
});

describe('a time of the service', () => {
  // A text without a zone is read as UTC+8, so 09:00 becomes 01:00Z, while a zone in the text
  // counts as written. The next run is shown in UTC+8 again: 16:30Z passes midnight and lands on
  // the 6th. Unreadable text is shown as it came.
  test.each([
    ['2025-01-06 09:00:00', '2025-01-06T01:00:00.000Z', '2025-01-06 09:00'],
    ['2025-01-06T09:00:00.123', '2025-01-06T01:00:00.000Z', '2025-01-06 09:00'],
    ['2025-01-06T09:00:00Z', '2025-01-06T09:00:00.000Z', '2025-01-06 17:00'],
    ['2025-01-06T09:00:00+0200', '2025-01-06T07:00:00.000Z', '2025-01-06 15:00'],
    ['2025-01-05T16:30:00Z', '2025-01-05T16:30:00.000Z', '2025-01-06 00:30'],
    ['soon', undefined, 'soon'],
    ['', undefined, ''],
  ])('"%s" is read, and shown as a next run', (text, iso, nextRun) => {
    expect(parseBackendTime(text)?.toISOString()).toBe(iso);
    expect(formatNextRunAt(text)).toBe(nextRun);
  });

  it('is shown on the reader’s own clock', () => {
    // formatDate follows the zone of the runtime, unlike formatNextRunAt, so the zone is pinned to
    // make 01:00 hold on every machine.
    vi.stubEnv('TZ', 'UTC');
    expect(formatDate('2025-01-06 09:00:00')).toBe('2025-01-06 01:00');
    expect([null, 'soon'].map(formatDate)).toEqual(['-', '-']);
  });

  it('is told from now for ten days', () => {
    vi.stubEnv('TZ', 'UTC');
    vi.useFakeTimers({ now: new Date('2025-01-20T12:00:00Z') });
    const ago = (seconds: number) => formatRelativeTime(Date.now() - seconds * 1000);
    const day = 86_400;
    // A time 5 seconds ahead counts as just now. Ten days exactly still read as an age; one second
    // more turns into the date.
    expect([-5, 59, 60, 3600, 10 * day, 10 * day + 1].map(ago)).toEqual([
      'just now',
      'just now',
      '1m ago',
      '1h ago',
      '10d ago',
      '2025-01-10',
    ]);
    vi.useRealTimers();
  });

  it('bounds a range of at most 31 days', () => {
    const start = new Date('2025-01-01T00:00:00Z');
    const judge = (ms: number) => validateTimeRange(start, new Date(start.getTime() + ms));
    // The longest range is itself allowed, one millisecond more isn't, and an end equal to the
    // start is refused.
    const longest = 31 * 86_400_000;
    expect(judge(longest)).toBeUndefined();
    expect(judge(longest + 1)).toMatch(/31 days/);
    expect(judge(0)).toMatch(/later/);
  });
});
