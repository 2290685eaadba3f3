/*
 * Checks that a logout holds even if the browser dies right after it. One profile folder is opened
 * three times in turn: filled with ann's login and closed properly, then used to log out and
 * killed, then opened again to find the login form. State passes between the runs through that
 * folder alone, so each browser must have ended before the next one starts.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { findChromium } from '../../scripts/lib/install.js';
import { test } from '../support/journey';
import { fillStorage, profileOptions } from '../support/profile';
import { loginForm, logOut } from '../support/steps';

/** Ends all processes of the browser at once, as a shutdown does. */
async function kill(context: BrowserContext): Promise<void> {
  const driver = await context.browser()?.newBrowserCDPSession();
  const { processInfo } = (await driver?.send('SystemInfo.getProcessInfo')) ?? { processInfo: [] };
  // Listens before the first kill, because the close event could otherwise pass unnoticed.
  const closed = context.waitForEvent('close');
  for (const { id } of processInfo) process.kill(id, 'SIGKILL');
  await closed;
}

test('whoever signs out stays signed out, though the browser is killed before web storage reaches the disk', async ({
  service,
}) => {
  const folder = mkdtempSync(join(tmpdir(), 'zuno-browser-'));
  // Vitest runs these callbacks in reverse order, so the folder goes last, after the browsers
  // using it are closed.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }));

  async function start() {
    const context = await chromium.launchPersistentContext(folder, { executablePath: findChromium(), locale: 'en-US' });
    onTestFinished(() => context.close());
    const [page = await context.newPage()] = context.pages();
    return { context, page };
  }

  const first = await start();
  await fillStorage(first.page, (await profileOptions(service, { user: 'ann' })).storageState);
  await first.context.close();

  const second = await start();
  await second.page.goto(service.origin);
  await logOut(second.page);
  await loginForm(second.page).waitFor();
  await kill(second.context);

  const third = await start();
  await third.page.goto(service.origin);
  await loginForm(third.page).waitFor();
});
