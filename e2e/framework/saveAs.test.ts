/*
 * Plays saves against a relay that holds the file's bytes back, so a test decides how much has
 * arrived at each moment. `startSaving` sets up the relay, the stored report, the page with a
 * stopped clock and the chosen file, then hands back the held transfer and the progress dialog.
 * The tests move page time and bytes by hand and compare the dialog with what `chosenFile` reads
 * back. The last test uses neither hold nor picker and follows the browser's own download instead.
 */
import { text } from 'node:stream/consumers';
import { downloadUrl, putObject } from '@service/domain/objects';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Service } from '../support/profile';
import { openExamples, stopClock, test } from './frameworkJourney';
import { startRelay } from './relay';

/**
 * 1000 bytes, so one percent is 10 bytes and 99.9 % leaves exactly one byte outstanding.
 */
const REPORT = '0123456789'.repeat(100);
const OLD_CONTENT = 'what the chosen file held before';

/** Saves a stored report. The picker answers at once, with a real file of the browser's private file system. */
async function startSaving(page: Page, service: Service, options?: { announceSize: boolean }) {
  const relay = await startRelay(service.origin);
  putObject(service.service, 'chat/report.pdf', Buffer.from(REPORT), 'application/pdf');
  await openExamples(page, relay.origin);
  await stopClock(page);

  // Must be armed before the page asks for the file, or the relay would pipe the reply straight
  // through. It is awaited only at the end, since it settles once that request has come.
  const transfer = relay.holdNextFile(options);
  await page.evaluate(
    async ({ address, oldContent }) => {
      const file = await (await navigator.storage.getDirectory()).getFileHandle('chosen', { create: true });
      // `pipeTo` closes the writable at its end, and only closing puts the content into the file,
      // so the old content is in place before the save begins.
      await new Blob([oldContent]).stream().pipeTo(await file.createWritable());
      window.showSaveFilePicker = async () => file;
      // Not awaited: the save cannot end while its bytes are held, and `evaluate` would wait for
      // it.
      void window.framework.saveFileAs(address, 'report.pdf');
    },
    { address: downloadUrl(relay.origin, 'chat/report.pdf'), oldContent: OLD_CONTENT },
  );
  return { transfer: await transfer, dialog: page.getByRole('dialog', { name: 'Save file' }) };
}

function chosenFile(page: Page): Promise<string> {
  return page.evaluate(async () => {
    // Reads what has been committed: bytes written to a stream that is still open do not show
    // here.
    const file = await (await navigator.storage.getDirectory()).getFileHandle('chosen');
    return (await file.getFile()).text();
  });
}

test('the dialog counts to 99 %, and shows 100 % for a moment once the file is whole', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  const { transfer, dialog } = await startSaving(page, service);

  // 99.9 % passes 999 of 1000 bytes and must read 99, as rounding up would claim a whole file too
  // early.
  for (const [passed, shown] of [
    [50, 50],
    [99.9, 99],
    [100, 100],
  ] as const) {
    // The page's clock stands still by itself; without this step all portions would arrive at the
    // same page time.
    await page.clock.runFor(250);
    transfer.passUpTo(passed);
    await dialog.getByText(`${shown}% complete`).waitFor();
  }
  expect(await chosenFile(page)).toBe(REPORT);

  // The finished dialog stays for 600 ms: at 599 it is still there with its button disabled, and
  // one more millisecond removes it.
  await page.clock.runFor(599);
  expect(await dialog.getByRole('button', { name: 'Cancel save' }).isDisabled()).toBe(true);
  await page.clock.runFor(1);
  await dialog.waitFor({ state: 'detached' });
});

test('a file of unknown size shows no percentage until its end', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  // Without a content length the page has no total to divide by, so it can show only that saving
  // goes on.
  const { transfer, dialog } = await startSaving(page, service, { announceSize: false });

  transfer.passUpTo(50);
  await page.clock.runFor(1000);
  await dialog.getByText('Saving…').waitFor();
  transfer.passUpTo(100);
  await dialog.getByText('100% complete').waitFor();
  expect(await chosenFile(page)).toBe(REPORT);
});

test('cancelling half-way ends the transfer quietly and leaves the chosen file as it was', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  const { transfer, dialog } = await startSaving(page, service);
  transfer.passUpTo(50);
  await dialog.getByText('50% complete').waitFor();

  // Listened for before the click, since the request may fail at once. It proves that the transfer
  // itself stops, not just that the dialog closes.
  const ended = page.waitForEvent('requestfailed', (request) => request.url().includes('/file/chat/'));
  await dialog.getByRole('button', { name: 'Cancel save' }).click();
  await Promise.all([ended, dialog.waitFor({ state: 'detached' })]);
  expect(await chosenFile(page)).toBe(OLD_CONTENT);
  expect(await page.getByText('Saving to the selected location failed').count()).toBe(0);
});

test('a broken connection falls back to a download, under a newly signed address', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  const { transfer, dialog } = await startSaving(page, service);
  transfer.passUpTo(50);
  await dialog.getByText('50% complete').waitFor();

  const started = page.waitForEvent('download');
  // The hold ended with the first file, so a second request for it passes through the relay whole.
  transfer.cut();
  await page
    .getByText('Saving to the selected location failed; downloaded to the default folder instead: report.pdf')
    .waitFor();
  const download = await started;
  expect([download.suggestedFilename(), await text(await download.createReadStream())]).toEqual(['report.pdf', REPORT]);
  // One address for the save and a fresh one for the fallback.
  expect(await service.requests('file/download/url')).toHaveLength(2);
  expect([await dialog.count(), await chosenFile(page)]).toEqual([0, OLD_CONTENT]);
});

test('a file of another origin is saved without a tab, which only an error page gets', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  const { origin } = await startRelay(service.origin);
  putObject(service.service, 'chat/report.pdf', Buffer.from(REPORT), 'application/pdf');
  await openExamples(page, origin);
  // Safari's pop-up blocker, which knows no click behind an address that was asked for.
  await page.evaluate(() =>
    addEventListener('click', (event) => {
      // A save that relied on such a link in the document would start no download, and the wait
      // for one would run out.
      if (event.target instanceof HTMLAnchorElement && event.target.target === '_blank') event.preventDefault();
    }),
  );
  const tabs: string[] = [];
  page.context().on('page', (tab) => tabs.push(tab.url()));
  const save = (address: string) =>
    page.evaluate((url) => {
      // With no picker to ask, the save has to go through the browser's download.
      window.showSaveFilePicker = undefined;
      return window.framework.saveFileAs(url, 'report.pdf');
    }, address);

  const started = page.waitForEvent('download');
  await save(downloadUrl(origin, 'chat/report.pdf'));
  expect((await started).suggestedFilename()).toBe('report.pdf');
  expect(tabs).toEqual([]);

  // Nothing is stored under this path, so the service answers with an error instead of a file.
  await save(`${origin}/file/chat/none.pdf`);
  await expect.poll(() => tabs).toHaveLength(1);
});
