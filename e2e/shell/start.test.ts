import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  IPC_DESKTOP_SETTINGS_GET,
  IPC_DESKTOP_SETTINGS_SET,
  IPC_KEEP_AWAKE_GET,
  IPC_KEEP_AWAKE_SET,
} from '@shared/channels';
import { expect } from 'vitest';
import type { DesktopProgram } from '../support/DesktopProgram';
import { test } from '../support/desktop';
import { installBareShell, invoke } from './bareShell';

/** Acts on the screen as the user would. */
function xdotool({ env }: DesktopProgram, ...command: string[]): string {
  return spawnSync('xdotool', command, { env, encoding: 'utf8' }).stdout.trim();
}

/** The title of the window that has the focus. Asked of the screen: a page under test always thinks it has the focus. */
function frontWindow(desktop: DesktopProgram): string {
  return xdotool(desktop, 'getactivewindow', 'getwindowname');
}

test('the first start opens one window, and the next finds its session and its settings', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  const page = await desktop.start();
  const address = page.url();
  expect(address).toMatch(/^https:\/\/app\.local\/index\.html\?sid=([0-7][0-9a-z]){3}$/);
  await expect.poll(() => frontWindow(desktop)).toBe('穗澜');
  expect(await page.locator('html').getAttribute('data-desktop')).toBe('true');
  expect(xdotool(desktop, 'getactivewindow', 'getwindowgeometry')).toContain('Geometry: 1200x800');
  expect(desktop.pages()).toHaveLength(1);
  expect(readdirSync(desktop.userData).filter((name) => name.endsWith('.json'))).toEqual(['main-window.json']);

  await invoke(page, IPC_DESKTOP_SETTINGS_SET, { zoomFactor: 1.25 });
  await invoke(page, IPC_KEEP_AWAKE_SET, true);
  await expect.poll(() => page.evaluate('devicePixelRatio')).toBe(1.25);
  await page.evaluate(() => localStorage.setItem('token', 'kept'));
  // Linux has no tray that could hold the window, so closing it ends the program.
  xdotool(desktop, 'key', 'alt+F4');
  await expect.poll(() => desktop.isRunning()).toBe(false);

  const next = await desktop.start();
  expect([next.url(), await next.evaluate(() => localStorage.getItem('token'))]).toEqual([address, 'kept']);
  expect(await invoke(next, IPC_DESKTOP_SETTINGS_GET)).toMatchObject({ zoomFactor: 1.25, launchAtLogin: true });
  expect(await invoke(next, IPC_KEEP_AWAKE_GET)).toBe(true);
  await expect.poll(() => next.evaluate('devicePixelRatio')).toBe(1.25);
});

test('a second launch ends by itself and brings the first window back', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  await desktop.start();
  await expect.poll(() => frontWindow(desktop)).toBe('穗澜');
  xdotool(desktop, 'getactivewindow', 'windowminimize');
  await expect.poll(() => frontWindow(desktop)).toBe('');

  expect(await desktop.launch()).toBe(0);
  await expect.poll(() => frontWindow(desktop)).toBe('穗澜');
  expect(desktop.pages()).toHaveLength(1);
});

test('a former profile is copied, and the program restarts on the copy', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  const former = join(desktop.appData, 'Pelmark');
  for (const folder of ['Local Storage', 'Cache']) mkdirSync(join(former, folder), { recursive: true });
  writeFileSync(join(former, 'Local Storage/data'), 'drafts');
  writeFileSync(join(former, 'keep-awake.json'), '{"keepAwake":true}');
  symlinkSync('Local Storage/data', join(former, 'link'));
  const before = readdirSync(former, { recursive: true });

  const page = await desktop.start();
  expect(await invoke(page, IPC_KEEP_AWAKE_GET)).toBe(true);
  const copied = (name: string) => join(desktop.userData, name);
  expect([readlinkSync(copied('link')), readFileSync(copied('link'), 'utf8')]).toEqual([
    'Local Storage/data',
    'drafts',
  ]);
  expect(['.migrated-from-pelmark', 'Cache'].map(copied).map(existsSync)).toEqual([true, false]);
  expect(readdirSync(former, { recursive: true })).toEqual(before);
  expect(desktop.pages()).toHaveLength(1);

  await page.evaluate(() => void setTimeout(() => window.zunoDesktop?.system.quitApp()));
  await expect.poll(() => desktop.isRunning()).toBe(false);
});

test('a notice of the migration stands in front of the main window until it is dismissed', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  for (const profile of [desktop.userData, join(desktop.appData, 'Pelmark')]) {
    mkdirSync(profile, { recursive: true });
    writeFileSync(join(profile, 'data'), '');
  }
  const notices = join(desktop.appData, '.zuno-migration-notices.json');

  await desktop.start();
  await expect.poll(() => frontWindow(desktop)).toBe('Suilan data migration not performed');
  expect(existsSync(notices)).toBe(false);
  xdotool(desktop, 'key', 'Return');
  await expect.poll(() => [existsSync(notices), frontWindow(desktop)]).toEqual([true, '穗澜']);
});
