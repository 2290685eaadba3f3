/*
 * Checks how a picked day changes a range that came from a preset, with local days of December
 * 2026.
 */
import { expect, test } from 'vitest';
import { toSeconds } from '../service/searchDates';
import { withPickedDay } from './filterRules';

const startOf = (day: number) => toSeconds(new Date(2026, 11, day));
const endOf = (day: number) => startOf(day + 1) - 1;

test.each([
  ['startAt', 21, { startAt: startOf(21), endAt: endOf(21) }],
  ['startAt', 22, { startAt: startOf(22) }],
  ['endAt', 14, { endAt: endOf(14) }],
  ['endAt', undefined, { startAt: startOf(15) }],
] as const)('picking %s on day %s ends the preset and leaves a range that can hold a day', (bound, day, expected) => {
  // Spread as an owner would do it, so the preset goes only if the result names it as undefined.
  // `toEqual` takes such a member as absent.
  const week = { datePreset: 'last_7_days', startAt: startOf(15), endAt: endOf(21) } as const;
  expect({ ...week, ...withPickedDay(week, bound, day && new Date(2026, 11, day, 10)) }).toEqual(expected);
});
