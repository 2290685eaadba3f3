/*
 * Measures how much script the list of connectors costs once 2,000 cards are loaded: for one more
 * page, and for a character typed into the search. The market is filled with 2,100 entries, so
 * that five pages of 20 are left after the first 2,000. The appends come before the typing and
 * each makes the list longer for the next.
 */
import { join } from 'node:path';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { cards, marketEntry, marketPage, openMarkets, scrollToEnd } from '../market/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { keyMs, threadClock } from './mainThread';
import { scrollToCards } from './skillMarket';
import { type BenchRow, median } from './table';

const CARDS = 2000;
const PAGE_SIZE = 20;
const RUNS = 5;

/** Script for one more page. Its answer is held until the scrolling has been drawn, which is not what is measured. */
async function appendMs(page: Page): Promise<number> {
  // Taken before the scrolling, since the end of the append is recognised by position: with 2,000
  // cards loaded, the wait is for index 2,019.
  const loaded = await cards(page).count();
  const held = new Promise<() => Promise<void>>((resolve) => {
    void page.route('**/market/api/v1/plugins*', (route) => resolve(() => route.continue()), { times: 1 });
  });
  await scrollToEnd(page);
  const release = await held;
  // The clock is first read while the answer is held, so script that ran up to then stays out of
  // the difference.
  const script = await threadClock(page);
  const before = await script();
  await release();
  await cards(page)
    .nth(loaded + PAGE_SIZE - 1)
    .waitFor({ state: 'attached' });
  return (await script()) - before;
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    await service.fillMarket({ type: 'connector', count: CARDS + RUNS * PAGE_SIZE, owner: 'bo' });
    const page = await openMarkets(await browser.newPage(await profileOptions(service, { user: 'ann' })));
    await marketEntry(page, 'MCP').click();
    await marketPage(page, 'Connectors').getByRole('article').first().waitFor();
    await scrollToCards(page, CARDS);
    const appends: number[] = [];
    while (appends.length < RUNS) appends.push(await appendMs(page));
    // keyMs gets no field, just the page, so the focus has to be in the search box beforehand.
    await page.getByRole('searchbox').focus();
    return [
      { what: '2,000 connectors: script for one more page', value: median(appends), unit: 'ms', budget: 50 },
      { what: '  a character typed into their search', value: await keyMs(page), unit: 'ms', budget: 16 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
