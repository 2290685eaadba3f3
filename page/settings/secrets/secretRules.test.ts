/*
 * Checks how replies become list items and how times are worded, with a fixed "now" and locale so
 * that the results don't depend on the clock.
 */
import { expect, it } from 'vitest';
import { createLocaleFormatter } from '@/framework/text/localeFormatter';
import { formatRelativeFromNow, normalizeList } from './secretRules';

it('reads the list in any wrapping, and holds no value that came with it', () => {
  // One entry for each way to the mask: dots with last4, dots alone when it is null, and a given
  // mask kept as it is.
  const list = [{ last4: '7f3a', key: 'leaked' }, { last4: null }, { masked: 'sk-…1' }];
  for (const reply of [list, { data: list }, { data: { items: list } }, { secrets: list }, { data: null, list }]) {
    expect(normalizeList(reply).map(({ masked }) => masked)).toEqual(['••••7f3a', '••••••••', 'sk-…1']);
  }
  expect(JSON.stringify(normalizeList(list))).not.toContain('leaked');
  expect([normalizeList(undefined), normalizeList({ items: 3 })]).toEqual([[], []]);
});

it.each([
  ['2026-03-20T11:58:30', '1 minute ago'],
  ['2026-03-20T12:00:20', 'in 20 seconds'],
  ['2026-03-19T10:00:00', 'yesterday'],
  ['2026-02-08T12:00:00', 'Feb 8, 2026'],
  ['never', ''],
])('words %s as "%s"', (time, text) => {
  // The first case is 90 seconds back: -90 / 60 is -1.5, which Math.round takes to -1, hence "1
  // minute ago". February 8 lies 40 days back, past the limit of 30, so it is written as a date.
  expect(formatRelativeFromNow(time, createLocaleFormatter('en-US'), Date.parse('2026-03-20T12:00:00'))).toBe(text);
});
