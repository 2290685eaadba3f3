// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { promptClock } from './clock';

/**
 * Checks promptClock against real timers, with setTimeout wrapped to count nesting or to cancel at
 * a chosen moment; the original is kept here because the wrappers need it.
 */
const setRealTimer = setTimeout;

const wait = () => new Promise<void>((done) => promptClock.after(1, done));

afterEach(() => vi.unstubAllGlobals());

it('sets no timer within another, which a hidden page would hold up', async () => {
  let level = 0;
  const levels: number[] = [];
  vi.stubGlobal('setTimeout', (run: () => void, ms: number) => {
    const own = level + 1;
    levels.push(own);
    return setRealTimer(() => {
      // Timers set while run() works count as one level deeper. The clock's message event comes
      // after the reset, so each starts at 1.
      level = own;
      run();
      level = 0;
    }, ms);
  });
  await new Promise<void>((done) => {
    const next = () => void (levels.length < 4 ? promptClock.after(1, next) : done());
    next();
  });
  expect(levels).toEqual([1, 1, 1, 1]);
});

it('runs nothing that was cancelled, even in the moment between the timer and its message', async () => {
  const run = vi.fn();
  promptClock.after(1, run)();
  await wait();
  vi.stubGlobal('setTimeout', (end: () => void, ms: number) =>
    setRealTimer(() => {
      end();
      // The timer has posted its message by now, so clearTimeout comes too late and only the
      // isCancelled flag can stop the run.
      cancel();
    }, ms),
  );
  const cancel = promptClock.after(1, run);
  await wait();
  expect(run).not.toHaveBeenCalled();
});
