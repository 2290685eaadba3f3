/*
 * Checks two ways in which a page's address leaves the shell window: as a file in the downloads
 * folder and as a link in the user's browser. Both tests run the real shell around a bare page and
 * play the page's part by calling the bridge or clicking a link. The outcome is read outside the
 * page, from the folder on disk and from the list of addresses that the browser was given.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC_DOWNLOAD_STATUS, IPC_TRUSTED_DOMAINS_GET } from '@shared/channels';
import type { DownloadStatusEvent } from '@shared/desktopRecords';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/desktop';
import { installBareShell, invoke } from './bareShell';
import { redirect } from './smallServer';
import { answerDialog } from './steps';

/** Resolves to the status with which the download ends. */
function download(page: Page, address: string, filename: string): Promise<DownloadStatusEvent> {
  return page.evaluate(
    ([channel, url, name]) =>
      new Promise<DownloadStatusEvent>((resolve) => {
        // Reports of parallel downloads share one channel, and the id picks out those of this
        // call.
        const id = crypto.randomUUID();
        // Listening begins before the request, or the end of a quick download could be missed.
        window.ipc?.on(channel, (_event, status) => {
          if (status.id === id && status.state !== 'started' && status.state !== 'progress') resolve(status);
        });
        void window.ipc?.invoke('download-url', url, name, id);
      }),
    [IPC_DOWNLOAD_STATUS, address, filename] as const,
  );
}

test('files are saved under free names, and a failure leaves the page in its place', async ({ display }) => {
  const { desktop, service } = await installBareShell(display);
  service.routes['/file'] = (response) => redirect(response, '/stored');
  service.routes['/stored'] = (response) => response.writeHead(200, { 'content-type': 'text/plain' }).end('minutes');
  const page = await desktop.start();
  const address = page.url();

  // Both ask for the same name at the same time, so one of them has to move on to “会议 (1).txt”.
  const both = await Promise.all([1, 2].map(() => download(page, `${service.origin}/file`, '会议.txt')));
  expect(both).toMatchObject([{ state: 'completed' }, { state: 'completed' }]);
  expect(await download(page, `${service.origin}/missing`, 'gone.txt')).toMatchObject({ state: 'failed' });

  const folder = join(desktop.home, 'Downloads/穗澜');
  const saved = readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]);
  // The whole folder is compared, so a remnant of the failed download would show up as a third
  // entry.
  expect(Object.fromEntries(saved)).toEqual({ '会议.txt': 'minutes', '会议 (1).txt': 'minutes' });
  expect([page.url(), desktop.pages().length]).toEqual([address, 1]);
});

test('a link opens in the browser after a question, and without one once its host is trusted', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  const page = await desktop.start();
  await page.evaluate(() => {
    document.body.innerHTML = '<a target="_blank" href="https://docs.example/plan?page=2">Plan</a>';
  });

  await page.getByRole('link', { name: 'Plan' }).click();
  const dialog = await desktop.page((url) => url.origin !== 'https://app.local');
  await dialog.getByRole('heading', { name: 'Open the link from “docs.example” in your browser?' }).waitFor();
  // While the question stands, the browser must not have been given the link.
  expect(desktop.opened()).toEqual([]);
  await dialog.getByRole('checkbox').check();
  await answerDialog(desktop, 'Open this link in the browser?', 'Open');
  await expect.poll(() => desktop.opened()).toEqual(['https://docs.example/plan?page=2']);
  expect(await invoke(page, IPC_TRUSTED_DOMAINS_GET)).toEqual(['docs.example']);

  const windows = await page.evaluate(() =>
    ['mailto:a@docs.example', 'https://docs.example/notes'].map((url) => open(url)),
  );
  expect(windows).toEqual([null, null]);
  // The slice drops the link opened above. The mail address names the trusted host too, but what
  // reaches the browser is the web address alone.
  await expect.poll(() => desktop.opened().slice(1)).toEqual(['https://docs.example/notes']);
  await expect.poll(() => desktop.pages()).toHaveLength(1);
});
