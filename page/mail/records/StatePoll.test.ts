/*
 * Takes one `StatePoll` through a single run on fake timers: first answers, a failure, a hidden
 * page, an aborted request and the stop. The steps build on each other, since the counts of calls
 * are never reset.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { StatePoll } from './StatePoll';

function setHidden(hidden: boolean) {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden);
  document.dispatchEvent(new Event('visibilitychange'));
}

it('tells of every new state, and asks nothing while the page is hidden', async () => {
  vi.useFakeTimers();
  let state = 'one';
  const signals: AbortSignal[] = [];
  const getState = vi.fn(async (_id: string, signal?: AbortSignal) => {
    if (signal) signals.push(signal);
    if (state === 'failed') throw new Error('Offline');
    return state;
  });
  const listener = { onChange: vi.fn(), onFallback: vi.fn() };
  const poll = new StatePoll('support', listener, getState);
  onTestFinished(() => poll.stop());
  const after = async (seconds: number) => {
    // The async variant also lets promises settle between timers, so an answer has reached the
    // listener before the counts are read.
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return [getState.mock.calls.length, listener.onChange.mock.calls.length];
  };

  // The first poll comes after ten seconds, not at once. Its answer counts as a change, while the
  // same answer at twenty seconds doesn't.
  expect(await after(9)).toEqual([0, 0]);
  expect(await after(1)).toEqual([1, 1]);
  expect(await after(10)).toEqual([2, 1]);
  state = 'failed';
  expect(await after(10)).toEqual([3, 1]);
  state = 'two';
  setHidden(true);
  expect(await after(60)).toEqual([3, 1]);
  setHidden(false);
  // Uncovering the page polls without waiting for the interval.
  expect(await after(0)).toEqual([4, 2]);

  // Hidden and uncovered again before the request has noticed: one more poll follows it.
  getState.mockImplementationOnce(
    (_id, signal) => new Promise((_answer, fail) => signal?.addEventListener('abort', fail)),
  );
  await after(10);
  setHidden(true);
  setHidden(false);
  state = 'three';
  // Call five was aborted and reports nothing; call six is the repeat, and brings "three".
  expect(await after(0)).toEqual([6, 3]);
  await after(300);
  expect(listener.onFallback).toHaveBeenCalledOnce();
  poll.stop();
  const asked = getState.mock.calls.length;
  expect((await after(60))[0]).toBe(asked);
});
