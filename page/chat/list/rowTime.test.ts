// @vitest-environment node
import { expect, it } from 'vitest';
import { rowTime } from './rowTime';

/** A Thursday. */
const now = new Date('2026-06-18T12:00:00');

// Both sides of each limit: seven days back from 18 June begin at midnight on the 12th, so one
// minute earlier already shows a date.
it.each([
  ['2026-06-18T09:46', '09:46'],
  ['2026-06-17T00:00', 'Yesterday'],
  ['2026-06-16T23:59', 'Tue'],
  ['2026-06-12T00:00', 'Fri'],
  ['2026-06-11T23:59', '06-11'],
  ['2025-12-18T10:00', '2025-12-18'],
])('shows %s as %s', (local, label) => {
  expect(rowTime(new Date(local).getTime(), now)).toBe(label);
});
