// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { i18n } from '../text/i18n';
import { dateFormat, formatMessageTimestamp, formatRelativeTime, getTimeStringAutoShort2 } from './time';

/** A Thursday, in a week without a change of the clocks. */
const now = new Date('2026-06-18T12:00:00');
/**
 * Without a zone the text is read as local time, like `now`, so the cases hold in any time zone.
 */
const at = (local: string) => new Date(local).getTime();

/**
 * The label is a function because its words must be looked up after each switch; the locale stays
 * at zh-CN afterwards.
 */
function inBothLocales(label: () => string): string[] {
  return ['en-US', 'zh-CN'].map((locale) => {
    i18n.setLocale(locale);
    return label();
  });
}

// A single `y` keeps the year's last digit, `MMM` still gives two digits, a capital `Q` stays as
// it is, and 40 milliseconds are not padded.
it.each([
  ['yyyy-MM-dd hh:mm:ss', '2026-04-05 21:07:09'],
  ['yy/M/d h:m:s.S', '26/4/5 21:7:9.40'],
  ['y MMM Qq', '6 04 Q2'],
  ['hh-hh', '21-hh'],
])('dateFormat writes %s as %s', (pattern, text) => {
  expect(dateFormat(new Date('2026-04-05T21:07:09.040'), pattern)).toBe(text);
});

describe('getTimeStringAutoShort2', () => {
  // A time later today has a negative age and counts as just now. Exactly seven days back still
  // gives the weekday; an hour more gives the date.
  it.each([
    ['2026-06-18T11:59:01', true, 'Just now', '刚刚'],
    ['2026-06-18T18:00', false, 'Just now', '刚刚'],
    ['2026-06-18T11:59', true, '11:59', '11:59'],
    ['2026-06-17T23:59', false, 'Yesterday', '昨天'],
    ['2026-06-16T00:03', true, 'The day before yesterday 00:03', '前天 00:03'],
    ['2026-06-11T12:00', false, 'Thursday', '星期四'],
    ['2026-06-11T11:00', true, '6/11/2026 11:00', '2026/6/11 11:00'],
    ['2025-06-18T12:00', false, '6/18/2025', '2025/6/18'],
  ])('%s, with time %s', (time, withTime, ...labels) => {
    expect(inBothLocales(() => getTimeStringAutoShort2(at(time), withTime, now))).toEqual(labels);
  });

  it('knows yesterday across the end of a month, but not of a year', () => {
    expect(getTimeStringAutoShort2(at('2026-05-31T20:00'), false, new Date('2026-06-01T08:00'))).toBe('Yesterday');
    // Only one day lies between, but the year is compared first.
    expect(getTimeStringAutoShort2(at('2025-12-31T20:00'), false, new Date('2026-01-01T08:00'))).toBe('12/31/2025');
  });
});

// Here exactly seven days already give the date, since the age must be below a week.
it.each([
  ['2026-06-18T00:00', '00:00', '00:00'],
  ['2026-06-17T14:05', 'Yesterday 14:05', '昨天 14:05'],
  ['2026-06-16T14:05', 'Tue 14:05', '周二 14:05'],
  ['2026-06-11T12:00', '06-11 12:00', '06-11 12:00'],
  ['2025-12-30T14:05', '2025-12-30 14:05', '2025-12-30 14:05'],
])('formatMessageTimestamp of %s, in seconds and in milliseconds', (time, ...labels) => {
  expect(inBothLocales(() => formatMessageTimestamp(at(time), now))).toEqual(labels);
  // Divided by 1000 the value falls below the threshold and is multiplied back.
  expect(inBothLocales(() => formatMessageTimestamp(at(time) / 1000, now))).toEqual(labels);
});

// Minutes and hours are rounded down, but days are counted by the calendar: 47 hours before noon
// on the 18th is the 16th, so two days.
it.each([
  ['2026-06-18T11:59:01', 'Just now', '刚刚'],
  ['2026-06-18T11:00:01', '59 minutes ago', '59分钟前'],
  ['2026-06-18T09:00', '3 hours ago', '3小时前'],
  ['2026-06-17T11:00', 'yesterday', '昨天'],
  ['2026-06-16T13:00', '2 days ago', '前天'],
  ['2026-06-11T12:00', '6/11/2026', '2026/6/11'],
  [0, '', ''],
  ['no date', '', ''],
])('formatRelativeTime of %s', (time, ...labels) => {
  expect(inBothLocales(() => formatRelativeTime(time, now))).toEqual(labels);
});
