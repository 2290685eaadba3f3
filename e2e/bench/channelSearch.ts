/*
 * Measures search inside one conversation on the built page: the wait from a keystroke to new
 * rows, then the script time for one more page of hits and for one more character in a long list.
 * One browser page goes through all of it in order. The typing leaves the list of the last keyword
 * open, the scrolling lengthens that list past 1,000 hits, and the final key press is timed with
 * the long list in place.
 */
import { join } from 'node:path';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { keywordField, loadedHits, openSearchIn, scrollToEnd } from '../search/channelSteps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { type BenchRow, median } from './table';

const MESSAGES = 100_000;
const LOADED_HITS = 1000;
const RUNS = 5;

/** From the key to the frame that has its rows. Those of the last answer stay until then. */
async function keyToRowsMs(page: Page, keyword: string): Promise<number> {
  // The promise is wrapped in an object so that evaluateHandle returns at once. A bare promise
  // would be awaited there, and the input that settles it is made only after this call.
  const measured = await page.evaluateHandle(() => ({
    ms: new Promise<number>((resolve) => {
      const before = document.querySelector('search li');
      const watch = ({ timeStamp }: Event) => {
        // Two states mean "not yet": the first row of the last answer is still there, or the list
        // is empty. The event's timeStamp and performance.now() count from the same origin, so
        // their difference is the wait.
        const look = () =>
          [before, null].includes(document.querySelector('search li'))
            ? requestAnimationFrame(look)
            : resolve(performance.now() - timeStamp);
        requestAnimationFrame(look);
      };
      document.addEventListener('input', watch, { once: true });
    }),
  }));
  await keywordField(page).fill(keyword);
  return measured.evaluate(({ ms }) => ms);
}

/** One conversation of 100,000 messages, all of which match. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    await service.messages({ from: 'ann', channel_id: 'design', channel_type: 2, count: MESSAGES, text: 'needle {n}' });
    const profile = await profileOptions(service, { user: 'ann' });
    const page = await browser.newPage({ ...profile, viewport: { width: 1200, height: 800 } });
    await openSearchIn(page, 'Design');
    const waits: number[] = [];
    // A new keyword for each run, from "needle 1" to "needle 5", so that each has an answer of its
    // own to wait for.
    while (waits.length < RUNS) waits.push(await keyToRowsMs(page, `needle ${waits.length + 1}`));

    const devtools = await page.context().newCDPSession(page);
    await devtools.send('Performance.enable');
    // The counter is cumulative and in seconds, hence the difference and the factor of 1000 in
    // scriptMsOf.
    const scriptSeconds = async () =>
      (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0;
    const scriptMsOf = async (step: () => Promise<unknown>) => {
      const before = await scriptSeconds();
      await step();
      // A timer set within a frame's callback fires after that frame, so the script of the drawing
      // is counted too.
      await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
      return ((await scriptSeconds()) - before) * 1000;
    };

    // The answer is held until the scrolling has been drawn, which is not what is measured.
    const appends: number[] = [];
    // Runs until 1,100 hits are loaded. With 20 a page, the last five passes start at 1,000, 1,020
    // and so on to 1,080, and those are the ones whose median is reported.
    for (let loaded = await loadedHits(page); loaded < LOADED_HITS + RUNS * 20; loaded = await loadedHits(page)) {
      const held = new Promise<() => Promise<void>>((resolve) => {
        // Must be in place before the scrolling, which causes the request. It holds one request
        // and then steps aside.
        void page.route('**/_search_all', (route) => resolve(() => route.continue()), { times: 1 });
      });
      await scriptMsOf(() => scrollToEnd(page));
      const release = await held;
      const grown = page.locator(`search li[aria-setsize="${loaded + 20}"]`).first();
      appends.push(await scriptMsOf(() => release().then(() => grown.waitFor())));
    }
    // Goes to the keyword field, which fill has focused. This is a single sample, not a median.
    const typing = await scriptMsOf(() => page.keyboard.press('x'));

    return [
      { what: 'Search in 100,000 messages: key to rows', unit: 'ms', value: median(waits), budget: 550 },
      { what: '1,000 hits: script for one more page', unit: 'ms', value: median(appends.slice(-RUNS)), budget: 16 },
      { what: '1,000 hits: script for a typed character', unit: 'ms', value: typing, budget: 16 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
