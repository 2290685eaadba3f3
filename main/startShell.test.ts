/*
 * Starts the whole shell on a temporary home and watches it from outside: windows, dialogs, exit
 * code, restart and log. Tests that need several launches pass the same `home` on, so a later
 * start finds what an earlier one left on disk. They cover the single running instance, the move
 * from the former product's profile, deep links, and the ways in which the process ends.
 */
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  IPC_DEEP_LINK,
  IPC_KEEP_AWAKE_GET,
  IPC_QUIT_APP,
  IPC_RESTART_APP,
  IPC_UPDATE_CHECK,
  IPC_UPDATE_ERROR,
} from '@shared/channels';
import { describe, expect, test, vi } from 'vitest';
import { createHome, PROFILE, recordLog, settled, startTestShell, useFakeClock } from './testing/testShell';

const OLD = 'appData/Pelmark';
const FORMER_PROFILE = { [`${OLD}/keep-awake.json`]: { keepAwake: true } };

// The second launch is one that finds the lock taken. The first is told by an event, which the
// test emits itself.
test('a second launch quits without a word, and the first comes to the front', async () => {
  const { window, app, home } = await startTestShell();
  const second = await startTestShell({ home, lockTaken: true });
  expect([second.app.exitCode, second.windows.all(), second.dialogs.errors]).toEqual([0, [], []]);

  window.minimize();
  app.emit('secondInstance');
  expect([window.isMinimized(), window.isFocused()]).toEqual([false, true]);
});

test('a second launch while the first is ending starts the program again', async () => {
  const { window, app } = await startTestShell();
  // The close comes first, so the event finds a shell that is already ending and has no window to
  // bring forward.
  window.close();
  app.emit('secondInstance');
  expect(app.restart).toEqual({ programPath: undefined });
});

test('the updater answers the main window', async () => {
  const { page } = await startTestShell({ config: { updaterApiUrl: undefined } });
  page.sendFromPage(IPC_UPDATE_CHECK);
  // The answer arrives later, so the list is polled.
  await expect
    .poll(() => page.sent)
    .toMatchObject([{ channel: IPC_UPDATE_ERROR, payload: { code: 'updater-api-not-configured' } }]);
});

describe('migration', () => {
  // The lock is taken on the former directory, so a running former product is noticed before
  // anything is copied: the new profile must not even exist. The odd case of the locale must still
  // select the Chinese text.
  test("a launch beside the former product loses the lock on that product's profile and says why", async () => {
    const { app, dialogs, windows, home } = await startTestShell({
      files: FORMER_PROFILE,
      lockTaken: true,
      locale: 'ZH-tw',
    });
    expect(app.lockDirectory).toBe(join(home, OLD));
    expect(dialogs.errors).toMatchObject([{ title: '穗澜 无法启动（数据迁移中）' }]);
    expect([app.exitCode, windows.all(), existsSync(join(home, PROFILE))]).toEqual([0, [], false]);
  });

  // The first start only copies and restarts. The second finds the preference in the new profile,
  // and the former one still holds its single file, with nothing added.
  test('ends in a restart without a window, and the next process runs on the copy', async () => {
    const { app, windows, home } = await startTestShell({ files: FORMER_PROFILE });
    expect([app.restart, app.exitCode, windows.all()]).toEqual([{ programPath: undefined }, 0, []]);

    const next = await startTestShell({ home });
    expect(next.app.lockDirectory).toBe(join(home, PROFILE));
    expect(await next.page.invoke(IPC_KEEP_AWAKE_GET)).toBe(true);
    expect(readdirSync(join(home, OLD))).toEqual(['keep-awake.json']);
  });

  test('fails three times on the former profile, pauses with one notice, and tries again when asked', async () => {
    const home = createHome(FORMER_PROFILE);
    const breadcrumb = join(home, OLD, '.migration-failed.json');
    // No file system takes a name that is longer than this one, as the staging directory's is.
    const name = 'n'.repeat(250);
    const starts = [];
    // Starts one to three fail and say so, the fourth announces the pause, and the fifth is
    // silent. Each of them still runs on the former profile, as the keep-awake answer shows.
    for (let start = 0; start < 5; start++) {
      const { dialogs, page } = await startTestShell({ home, config: { name } });
      expect(await page.invoke(IPC_KEEP_AWAKE_GET)).toBe(true);
      starts.push(dialogs.errors);
    }
    const failed = [{ title: 'Suilan data migration incomplete' }];
    const paused = [{ title: 'Suilan data migration paused', message: expect.stringContaining(breadcrumb) }];
    expect(starts).toMatchObject([failed, failed, failed, paused, []]);

    // Removing the breadcrumb is how a user asks for another attempt. This start has the usual
    // short name again, so the copy succeeds and ends in a restart.
    rmSync(breadcrumb);
    expect((await startTestShell({ home })).app.restart).toBeDefined();
  });

  test('a notice shows over the main window, and comes again until it has been dismissed', async () => {
    const home = createHome(FORMER_PROFILE);
    mkdirSync(join(home, PROFILE));
    // A new profile with a file of unknown origin keeps the migration from being performed.
    writeFileSync(join(home, PROFILE, 'foreign.txt'), 'x');
    let windowsBehindDialog = 0;
    await startTestShell({
      home,
      prepare({ dialogs, windows }) {
        // Counts the visible windows at the moment of the notice, then fails, so the notice
        // doesn't count as dismissed. The second start must show it again, and the third must not.
        dialogs.dismissError = () => {
          windowsBehindDialog = windows.all().filter((window) => window.isVisible()).length;
          return Promise.reject(new Error('never dismissed'));
        };
      },
    });
    expect(windowsBehindDialog).toBe(1);
    expect((await startTestShell({ home })).dialogs.errors).toMatchObject([
      { title: 'Suilan data migration not performed' },
    ]);
    expect((await startTestShell({ home })).dialogs.errors).toEqual([]);
  });
});

test('only sound deep links reach the page, and none reaches the log whole', async () => {
  const log = recordLog();
  const { app, page } = await startTestShell({
    system: 'macos',
    // The microtask delivers this link during the start, before the main window can take it.
    prepare: ({ app }) => queueMicrotask(() => app.emit('openAddress', 'pelmark://early?token=1')),
  });
  // Only the first link is sound. The others name a file in their query, have a foreign scheme or
  // are no address, and each contains "token", so that the last check catches any link logged in
  // full.
  const links = ['pelmark://x/y?token=1', 'pelmark://x?token=FILE:/a', 'https://x/?token=1', 'token', 'data:,token'];
  for (const link of links) app.emit('openAddress', link);

  expect(page.sent).toEqual([{ channel: IPC_DEEP_LINK, payload: links[0] }]);
  expect(log()).toContain('Deep link dropped: main window not ready: pelmark://early');
  expect(log()).toContain('onOpenDeepLink pelmark://x/y');
  expect(log()).not.toContain('token');
});

describe('the end of the process', () => {
  // With the default settings closing a window only hides it on this system, so the page's quit
  // has to override that.
  test("the page's quit closes a window that would otherwise hide, and releases tray and shortcuts", async () => {
    const { page, app, desktop } = await startTestShell({ system: 'windows' });
    page.sendFromPage(IPC_QUIT_APP);
    await settled();
    expect([app.exitCode, desktop.trays[0]?.destroyed, desktop.shortcuts.size]).toEqual([0, true, 0]);
  });

  // Nothing is awaited between the message and the check, so the exit must happen within the
  // handler.
  test("the page's restart exits at once", async () => {
    const { page, app } = await startTestShell();
    page.sendFromPage(IPC_RESTART_APP);
    expect([app.restart, app.exitCode]).toEqual([{ programPath: undefined }, 0]);
  });

  test("the menu's quit exits after a second", async () => {
    // Set before the start, so that timers made by the shell run on this clock too.
    useFakeClock();
    const { app, desktop } = await startTestShell({ system: 'macos' });
    desktop.clickMenuItem('退出');
    await settled();
    vi.advanceTimersByTime(999);
    expect(app.exitCode).toBeUndefined();
    vi.advanceTimersByTime(1);
    expect(app.exitCode).toBe(0);
  });

  // The main window has nothing to lose here; the question must come from the extra window and
  // have it as parent. Quitting twice while the question is open must not ask twice. The first
  // answer leaves the program running, and button 0 lets the next quit go through.
  test.each<[string, (shell: Awaited<ReturnType<typeof startTestShell>>) => void]>([
    ['menu', ({ desktop }) => desktop.clickMenuItem('退出')],
    ['page', ({ page }) => page.sendFromPage(IPC_QUIT_APP)],
  ])('the quit of the %s asks first when any window would lose something', async (_, quit) => {
    useFakeClock();
    const shell = await startTestShell();
    const { app, dialogs } = shell;
    const extra = await shell.openExtraWindow();
    extra.contents.hasUnsavedInput = true;
    quit(shell);
    quit(shell);
    await settled();
    // The menu's quit takes a second, so that time must pass before a missing exit code proves
    // anything.
    vi.advanceTimersByTime(1000);
    expect([dialogs.questions, app.exitCode]).toMatchObject([[{ title: 'Quit Suilan?', parent: extra }], undefined]);

    dialogs.answer = () => ({ button: 0, checked: false });
    quit(shell);
    await settled();
    vi.advanceTimersByTime(1000);
    expect(app.exitCode).toBe(0);
  });

  test('asks first while a file is being saved', async () => {
    const { app, dialogs, page, session, window } = await startTestShell();
    const download = session.beginDownload(page, ['https://files.example/a']);
    page.sendFromPage(IPC_QUIT_APP);
    await settled();
    expect([dialogs.questions, app.exitCode]).toMatchObject([[{ title: 'Quit Suilan?', parent: window }], undefined]);

    // With the download finished, the second quit asks nothing: the count stays at 1 and the
    // process exits.
    download.finish();
    page.sendFromPage(IPC_QUIT_APP);
    await settled();
    expect([dialogs.questions.length, app.exitCode]).toEqual([1, 0]);
  });
});
