/*
 * Measures a chat list of 2,000 conversations: how soon it is painted after its data has arrived,
 * how many rows it keeps in the document, and how it behaves while messages pour in. A script
 * added before the first load marks the first paint, and the time is taken between that mark and
 * the end of the sync request. The load test comes after these runs, on the same page, and the
 * rows are counted last, with the list still scrolled.
 */
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { conversations, start, writeToAnn } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions, type Service } from '../support/profile';
import { type BenchRow, median } from './table';

const CONVERSATIONS = 2000;
const RUNS = 5;
const MESSAGES_A_SECOND = 50;
const SECONDS = 4;
const SCROLL_OFFSET = 3000;

/** Runs in the page. Marks the moment after the first frame that has a row. */
function markFirstPaint(): void {
  // Stops at the first row found, so a document gets one mark however often the list changes
  // later.
  const observer = new MutationObserver(() => {
    if (!document.querySelector('#vz-conversationlist li')) return;
    observer.disconnect();
    // The frame's callback runs before the frame is painted, and the timeout inside it comes
    // after, so the mark falls behind the paint.
    requestAnimationFrame(() => setTimeout(() => performance.mark('list-painted')));
  });
  observer.observe(document, { childList: true, subtree: true });
}

async function answerToPaintMs(page: Page): Promise<number> {
  await start(page);
  const waited = await page.waitForFunction(() => {
    // Until both the mark and the request are there the result is falsy, and the wait goes on.
    const [painted] = performance.getEntriesByName('list-painted');
    // The first answer, for which the list waits. The next one only brings it up to date.
    const answer = performance.getEntriesByType('resource').find(({ name }) => name.includes('/conversation/sync'));
    // Start and duration together give the end of the answer. One that starts at 500 and takes
    // 250, with a paint at 900, gives 150 ms.
    return painted && answer && { ms: painted.startTime - answer.startTime - answer.duration };
  });
  return (await waited.jsonValue())?.ms ?? Number.NaN;
}

/** The browser reports only tasks of more than 50 ms, so 0 means that there was none. */
async function underLoad(page: Page, service: Service, senders: string[]) {
  const scroller = page.locator('#vz-conversationlist');
  await scroller.evaluate((list, top) => list.scrollTo({ top }), SCROLL_OFFSET);
  await page.waitForLoadState('networkidle');
  // The handle refers to the live array in the page. Its content is read after the load, so it
  // includes what the observer has added by then.
  const longTasks = await page.evaluateHandle(() => {
    const durations: number[] = [];
    const observer = new PerformanceObserver((tasks) => durations.push(...tasks.getEntries().map((t) => t.duration)));
    observer.observe({ type: 'longtask' });
    return durations;
  });

  const sent: Promise<unknown>[] = [];
  // 50 a second for 4 seconds takes the first 200 senders, each with one message.
  for (const sender of senders.slice(0, MESSAGES_A_SECOND * SECONDS)) {
    // Not awaited here, or a slow answer would lower the rate. The promises are collected and
    // awaited together after the loop.
    sent.push(writeToAnn(service, sender, 'One more'));
    await sleep(1000 / MESSAGES_A_SECOND);
  }
  await Promise.all(sent);
  await conversations(page).getByText('One more').first().waitFor();
  // The 0 is needed when there was no long task: the maximum of nothing would be -Infinity.
  return {
    longestMs: Math.max(0, ...(await longTasks.jsonValue())),
    movedPx: Math.abs((await scroller.evaluate(({ scrollTop }) => scrollTop)) - SCROLL_OFFSET),
  };
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    const { uids } = await service.populate({ space_id: SAMPLE_SPACES.acme, people: CONVERSATIONS, chat_with: 'ann' });
    const profile = await profileOptions(service, { user: 'ann' });
    const page = await browser.newPage({ ...profile, viewport: { width: 1200, height: 800 } });
    // Has to be added before the first load, as it takes effect only in documents that are loaded
    // afterwards.
    await page.addInitScript(markFirstPaint);
    const paints: number[] = [];
    while (paints.length < RUNS) paints.push(await answerToPaintMs(page));
    const { longestMs, movedPx } = await underLoad(page, service, uids);
    const rows = await conversations(page).getByRole('listitem').count();
    return [
      { what: 'List of 2,000 chats: answer to paint', unit: 'ms', value: median(paints), budget: 200 },
      { what: 'Its rows in the document', unit: 'rows', value: rows, budget: 59 },
      { what: '50 messages a second: longest task over 50 ms', unit: 'ms', value: longestMs, budget: 50 },
      { what: 'How far they move the list', unit: 'px', value: movedPx, budget: 0 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
