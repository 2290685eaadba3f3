import { execFile, spawnSync } from 'node:child_process';
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { DesktopProgram } from '../support/DesktopProgram';
import { loginForm, mainWindow, signIn } from '../support/steps';

/** Acts on the screen as the user would. */
export function xdotool({ env }: DesktopProgram, ...command: string[]): string {
  return spawnSync('xdotool', command, { env, encoding: 'utf8' }).stdout.trim();
}

/** The title of the window that has the focus. Asked of the screen: a page under test always thinks it has the focus. */
export function frontWindow(desktop: DesktopProgram): string {
  return xdotool(desktop, 'getactivewindow', 'getwindowname');
}

/** Presses a button of the shell's dialog, once that stands in front. Gives the dialog's text. */
export async function answerDialog(desktop: DesktopProgram, title: string, button: string): Promise<string> {
  await expect.poll(() => frontWindow(desktop), { timeout: 30_000 }).toBe(title);
  const dialog = (await desktop.page((url) => url.hostname === 'tools.invalid')).getByRole('alertdialog');
  const text = await dialog.innerText();
  // The click closes the window that it would wait for, and may do so before the browser has answered.
  const pressed = dialog.getByRole('button', { name: button }).dispatchEvent('click');
  await Promise.all([dialog.page().waitForEvent('close'), pressed.catch(() => {})]);
  return text;
}

export async function startSignedIn(desktop: DesktopProgram, user: string): Promise<Page> {
  const page = await desktop.start();
  await loginForm(page).waitFor();
  await page.evaluate(() => localStorage.setItem('zuno:onboarding:seen', 'seen'));
  await signIn(page, user);
  await mainWindow(page).waitFor();
  return page;
}

export function useUpdater({ pageFolder }: DesktopProgram, desktopUpdaterApiUrl: string): void {
  const file = join(pageFolder, 'desktop-config.json');
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), desktopUpdaterApiUrl }));
}

/** Two seconds, and behind them so much padding that the page has it compressed. */
export async function makeLargeVideo(path: string): Promise<void> {
  const source = '-f lavfi -i testsrc2=size=160x120:duration=2,scale=159:120,setsar=1';
  await promisify(execFile)('ffmpeg', [...`${source} -c:v libvpx -deadline realtime -cpu-used 8`.split(' '), path]);
  appendFileSync(path, Buffer.alloc(9 * 1024 * 1024));
}

/** As the browser's own dialog would, so that the files keep their place on the disk. */
export async function pickFiles(page: Page, field: string, files: string[]): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  const expression = `document.querySelector(${JSON.stringify(field)})`;
  const { result } = await devtools.send('Runtime.evaluate', { expression });
  await devtools.send('DOM.setFileInputFiles', { objectId: result.objectId, files });
}
