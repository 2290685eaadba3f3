import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { startTestService } from '@service/testing/testService';
import type { Browser, Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { field, open, start } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { rail } from '../support/steps';
import type { BenchRow } from './table';

const GLANCE_MS = 1000;
/** Until its third minute a window is still as ready as for somebody who has only looked up. */
const SETTLING_MS = 125_000;
const ALONE_MS = 60_000;

/** For the signal in the header, and for the number on the menu of summaries. */
const POLLS = ['/v1/health', '/summary/api/v1/summaries/attention'];

export const menus = (page: Page) => rail(page).locator('.vz-navrail__menus').getByRole('button');

/** Looks at the main menu of that number, and goes back to the first, the chats. */
export async function visitMenu(page: Page, number: number, glanceMs: number): Promise<void> {
  await menus(page).nth(number).click();
  await pause(glanceMs);
  await menus(page).first().click();
}

/** The processor time of all the browser's processes so far, in milliseconds. */
async function processorClock(browser: Browser): Promise<() => Promise<number>> {
  const devtools = await browser.newBrowserCDPSession();
  return async () => {
    const { processInfo } = await devtools.send('SystemInfo.getProcessInfo');
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
  };
}

/**
 * A signed-in window with an open chat that nobody touches, after a visit to every menu. A browser with an empty page
 * stands beside it, since a good part of the time is the browser's own.
 */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const [browser, emptyBrowser] = [await launchBrowser(), await launchBrowser()];
  try {
    await emptyBrowser.newPage();
    const page = await start(await browser.newPage(await profileOptions(service, { user: 'ann' })));
    for (let number = await menus(page).count(); number > 0; number--) await visitMenu(page, number - 1, GLANCE_MS);
    await open(page, 'Design');
    // Whoever has gone to another program has left no blinking caret behind.
    await field(page).blur();
    await pause(SETTLING_MS);

    const others: string[] = [];
    page.on('request', (request) => {
      const { pathname } = new URL(request.url());
      if (!POLLS.includes(pathname)) others.push(pathname);
    });
    const clocks = [await processorClock(browser), await processorClock(emptyBrowser)];
    const readAll = () => Promise.all(clocks.map((clock) => clock()));
    const before = await readAll();
    await pause(ALONE_MS);
    const after = await readAll();
    const [share = 0, emptyShare = 0] = after.map((ms, at) => (100 * (ms - (before[at] ?? 0))) / ALONE_MS);
    return [
      { what: 'A window left alone, in its third minute: processor', value: share, unit: '% of a core', budget: 0.8 },
      { what: '  a browser with an empty page, in the same minute', value: emptyShare, unit: '% of a core' },
      { what: '  requests that are no poll', value: others.length, unit: 'requests', budget: 0 },
    ];
  } finally {
    await browser.close();
    await emptyBrowser.close();
    await service.close();
  }
}
