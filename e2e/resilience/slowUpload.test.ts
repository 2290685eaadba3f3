// The page's clock runs ahead while a file goes up, so that seconds stand for minutes.
import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { log, open, start } from '../chat/steps';
import { attach } from '../composer/steps';
import { composer, write } from '../mail/composeSteps';
import { folder, mail, openMail } from '../mail/mailSteps';
import { test } from '../support/journey';
import { press } from '../support/steps';

/**
 * The size of 2,000,000 bytes matters, because slowDown derives the speed of the line from it.
 */
const FILE = { name: 'tracks.bin', mimeType: 'application/octet-stream', buffer: Buffer.alloc(2_000_000, 'route') };
/** Of a file in a chat and of a mail. */
const LIMIT_MS = 120_000;
/**
 * A third of the limit, so the loop must take a fourth step, to 160,000 ms, before its total is
 * greater than LIMIT_MS.
 */
const STEP_MS = 40_000;

async function slowDown(page: Page): Promise<void> {
  const network = await page.context().newCDPSession(page);
  await network.send('Network.enable');
  // The uplink is given in bytes per second: 2,000,000 / 5 = 400,000, so the file needs about five
  // real seconds. A value of -1 leaves the download unthrottled.
  const uplink = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: FILE.buffer.length / 5 };
  await network.send('Network.emulateNetworkConditions', uplink);
}

/** Lets minutes go by until that has come true. */
async function passTime(page: Page, isDone: () => Promise<boolean>): Promise<number> {
  let passed = 0;
  // The loop has no limit of its own. Each round adds 40 s to the page's clock for half a real
  // second, so five seconds of upload come to about ten rounds, or 400 s.
  while (!(await isDone())) {
    await page.clock.fastForward(STEP_MS);
    passed += STEP_MS;
    await setTimeout(500);
  }
  return passed;
}

test('a file arrives however long it takes, and is given up when its line is dead', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await page.clock.install();
  await open(await start(page), 'Launch');
  await slowDown(page);
  // The wait is set up before the file is sent, so the request cannot slip by, and no time is
  // skipped until it has begun.
  const begun = page.waitForRequest('**/file/store/**');
  await attach(page, FILE);
  await page.keyboard.press('Enter');
  await begun;
  const sent = log(page).locator('[data-message-seq]').filter({ hasText: FILE.name });
  expect(await passTime(page, () => sent.isVisible())).toBeGreaterThan(LIMIT_MS);

  // A handler that neither answers nor continues leaves the request hanging, which plays the dead
  // line.
  await page.route('**/file/store/**', () => {});
  const upload = page.waitForRequest('**/file/store/**');
  await attach(page, { ...FILE, name: 'second.bin' });
  await page.keyboard.press('Enter');
  await upload;
  const failure = log(page).getByText('Upload failed');
  // After 60 s without progress nothing may be reported yet; the second half reaches the 120 s.
  await page.clock.fastForward(LIMIT_MS / 2);
  expect(await failure.count()).toBe(0);
  await page.clock.fastForward(LIMIT_MS / 2);
  await failure.waitFor();
});

test('a mail with a file goes out however long it takes', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await page.clock.install();
  await openMail(page);
  await write(page, { To: 'pat@example.test', Subject: 'Tracks', Message: 'All of them.' });
  await page.locator('input[type=file]').setInputFiles(FILE);
  await composer(page).getByText('tracks.bin').waitFor();
  // Slowed only once the composer shows the file, so that sending meets the slow line.
  await slowDown(page);
  await press(page, 'Send');
  const closed = async () => (await composer(page).count()) === 0;
  expect(await passTime(page, closed)).toBeGreaterThan(LIMIT_MS);
  await folder(page, 'Sent').click();
  await mail(page, 'Tracks').waitFor();
});
