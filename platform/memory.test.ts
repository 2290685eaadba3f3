/*
 * Tests the memory platform's promises about closing, quitting and replacing documents. `setUp`
 * logs the application's and the window's events in one list, so a test can check their order as
 * well as their number. Events that are due after the current turn are awaited with `nextTurn`,
 * which lets pending microtasks run first.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createMemoryPlatform } from './memory';

function setUp() {
  const platform = createMemoryPlatform();
  const heard: string[] = [];
  for (const name of ['beforeQuit', 'allWindowsClosed'] as const) platform.app.on(name, () => heard.push(name));
  const window = platform.windows.create({ width: 1, height: 1 });
  window.on('closed', () => heard.push('closed'));
  return { platform, window, heard };
}

test('a close that is cancelled and repeated from its own listener closes once', async () => {
  const { window, heard } = setUp();
  window.once('closeRequested', ({ cancel }) => {
    cancel();
    // This second request finds no listener, as `once` has used up this one, and so goes through.
    window.close();
  });
  window.close();
  // `closed` must not come from inside `close`, so nothing is heard yet.
  expect(heard).toEqual([]);
  await nextTurn();
  expect(heard).toEqual(['closed', 'allWindowsClosed']);
});

test('a window that refuses stops a quit; the next quit ends the process after the window', async () => {
  const { platform, window, heard } = setUp();
  window.once('closeRequested', ({ cancel }) => cancel());
  platform.app.quit();
  await nextTurn();
  expect([window.isDestroyed(), platform.app.exitCode]).toEqual([false, undefined]);

  platform.app.quit();
  expect(platform.app.exitCode).toBeUndefined();
  await nextTurn();
  // One `beforeQuit` for each attempt. `allWindowsClosed` is absent because a quit is under way.
  expect(heard).toEqual(['beforeQuit', 'beforeQuit', 'closed']);
  expect(platform.app.exitCode).toBe(0);
});

test('a cancelled redirect keeps the document, and a replaced document speaks as gone', async () => {
  const { platform, window } = setUp();
  const { contents } = window;
  platform.messages.handle('frame', ({ frame }) => frame);
  contents.network = (address) => (address.endsWith('/hop') ? { redirect: 'https://b.test/' } : { status: 200 });
  contents.on('willRedirect', ({ cancel }) => cancel());
  await contents.load('https://a.test/');
  const first = contents.bridgeHost;

  // The refusal comes before a new document is committed, so `first` is still the current one and
  // its sender reads `top`.
  expect(contents.navigate('https://a.test/hop')).toBe(false);
  expect(await first.invoke('frame')).toBe('top');
  expect(contents.navigate('https://a.test/next')).toBe(true);
  expect(await first.invoke('frame')).toBe('gone');
});
