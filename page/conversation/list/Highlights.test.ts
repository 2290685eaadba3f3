// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { Highlights } from './Highlights';

it('ends the highlight of a message that was loaded anew meanwhile', () => {
  vi.useFakeTimers();
  const highlights = new Highlights();
  const [endOld, endNew] = [vi.fn(), vi.fn()];
  highlights.endInTime('message', endOld);
  vi.advanceTimersByTime(1000);
  highlights.endInTime('message', endNew);
  // 2000 ms after the first call. Had the second call restarted the clock, `endNew` would still be
  // waiting for another 1000 ms.
  vi.advanceTimersByTime(1000);
  expect([endOld.mock.calls.length, endNew.mock.calls.length]).toEqual([0, 1]);
  vi.useRealTimers();
});
