/*
 * Runs openOutside down its browser path, with one fake tab and a bridge getter that gives
 * nothing: first with a late address, then with a refused one.
 */
import { expect, it, vi } from 'vitest';
import { openOutside } from './openOutside';

it('opens the tab before its address is known, and closes it when there is none', async () => {
  const tab = { opener: window, location: { href: '' }, close: vi.fn() };
  const open = vi.fn(() => tab as unknown as Window);
  const options = { open, getLinksBridge: () => undefined };
  let answer = (_address: string) => {};
  const opened = openOutside(() => new Promise((resolve) => (answer = resolve)), options);
  // The address is still pending here, so the tab was opened within the call itself.
  expect([open.mock.calls.length, tab.opener]).toEqual([1, null]);
  answer('https://chat.test/review');
  expect([await opened, tab.location.href, tab.close.mock.calls.length]).toEqual([true, 'https://chat.test/review', 0]);

  await expect(openOutside(() => Promise.reject(new Error('refused')), options)).rejects.toThrow('refused');
  expect(tab.close).toHaveBeenCalledOnce();
});
