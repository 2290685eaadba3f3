/*
 * Drives shared downloads and the views built on them through failure, waiting and success on a
 * fake clock. Advancing by 0 ms lets settled promises run their callbacks without reaching a
 * planned retry, so each step decides what sets off the next download. Holds sit in one set of the
 * module, so a test has to release those it takes.
 */
import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { holdFetchingAhead, lateCode, untilNothingIsHeld } from './lateCode';
import { lateView } from './lateView';

const offline = new TypeError('Failed to fetch dynamically imported module');

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

// Calls add up like this: want() makes the first, which load() shares, and the pauses of 1 s and 2
// s bring the second and third. After release() neither the event nor a minute, twice the longest
// pause, adds one.
test('a download is shared, and tried again by the clock and when the network returns, for as long as it is wanted', async () => {
  const download = vi.fn<() => Promise<string>>().mockRejectedValue(offline);
  const late = lateCode(download);
  const release = late.want();
  await expect(late.load()).rejects.toBe(offline);
  await vi.advanceTimersByTimeAsync(1000 + 2000);
  expect(download).toHaveBeenCalledTimes(3);

  release();
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(download).toHaveBeenCalledTimes(3);

  void late.whenLoaded();
  await vi.advanceTimersByTimeAsync(0);
  // The next try isn't due for seconds, but now it's needed.
  const waiting = late.whenLoaded();
  // Both waiters have made a try by now, the fourth and fifth, and the next is 16 s off.
  await vi.advanceTimersByTimeAsync(0);
  download.mockResolvedValue('code');
  window.dispatchEvent(new Event('online'));
  expect([await waiting, await late.load(), download.mock.calls.length, vi.getTimerCount()]).toEqual([
    'code',
    'code',
    6,
    0,
  ]);
});

// Without idle callbacks the release starts a new 2000 ms timer, just what the test then advances.
test.for([
  ['with', (run: () => void) => setTimeout(run)],
  ['without', undefined],
] as const)('fetching ahead waits for as long as it is held, %s idle callbacks', async ([, requestIdleCallback]) => {
  vi.stubGlobal('requestIdleCallback', requestIdleCallback);
  const late = lateCode(async () => 'code');
  const release = holdFetchingAhead();
  late.fetchAhead();
  await vi.advanceTimersByTimeAsync(60_000);
  const whileHeld = late.current;
  release();
  await vi.advanceTimersByTimeAsync(2000);
  expect([whileHeld, late.current]).toEqual([undefined, 'code']);
});

test('data that could wait for the first screen doesn’t wait for a tour that opens there', async () => {
  const onLoad = vi.fn();
  const showFirstScreen = holdFetchingAhead();
  // Promise.all reads the holds at this call, so the tour has to begin after it.
  void untilNothingIsHeld().then(onLoad);
  const endTour = holdFetchingAhead();
  await vi.advanceTimersByTimeAsync(0);
  expect(onLoad).not.toHaveBeenCalled();
  showFirstScreen();
  await vi.advanceTimersByTimeAsync(0);
  expect(onLoad).toHaveBeenCalled();
  endTour();
});

test('a view says that it is on its way or could not be loaded, and comes with Retry', async () => {
  const download = vi
    .fn(async () => ({ name }: { name: string }) => <h1>{name}</h1>)
    .mockRejectedValueOnce(offline);
  const View = lateView(download);
  render(<View name="Here" />);
  expect(screen.getByRole('status', { name: 'Loading…' })).toBeInTheDocument();
  await act(() => vi.advanceTimersByTimeAsync(0));
  await act(async () => screen.getByRole('button', { name: 'Retry' }).click());
  expect(screen.getByRole('heading')).toHaveTextContent('Here');
});
