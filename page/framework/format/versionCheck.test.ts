// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { checkVersionOnceWithStatus, startVersionCheck } from './versionCheck';

it('is switched off: it starts no timer and reports no version', async () => {
  vi.useFakeTimers();
  const stop = startVersionCheck({ interval: 1 });
  // With fake timers a started check would be counted here; `stop` must be callable even so.
  expect(vi.getTimerCount()).toBe(0);
  stop();
  expect(await checkVersionOnceWithStatus()).toEqual({ status: 'skipped' });
});
