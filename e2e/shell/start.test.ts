/*
 * Checks what happens between a launch and the main window: the first and second start, a browser
 * that fails, and the move of a former profile into the present one. Most tests lay out files in
 * the data folders before the launch, then read the front window's title, the exit code and the
 * files left behind. Order matters throughout, because a profile must be in place before the
 * program looks for it, and one run must have ended before the next begins.
 */
import {
  existsSync,
  lutimesSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import {
  IPC_DESKTOP_SETTINGS_GET,
  IPC_DESKTOP_SETTINGS_SET,
  IPC_KEEP_AWAKE_GET,
  IPC_KEEP_AWAKE_SET,
} from '@shared/channels';
import { expect } from 'vitest';
import { test } from '../support/desktop';
import { installBareShell, invoke } from './bareShell';
import { answerDialog, frontWindow, xdotool } from './steps';

test('the first start opens one window, and the next finds its session and its settings', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  const page = await desktop.start();
  const address = page.url();
  // The sid consists of three pairs, each a digit from 0 to 7 followed by a digit or small letter,
  // as in “0a7z31”.
  expect(address).toMatch(/^https:\/\/app\.local\/index\.html\?sid=([0-7][0-9a-z]){3}$/);
  await expect.poll(() => frontWindow(desktop)).toBe('穗澜');
  expect(await page.locator('html').getAttribute('data-desktop')).toBe('true');
  expect(xdotool(desktop, 'getactivewindow', 'getwindowgeometry')).toContain('Geometry: 1200x800');
  expect(desktop.pages()).toHaveLength(1);
  // Settings that nobody has changed leave no file, so the window's own record is the one JSON
  // file after a first start.
  expect(readdirSync(desktop.userData).filter((name) => name.endsWith('.json'))).toEqual(['main-window.json']);
  // The mask keeps the permission bits, which must give access to the owner alone.
  expect(statSync(desktop.userData).mode & 0o777).toBe(0o700);

  await invoke(page, IPC_DESKTOP_SETTINGS_SET, { zoomFactor: 1.25 });
  await invoke(page, IPC_KEEP_AWAKE_SET, true);
  await expect.poll(() => page.evaluate('devicePixelRatio')).toBe(1.25);
  await page.evaluate(() => localStorage.setItem('token', 'kept'));
  // Linux has no tray that could hold the window, so closing it ends the program.
  xdotool(desktop, 'key', 'alt+F4');
  // The program must have ended first, or the next launch would merely bring the running one to
  // the front.
  await expect.poll(() => desktop.isRunning()).toBe(false);

  const next = await desktop.start();
  // The address has to be the same, including its sid, for the page to find what it stored under
  // that sid.
  expect([next.url(), await next.evaluate(() => localStorage.getItem('token'))]).toEqual([address, 'kept']);
  // Setting the zoom alone must not lose the other settings: the start at login was not sent, and
  // still has its value.
  expect(await invoke(next, IPC_DESKTOP_SETTINGS_GET)).toMatchObject({ zoomFactor: 1.25, launchAtLogin: true });
  expect(await invoke(next, IPC_KEEP_AWAKE_GET)).toBe(true);
  await expect.poll(() => next.evaluate('devicePixelRatio')).toBe(1.25);
});

test('a second launch ends by itself and brings the first window back', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  await desktop.start();
  await expect.poll(() => frontWindow(desktop)).toBe('穗澜');
  xdotool(desktop, 'getactivewindow', 'windowminimize');
  // An empty title means that no window is in front, which shows that the window is really
  // minimized.
  await expect.poll(() => frontWindow(desktop)).toBe('');

  expect(await desktop.launch()).toBe(0);
  await expect.poll(() => frontWindow(desktop)).toBe('穗澜');
  expect(desktop.pages()).toHaveLength(1);
});

test('a first window that the browser fails to open is no silent end', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  // It agrees to everything, and ends once it is asked for a window.
  const agree = `const [input, output] = [3, 4].map((fd) => new net.Socket({ fd }));
    input.on("data", (calls) => {
      for (const [id] of String(calls).matchAll(/"id":[0-9]+/g)) output.write("{" + id + "}\\0");
    });`;
  // The first call writes down its process number, and exec lets Node take over that same process.
  // A call with “--app=” then kills it. Until that moment a message with “"id":7” is answered by
  // “{"id":7}” and a null byte. The script uses double quotes alone because the shell wraps it in
  // single ones.
  desktop.env.ZUNO_BROWSER = desktop.installCommand(
    'browser',
    `case "$*" in *--app=*) kill $(cat pid);; *) echo $$ > pid; exec node -e '${agree}';; esac`,
  );
  desktop.installCommand('zenity', 'echo "$@" > "$HOME/told"');
  expect(await desktop.launch()).toBe(1);
  expect(readFileSync(join(desktop.home, 'told'), 'utf8')).toContain('The browser has gone.');
});

test('a former profile is copied, and the program restarts on the copy', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  const former = join(desktop.appData, 'Pelmark');
  for (const folder of ['Local Storage', 'Cache']) mkdirSync(join(former, folder), { recursive: true });
  writeFileSync(join(former, 'Local Storage/data'), 'drafts');
  writeFileSync(join(former, 'keep-awake.json'), '{"keepAwake":true}');
  // The link is relative, so a copy of it leads to the copied file and not back into the former
  // profile.
  symlinkSync('Local Storage/data', join(former, 'link'));
  const before = readdirSync(former, { recursive: true });

  const page = await desktop.start();
  expect(await invoke(page, IPC_KEEP_AWAKE_GET)).toBe(true);
  const copied = (name: string) => join(desktop.userData, name);
  expect([readlinkSync(copied('link')), readFileSync(copied('link'), 'utf8')]).toEqual([
    'Local Storage/data',
    'drafts',
  ]);
  // The marker tells that the copy was made. The cache is left out of it.
  expect(['.migrated-from-pelmark', 'Cache'].map(copied).map(existsSync)).toEqual([true, false]);
  expect(readdirSync(former, { recursive: true })).toEqual(before);
  expect(desktop.pages()).toHaveLength(1);

  // The timer lets the call return before the program, and the page with it, goes away.
  await page.evaluate(() => void setTimeout(() => window.zunoDesktop?.system.quitApp()));
  await expect.poll(() => desktop.isRunning()).toBe(false);
});

test('a former profile that its own program still holds is left alone', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  const lock = join(desktop.appData, 'Pelmark/SingletonLock');
  mkdirSync(join(desktop.appData, 'Pelmark/Local Storage'), { recursive: true });
  // The lock is a link whose target is no file but the text “host-number”. The number is that of
  // the test's own process, so it belongs to one that is alive.
  symlinkSync(`${hostname()}-${process.pid}`, lock);

  // The launch is not awaited here, because it lasts until its dialog is gone.
  const ended = desktop.launch();
  await expect.poll(() => frontWindow(desktop)).toBe('Suilan cannot start (data migration in progress)');
  await desktop.quit();
  expect([await ended, existsSync(desktop.userData)]).toEqual([0, false]);

  // As after a crash and a restart of the machine: the number has gone to a younger process.
  lutimesSync(lock, 0, 0);
  // The link now bears the oldest date, from long before the process with its number began. The
  // lock no longer counts, and the profile is copied.
  await desktop.start();
  expect(existsSync(join(desktop.userData, '.migrated-from-pelmark'))).toBe(true);
});

test('a notice of the migration stands in front of the main window until it is dismissed', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  // With data in both places there is nothing to copy without touching the present profile, which
  // is why a notice appears.
  for (const profile of [desktop.userData, join(desktop.appData, 'Pelmark')]) {
    mkdirSync(profile, { recursive: true });
    writeFileSync(join(profile, 'data'), '');
  }
  const notices = join(desktop.appData, '.zuno-migration-notices.json');

  await desktop.start();
  await expect.poll(() => frontWindow(desktop)).toBe('Suilan data migration not performed');
  await desktop.quit();
  // Quitting is no answer to the notice: nothing is recorded, and the next start shows it again.
  expect(existsSync(notices)).toBe(false);

  await desktop.start();
  await answerDialog(desktop, 'Suilan data migration not performed', 'OK');
  await expect.poll(() => [existsSync(notices), frontWindow(desktop)]).toEqual([true, '穗澜']);
});

test('a migration that fails is tried at three starts, then paused until its file is deleted', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  // The longest path that the system allows. It doesn't fit below the staging directory, whose name is longer.
  const former = join(desktop.appData, 'Pelmark');
  let deepest = former;
  // Names of 200 characters stay below the limit of 255 for a single name. The last one fills what
  // remains: from a length of 4000, a slash and 91 letters lead to 4092.
  while (deepest.length < 4090) deepest = join(deepest, 'd'.repeat(Math.min(200, 4091 - deepest.length)));
  mkdirSync(deepest, { recursive: true });
  const breadcrumb = join(former, '.migration-failed.json');
  const attempts = () => JSON.parse(readFileSync(breadcrumb, 'utf8')).attempts;

  for (const attempt of [1, 2, 3]) {
    await desktop.start();
    await answerDialog(desktop, 'Suilan data migration incomplete', 'OK');
    await desktop.quit();
    // The count is kept in the former profile, so it outlasts a failed attempt, which must leave
    // no half-made profile behind.
    expect([attempts(), existsSync(desktop.userData)]).toEqual([attempt, false]);
  }

  await desktop.start();
  // The fourth start must name the file to the user, since deleting it is the way to another
  // attempt.
  expect(await answerDialog(desktop, 'Suilan data migration paused', 'OK')).toContain(breadcrumb);
  await desktop.quit();

  rmSync(breadcrumb);
  await desktop.start();
  // With the file gone the count starts over, so this is a first attempt and not a fourth.
  expect(attempts()).toBe(1);
});
