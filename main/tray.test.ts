/*
 * Runs the whole shell on the in-memory platform and checks the tray from outside, through
 * `desktop.trays`. Drawing is deferred with `setImmediate`, so after a message or a settings
 * change the tests await `settled` before they look.
 */
import { IPC_CONVERSATION_UNREAD_COUNT, IPC_DESKTOP_SETTINGS_SET } from '@shared/channels';
import { expect, test } from 'vitest';
import { recordLog, settled, startTestShell } from './testing/testShell';

test("macOS shows the main window's unread count beside the icon", async () => {
  const { page, desktop, openExtraWindow } = await startTestShell({ system: 'macos' });
  for (const [count, title] of [
    [5, ' 5'],
    [-1, ''],
    ['7', ' 7'],
    ['many', ''],
    [3.7, ' 3'],
  ]) {
    // 5 is shown as it is, and the text '7' is converted. -1 is raised to 0, 'many' isn't a number
    // and counts as 0, and 0 gives an empty title; 3.7 is rounded down to 3.
    page.sendFromPage(IPC_CONVERSATION_UNREAD_COUNT, count);
    await settled();
    expect(desktop.trays[0]?.title).toBe(title);
  }

  // The extra window's 0 must be ignored. Setting nothing then makes the tray redraw, so a count
  // that had been taken over would show.
  (await openExtraWindow()).contents.sendFromPage(IPC_CONVERSATION_UNREAD_COUNT, 0);
  await page.invoke(IPC_DESKTOP_SETTINGS_SET, {});
  await settled();
  expect(desktop.trays).toMatchObject([{ title: ' 3', menu: undefined }]);
  desktop.trays[0]?.emit('secondaryClick');
  expect(desktop.trays[0]?.poppedUpMenu).toHaveLength(3);
});

test('the tray follows its setting, also when that changes before the tray is drawn', async () => {
  const { page, desktop } = await startTestShell({ system: 'windows' });
  const show = (...steps: boolean[]) =>
    Promise.all(steps.map((showOnTray) => page.invoke(IPC_DESKTOP_SETTINGS_SET, { showOnTray }))).then(settled);

  // The last `false` must cancel the draw that `true` has scheduled, or a second tray would appear
  // in the list.
  await show(false, true, false);
  expect(desktop.trays).toMatchObject([{ destroyed: true }]);
  await show(true, true);
  expect(desktop.trays).toMatchObject([{ destroyed: true }, { destroyed: false, tooltip: '穗澜' }]);
});

test('its menu hides the window, and a click brings it back', async () => {
  const { window, desktop } = await startTestShell({ system: 'windows' });
  const [tray] = desktop.trays;
  desktop.clickMenuItem('显示窗口', tray?.menu);
  expect(window.isVisible()).toBe(false);
  tray?.emit('primaryClick');
  expect([window.isVisible(), window.isFocused()]).toEqual([true, true]);
});

test('Linux is never asked for a tray', async () => {
  const log = recordLog();
  // A failed draw is caught and only logged, so the log is where an attempt would show.
  const { page } = await startTestShell();
  page.sendFromPage(IPC_CONVERSATION_UNREAD_COUNT, 5);
  await settled();
  expect(log()).not.toContain('updateTray');
});
