/*
 * Checks when a noted drawing counts as hung: its note must still be there and be more than a
 * second old.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '../testing/testApp';
import { hasHung, noteDrawing } from './hungDrawings';

afterEach(resetApp);

it.each([
  ['never came to its end', async () => {}, 2000, true],
  ['may just be at it in another window', async () => {}, 500, false],
  ['has drawn it', () => vi.runAllTimersAsync(), 2000, false],
  [
    'was hidden meanwhile',
    async () => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })),
    2000,
    false,
  ],
  ['was reloaded meanwhile', async () => window.dispatchEvent(new Event('pagehide')), 2000, false],
])('tells what hangs by the page that drew it, which %s', async (_how, happen, later, hangs) => {
  // With faked timers the note isn't taken back by itself. It goes only if the case runs the
  // timers or sends an event that clears it.
  vi.useFakeTimers();
  void noteDrawing('support', 'a');
  await happen();
  vi.setSystemTime(Date.now() + later);
  expect(hasHung('support', 'a')).toBe(hangs);
});
