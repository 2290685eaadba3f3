/*
 * Measures the mail view with a folder of 10,000 mails and an HTML letter of about 1 MB on top.
 * The service is filled first, then one page goes through the steps in turn: switching between
 * letters, turning pages, standing idle, and typing beside a large attachment. The order matters,
 * since the page turns start from the first page and the idle count needs the news from the clicks
 * to have settled.
 */
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { openMail, SUPPORT } from '../mail/mailSteps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { field, press } from '../support/steps';
import { keyMs } from './mainThread';
import { type BenchRow, median } from './table';

const MAILS = 10_000;
const RUNS = 5;
const POLL_MS = 10_000;
const MEGABYTE = 1024 * 1024;

/** From a click on the element to the frame in which a place of the page holds the text. */
async function clickToTextMs(page: Page, element: string, place: string, text: string): Promise<number> {
  // Clock, click and look all run inside the page, so the driver's round trips are not measured.
  // The text must not be in that place beforehand, or the first look would end the wait.
  return page.evaluate(
    ({ element, place, text }) =>
      new Promise<number>((resolve) => {
        // Read before the click, so that handlers which run during the click are counted.
        const clicked = performance.now();
        const look = () =>
          document.querySelector(place)?.textContent?.includes(text)
            ? resolve(performance.now() - clicked)
            : requestAnimationFrame(look);
        document.querySelector<HTMLElement>(element)?.click();
        requestAnimationFrame(look);
      }),
    { element, place, text },
  );
}

/** Script for one more character in a mail that has a large file. */
async function scriptOfKeyMs(page: Page): Promise<number> {
  await press(page, 'Compose');
  const buffer = Buffer.alloc(20 * MEGABYTE, 'a');
  await page.locator('input[type=file]').setInputFiles({ name: 'big.bin', mimeType: 'application/x-bin', buffer });
  // Waits until the attachment is listed: 20 × 1,048,576 bytes are shown as 20.0 MB.
  await page.getByText('20.0 MB').waitFor();
  // Filling also gives the field the focus, which keyMs relies on for its key presses.
  await field(page, 'Message').fill('Hello');
  return keyMs(page);
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    // Its agent would write a draft for each.
    await service.bot('helper', { answers: false });
    const from = 'pat@example.test';
    await service.mail({ to: SUPPORT, from, subject: 'Mail {n}.', text: 'A line of text. '.repeat(20), count: MAILS });
    // repeat drops the fraction: 1,048,576 / 41 gives 25,575 paragraphs.
    const html = `${'<p>A <b>paragraph</b> of the letter.</p>'.repeat(MEGABYTE / 41)}<p>The end</p>`;
    // Sent after the others, so it stands in the first row of the list.
    await service.mail({ to: SUPPORT, from, subject: 'Long letter', html });

    const page = await openMail(await browser.newPage(await profileOptions(service, { user: 'ann' })));
    await page.getByText('The end').waitFor();

    const letters: number[] = [];
    const turns: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      const row = (number: number) => `.vz-mail-list li:nth-child(${number}) .vz-mail-row__open`;
      // Puts an ordinary mail in place of the letter, so that "The end" is gone before the next
      // click. Its time is not kept.
      await clickToTextMs(page, row(2), '.vz-mail-body', 'A line of text');
      letters.push(await clickToTextMs(page, row(1), '.vz-mail-body', 'The end'));
    }
    // With 30 rows to a page, the first holds the letter and mails 10,000 to 9,972. Run 1
    // therefore waits for "Mail 9971." and run 5 for "Mail 9851.".
    for (let run = 1; run <= RUNS; run++) {
      // The long letter stands above the mails, which are listed from the last.
      const first = `Mail ${MAILS - 30 * run + 1}.`;
      turns.push(await clickToTextMs(page, '.vz-mail-list [aria-label=Next]', '.vz-mail-list li', first));
    }

    // The first answer counts as news, and so does what the clicks have marked as read.
    for (let poll = 0; poll < 2; poll++) await page.waitForRequest(/\/state$/);
    const seen = async () => (await service.requests('mail-gateway')).length;
    // Moves the window to the middle between two polls. With polls at 0 and 10 s it lasts from 5
    // to 15 s and holds one, however little the timers drift.
    await setTimeout(POLL_MS / 2);
    const before = await seen();
    await setTimeout(POLL_MS);
    const idle = (await seen()) - before;
    // The script figure is measured while this list is built, after the idle count, so writing a
    // mail adds no requests to that count.
    return [
      { what: 'Mail, a folder of 10,000: click to next page', value: median(turns), unit: 'ms', budget: 150 },
      { what: '  click to an HTML letter of 1 MB', value: median(letters), unit: 'ms', budget: 300 },
      { what: '  requests in 10 s without anything new', value: idle, unit: 'requests', budget: 1 },
      { what: '  script for a key beside a file of 20 MB', value: await scriptOfKeyMs(page), unit: 'ms', budget: 16 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
