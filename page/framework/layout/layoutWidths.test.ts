/*
 * Checks which stored widths are accepted and how far a column may grow in a given room. Each case
 * goes through the real storage keys, so renaming a key fails here.
 */
import { afterEach, expect, it } from 'vitest';
import { resetApp } from '../testing/testApp';
import * as widths from './layoutWidths';

afterEach(() => resetApp());

// Out of range means the default, not the nearest bound: 400 gives 300, not 360. 118 is the middle
// of the rail's two widths and already counts as expanded.
it.each([
  ['vz-layout-left-width', widths.restoreWidth, { '': 300, abc: 300, 150: 300, 400: 300, 190: 190, 250.7: 250 }],
  ['vz-layout-navrail-width', widths.restoreNavRailWidth, { 100: 56, 117: 56, 118: 180, 200: 56 }],
  ['vz-thread-panel-width', widths.restoreThreadWidth, { 1600: 1600, 1601: 432 }],
  ['vz-summary-panel-width', widths.restoreSummaryWidth, { 319: 360, 720: 720 }],
])('restores only a sensible %s', (key, restore, cases) => {
  for (const [stored, expected] of Object.entries(cases)) {
    localStorage.setItem(key, stored);
    expect(restore(), stored).toBe(expected);
  }
});

it('stores each column under its own key, and the rail as one of its two widths', () => {
  widths.persistWidth(222);
  widths.persistNavRailWidth(120);
  widths.persistThreadWidth(500);
  widths.persistSummaryWidth(400);
  expect([widths.restoreWidth(), widths.restoreThreadWidth(), widths.restoreSummaryWidth()]).toEqual([222, 500, 400]);
  expect(localStorage.getItem('vz-layout-navrail-width')).toBe('180');
});

it('limits a column to its share of the room, but never to less than its minimum', () => {
  // 45% of 1200 is 540, cut to 360; of 600 it is 270; of 400 it is 180, raised to 190.
  expect([1200, 600, 400].map((container) => widths.clampWidth(999, container))).toEqual([360, 270, 190]);
  expect([600, 400].map((layout) => widths.clampNavRailWidth(180, layout))).toEqual([180, 120]);
  expect([widths.clampThreadWidth(2000, 1000), widths.getMaxThreadWidth(1901, 200)]).toEqual([432, 850]);
  expect([widths.clampSummaryWidth(700, 1900), widths.getMaxSummaryWidth(1100)]).toEqual([700, 400]);
});
