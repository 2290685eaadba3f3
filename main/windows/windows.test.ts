/*
 * Starts the whole shell on a simulated platform and watches its windows from outside: their
 * addresses and session ids, when they show, what closing them does on each system, and where the
 * menu leads. Each test starts a shell of its own. What an earlier run would have left in the
 * profile is passed in as files, or by starting again on the same home.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  IPC_DESKTOP_SETTINGS_GET,
  IPC_MEDIA_ACCESS_STATUS,
  IPC_OIDC_AUTHORIZE_START,
  IPC_SHOW_CONVERSATIONS,
  IPC_WINDOW_IS_FOCUSED,
} from '@shared/channels';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { describe, expect, test } from 'vitest';
import { API, PROFILE, PROVIDER, settled, startTestShell } from '../testing/testShell';

/**
 * A session id is three bytes, each written as two base-36 digits. The largest byte, 255, is "73",
 * so the first digit of a pair is at most 7.
 */
const WITH_SID = /^https:\/\/app\.local\/index\.html\?sid=([0-7][0-9a-z]){3}$/;
const settingsFile = (settings: object) => ({ [`${PROFILE}/desktop-settings.json`]: settings });

test('the main window keeps its session id across starts; every further window gets a fresh one', async () => {
  const { page, home, openExtraWindow } = await startTestShell();
  const extra = await openExtraWindow();
  expect([page.address(), extra.contents.address()]).toEqual([
    expect.stringMatching(WITH_SID),
    expect.stringMatching(WITH_SID),
  ]);
  expect(extra.contents.address()).not.toBe(page.address());
  // A second start on the same home finds the stored id.
  expect((await startTestShell({ home })).page.address()).toBe(page.address());
  // The id of the extra window is written nowhere.
  expect(readdirSync(join(home, PROFILE))).toEqual(['main-window.json']);
});

// The first file holds an id that doesn't fit the pattern. In the second case a folder has the
// file's name, so the id can be neither read nor written, and the start has to succeed all the
// same.
test.each([{ 'main-window.json': { sid: '../x&y' } }, { 'main-window.json/in-the-way': '' }])(
  'a session file that is of no use (%j) gives a fresh id',
  async (file) => {
    const files = Object.fromEntries(Object.entries(file).map(([name, content]) => [`${PROFILE}/${name}`, content]));
    expect((await startTestShell({ files })).page.address()).toMatch(WITH_SID);
  },
);

test('a window shows only once it is painted, and takes the zoom at each load', async () => {
  const { desktop, newestWindow } = await startTestShell({ files: settingsFile({ zoomFactor: 1.25 }) });
  desktop.clickMenuItem('新建窗口');
  const window = newestWindow();
  // Checked before anything has settled, while the page can't have painted yet.
  expect(window.isVisible()).toBe(false);
  await settled();
  expect([window.isVisible(), window.isFocused(), window.contents.zoomFactor]).toEqual([true, true, 1.25]);
});

test('only a development run trusts the development server and has the developer tools', async () => {
  const devServerUrl = 'http://localhost:3000/';
  const dev = await startTestShell({ devServerUrl });
  // The main window loads the development address as it is, and only further windows get a session
  // id there.
  expect(dev.page.address()).toBe(devServerUrl);
  expect((await dev.openExtraWindow()).contents.address()).toMatch(/^http:\/\/localhost:3000\/\?sid=\w{6}$/);
  expect(dev.window.options.bridge?.arguments).toContain('--zuno-dev-origin=http://localhost:3000');
  await expect(dev.page.invoke(IPC_DESKTOP_SETTINGS_GET)).resolves.toBeDefined();
  dev.desktop.shortcuts.get('ctrl+shift+i')?.();
  expect(dev.page.developerToolsOpen).toBe(true);

  const packaged = await startTestShell();
  // The packaged run shows the very same address, but its channels refuse the page.
  await packaged.page.load(devServerUrl);
  await expect(packaged.page.invoke(IPC_DESKTOP_SETTINGS_GET)).rejects.toThrow('untrusted sender');
  expect([packaged.window.options.developerTools, packaged.desktop.shortcuts.has('ctrl+shift+i')]).toEqual([
    false,
    false,
  ]);
  expect(() => packaged.desktop.clickMenuItem('切换开发者工具')).toThrow();
});

describe('closing', () => {
  // Hiding takes the setting for it and a way back to the window. On Windows that way is the tray
  // icon, so without one the program quits. On macOS the dock icon is enough, and the tray setting
  // changes nothing.
  test.each([
    ['linux', {}, 'quits'],
    ['windows', {}, 'hides'],
    ['windows', { showOnTray: false }, 'quits'],
    ['windows', { closeBehavior: 'quit' }, 'quits'],
    ['macos', { showOnTray: false }, 'hides'],
    ['macos', { closeBehavior: 'quit' }, 'quits'],
  ] as const)('the main window on %s with %j %s', async (system, settings, effect) => {
    const { window, app, openExtraWindow } = await startTestShell({ system, files: settingsFile(settings) });
    // With a second window open, an exit can't merely be the result of the last window closing.
    await openExtraWindow();
    window.close();
    await settled();
    expect(window.isVisible()).toBe(false);
    expect([window.isDestroyed(), app.exitCode]).toEqual(effect === 'quits' ? [true, 0] : [false, undefined]);
  });

  test('the main window takes no other along that would lose something', async () => {
    const { window, app, dialogs, openExtraWindow } = await startTestShell();
    const extra = await openExtraWindow();
    extra.contents.hasUnsavedInput = true;
    window.close();
    await settled();
    // One question was asked, and the window with the unsaved input is still there, so the program
    // has to go on.
    expect([dialogs.questions.length, extra.isDestroyed(), app.exitCode]).toEqual([1, false, undefined]);

    extra.hide();
    // The main window is gone by now, so a second launch has to bring up the one that is left.
    app.emit('secondInstance');
    expect(extra.isVisible()).toBe(true);
    extra.close();
    await settled();
    expect(app.exitCode).toBe(0);
  });

  test('on macOS it leaves full screen before it hides, and comes back with the dock icon', async () => {
    const { window, app, windows } = await startTestShell({ system: 'macos' });
    window.setFullScreen(true);
    window.close();
    // Right after the close the window has left full screen but is still visible. It hides only
    // when the system reports that full screen has ended.
    expect([window.isFullScreen(), window.isVisible()]).toEqual([false, true]);
    await settled();
    expect(window.isVisible()).toBe(false);
    app.emit('activate');
    // The count shows that the old window came back and no second one was made.
    expect([window.isVisible(), windows.all().length]).toEqual([true, 1]);
  });

  test('an extra window is destroyed, and the program goes on', async () => {
    const { app, openExtraWindow } = await startTestShell({ system: 'windows' });
    const extra = await openExtraWindow();
    // The setting for the background concerns the main window alone, so this one doesn't hide.
    extra.close();
    await settled();
    expect([extra.isDestroyed(), app.exitCode]).toEqual([true, undefined]);
  });

  test('macOS runs on without windows, and the dock icon makes a new main window', async () => {
    const { window, page, app, newestWindow } = await startTestShell({ system: 'macos' });
    window.destroy();
    await settled();
    app.emit('activate');
    await settled();
    // The new main window reads the stored session id, so it has the address of the old one.
    expect([app.exitCode, newestWindow().contents.address()]).toEqual([undefined, page.address()]);
  });
});

test('the focus query answers for the window that asks', async () => {
  const { page, openExtraWindow } = await startTestShell();
  const extra = await openExtraWindow();
  // The extra window was opened last and has the focus.
  expect([await page.invoke(IPC_WINDOW_IS_FOCUSED), await extra.contents.invoke(IPC_WINDOW_IS_FOCUSED)]).toEqual([
    false,
    true,
  ]);
});

test('only camera and microphone make the system ask for access', async () => {
  const { page, desktop } = await startTestShell({ system: 'macos' });
  // Both start out undecided. The microphone's answer is what the user granted, while the screen's
  // status is passed on as it is.
  desktop.mediaStatus.set('microphone', 'not-determined').set('screen', 'not-determined');
  expect(await page.invoke(IPC_MEDIA_ACCESS_STATUS, 'microphone')).toBe('granted');
  expect(await page.invoke(IPC_MEDIA_ACCESS_STATUS, 'screen')).toBe('not-determined');
});

test('a navigation to the root loads the page again, without a new session id', async () => {
  const { page } = await startTestShell();
  // False means that the navigation was cancelled. The page is then loaded without any query, so
  // the id in this address gets nowhere.
  expect(page.navigate('https://app.local/?sid=zzzzzz')).toBe(false);
  await settled();
  expect(page.address()).toBe(SHELL_DOCUMENT_URL);
});

describe('the menu', () => {
  test("reloads a provider's page during a sign-on, and leads back to the shell page from anywhere else", async () => {
    const { page, desktop, session } = await startTestShell();
    // No sign-on is running, so the provider's page counts as one that the window strayed to.
    await page.load(PROVIDER);
    desktop.clickMenuItem('刷新');
    await settled();
    expect([page.address(), session.cleared]).toEqual([SHELL_DOCUMENT_URL, []]);

    await page.invoke(IPC_OIDC_AUTHORIZE_START, API, 'code', 'corp', `${API}/authorize`);
    desktop.clickMenuItem('强制刷新');
    await settled();
    // The sign-on has begun, but the window still shows the shell page, so that page is loaded and
    // not reloaded in place. The four loads are the start, the provider and the two menu clicks.
    // Only the forced one clears the cache.
    expect([page.loads.length, page.reloads, session.cleared]).toEqual([4, [], ['cache']]);

    page.navigate(PROVIDER);
    desktop.clickMenuItem('强制刷新');
    await settled();
    // Now the provider's page is showing during the sign-on, so it is reloaded where it is.
    expect([page.address(), page.reloads]).toEqual([PROVIDER, [{ ignoreCache: true }]]);
  });

  test('enters full screen with one click after the window has left it by another way', async () => {
    const { window, desktop } = await startTestShell({ system: 'macos' });
    desktop.clickMenuItem('全屏');
    // The menu isn't told of this. If it kept a state of its own, the next click would only try to
    // leave full screen again.
    window.setFullScreen(false);
    desktop.clickMenuItem('全屏');
    expect(window.isFullScreen()).toBe(true);
  });

  test('shows a hidden window to switch conversations', async () => {
    const { window, page, desktop } = await startTestShell({ system: 'macos' });
    window.hide();
    desktop.clickMenuItem('切换会话');
    // The message alone would change nothing that the user can see, so the window has to show as
    // well.
    expect([window.isVisible(), page.sent]).toEqual([true, [{ channel: IPC_SHOW_CONVERSATIONS }]]);
  });
});
