/*
 * Steps a faked clock through use, idleness and a return, and counts the refreshes in each
 * stretch.
 */
import { expect, it, vi } from 'vitest';
import { keepFresh } from './keepFresh';

it('slows down in a window that is left alone, catches up when somebody is back, and ends', () => {
  vi.useFakeTimers();
  const refresh = vi.fn();
  const countIn = (ms: number) => {
    refresh.mockClear();
    vi.advanceTimersByTime(ms);
    return refresh.mock.calls.length;
  };
  const use = () => window.dispatchEvent(new Event('pointermove'));

  const stop = keepFresh(5000, refresh);
  expect(countIn(50_000)).toBe(10);
  use();
  expect(countIn(120_000)).toBe(24);
  // The refresh at the 120-second mark already finds the window idle, so the next ones come 60
  // seconds apart: three in 180.
  expect(countIn(180_000)).toBe(3);
  use();
  expect(refresh).toHaveBeenCalledTimes(4);
  expect(countIn(50_000)).toBe(10);

  stop();
  expect(countIn(180_000)).toBe(0);
  use();
  expect(refresh).not.toHaveBeenCalled();
});
