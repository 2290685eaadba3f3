/*
 * Fails the first load and checks that the window's online event alone, without a new IM
 * connection, brings the second.
 */
import { expect, it, vi } from 'vitest';
import { loadUntilDone } from './loadUntilDone';

it('what failed in an outage that the IM connection outlived is loaded after it', async () => {
  const load = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(undefined);
  const done = loadUntilDone('test', load);
  await Promise.resolve();
  expect(load).toHaveBeenCalledOnce();
  window.dispatchEvent(new Event('online'));
  await done;
  expect(load).toHaveBeenCalledTimes(2);
});
