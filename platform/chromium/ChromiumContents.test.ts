/*
 * Checks that a page that never opens, or fails to, counts as not asking before it is left.
 */
import { expect, test } from 'vitest';
import { ChromiumContents } from './ChromiumContents';

test.each([
  ['that hangs', () => new Promise<never>(() => {})],
  ['that the browser can’t open', () => Promise.reject(new Error('The browser keeps crashing.'))],
])('a page %s keeps nobody from quitting', async (_, page) => {
  const contents = new ChromiumContents({ ...Object(), page });
  expect(await contents.asksBeforeLeaving()).toBe(false);
});
