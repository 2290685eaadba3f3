/*
 * Drives notifications from the page's side, over the IPC channels, and checks what the test
 * desktop has on screen and which messages the pages receive. Each test starts its own shell; some
 * open an extra window to tell the owner of a notification from other windows.
 */
import {
  IPC_NOTIFICATION_ACTION_CLICKED,
  IPC_NOTIFICATION_CLICKED,
  IPC_NOTIFICATION_CLOSE,
  IPC_NOTIFICATION_CLOSE_ALL,
  IPC_NOTIFICATION_SHOW,
  IPC_NOTIFICATION_TEST_ICON,
} from '@shared/channels';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { expect, test } from 'vitest';
import { settled, startTestShell } from './testing/testShell';

test('a tag replaces and closes; a notification without one is out of reach', async () => {
  const { page, desktop } = await startTestShell();
  const show = (title: string, tag?: string) => page.invoke(IPC_NOTIFICATION_SHOW, { title, body: '', tag });
  const onScreen = () => desktop.notifications.filter((each) => each.onScreen).map((each) => each.options.title);

  // Sent together, so `new` takes over tag `a` without waiting for `old` to be shown.
  await Promise.all([show('old', 'a'), show('new', 'a'), show('other', 'b'), show('untagged')]);
  await settled();
  expect(onScreen()).toEqual(['new', 'other', 'untagged']);
  // If a late close of `old` had dropped the entry of `new`, this would find nothing to close.
  await page.invoke(IPC_NOTIFICATION_CLOSE, 'a');
  expect(onScreen()).toEqual(['other', 'untagged']);
  await page.invoke(IPC_NOTIFICATION_CLOSE_ALL);
  expect(onScreen()).toEqual(['untagged']);
});

test('a click brings the window that asked to the front and tells only its page', async () => {
  const { page, desktop, openExtraWindow } = await startTestShell();
  const extra = await openExtraWindow();
  const alert = { tag: 't', title: 'Lin', body: 'Hello', channel: { channelID: 'g1', channelType: 2 } };
  // The unknown urgency falls back to `normal` and the icon is dropped; neither makes the request
  // fail.
  expect(await extra.contents.invoke(IPC_NOTIFICATION_SHOW, { ...alert, icon: 'x', urgency: 'odd' })).toBe(true);
  const [notification] = desktop.notifications;
  expect(notification?.options).toEqual({
    title: 'Lin',
    body: 'Hello',
    silent: false,
    urgency: 'normal',
    timeoutType: 'default',
    actions: [],
  });

  extra.minimize();
  // The action goes first and leaves the notification registered, while the click ends that.
  notification?.emit('action', 1);
  notification?.emit('click');
  expect([extra.isFocused(), page.sent]).toEqual([true, []]);
  // `channel` never went to the desktop; it comes back from the request, so that the page knows
  // what was clicked.
  expect(extra.contents.sent).toEqual([
    { channel: IPC_NOTIFICATION_ACTION_CLICKED, payload: { tag: 't', actionIndex: 1 } },
    { channel: IPC_NOTIFICATION_CLICKED, payload: alert },
  ]);
});

test('a notification goes with the page that asked for it, and with no other', async () => {
  const { page, desktop, openExtraWindow } = await startTestShell();
  const extra = await openExtraWindow();
  const show = (title: string, asker = extra.contents) => asker.invoke(IPC_NOTIFICATION_SHOW, { title, body: '' });
  const onScreen = () => desktop.notifications.filter((each) => each.onScreen).map((each) => each.options.title);

  await show('other window', page);
  await show('old page');
  extra.hide();
  // A frame inside the page moves on, but the page that asked is still there.
  extra.contents.emit('navigated', { address: 'about:blank', isMainFrame: false, status: 200 });
  expect(onScreen()).toEqual(['other window', 'old page']);
  // A load in the main frame replaces the page, and its notification goes with it; hiding the
  // window had not done that.
  await extra.contents.load(SHELL_DOCUMENT_URL);
  expect(onScreen()).toEqual(['other window']);

  await show('new page');
  expect(onScreen()).toEqual(['other window', 'new page']);
  extra.destroy();
  expect(onScreen()).toEqual(['other window']);
});

test('the page hears when nothing was shown, so that it can fall back', async () => {
  const { page, desktop } = await startTestShell();
  expect(await page.invoke(IPC_NOTIFICATION_SHOW, null)).toBe(false);
  // The next request is valid; it is the desktop that refuses.
  desktop.showsNotifications = false;
  expect(await page.invoke(IPC_NOTIFICATION_SHOW, { title: 'a', body: 'b' })).toBe(false);
});

test.each([undefined, 'http://localhost:3000/'])(
  'the test notification needs a development run (%s)',
  async (devServerUrl) => {
    const { page } = await startTestShell({ devServerUrl });
    expect(await page.invoke(IPC_NOTIFICATION_TEST_ICON)).toBe(devServerUrl !== undefined);
  },
);
