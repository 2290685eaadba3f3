/*
 * Measures the contacts of a space with 10,000 people: the time from the arrival of the member
 * list to its first painted rows, and the longest frame while the list scrolls. Each of the five
 * rounds starts the page anew and then opens the contacts with a click. The scrolling uses the
 * list that the last round has left open.
 */
import { join } from 'node:path';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { start } from '../chat/steps';
import { contacts } from '../mainWindow/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { menu } from '../support/steps';
import { type BenchRow, median } from './table';

const RUNS = 5;

/** Runs in the page. Answers after the first frame that has a row. */
function answerToPaintMs(): Promise<number> {
  // Drops earlier entries, so that the answers found below belong to this opening.
  performance.clearResourceTimings();
  return new Promise((resolve) => {
    const painted = () => {
      const answers = performance.getEntriesByType('resource').filter(({ name }) => /\/space\/\w+\/members/.test(name));
      // Counts from the end of the latest answer: one that started at 100 and took 80 ended at
      // 180, and a paint at 230 gives 50 ms. Without a matching request the maximum is -Infinity
      // and the result Infinity.
      resolve(performance.now() - Math.max(...answers.map(({ startTime, duration }) => startTime + duration)));
    };
    const observer = new MutationObserver(() => {
      if (!document.querySelector('.vz-contacts li')) return;
      observer.disconnect();
      // The observer is called before the new rows are painted. The frame and the timer after it
      // move the reading past the painting.
      requestAnimationFrame(() => setTimeout(painted));
    });
    observer.observe(document, { childList: true, subtree: true });
  });
}

/**
 * Scrolls 120 px in each of 120 frames, 14,400 px in all, and keeps the longest gap between two
 * frames.
 */
function longestFrameMs(page: Page): Promise<number> {
  return contacts(page)
    .locator('.vz-long-list')
    .evaluate(async (list) => {
      let [longest, last] = [0, performance.now()];
      for (let frame = 0; frame < 120; frame++) {
        list.scrollTop += 120;
        await new Promise(requestAnimationFrame);
        [longest, last] = [Math.max(longest, performance.now() - last), performance.now()];
      }
      return longest;
    });
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    await service.populate({ space_id: SAMPLE_SPACES.acme, people: 10_000 });
    const page = await browser.newPage(await profileOptions(service, { user: 'ann' }));
    const paints: number[] = [];
    while (paints.length < RUNS) {
      await start(page);
      await page.waitForLoadState('networkidle');
      // The watcher is sent ahead of the click, so that it is observing when the rows arrive.
      const [ms] = await Promise.all([page.evaluate(answerToPaintMs), menu(page, 'Contacts').click()]);
      paints.push(ms);
    }
    return [
      { what: 'Contacts of 10,000: answer to paint', unit: 'ms', value: median(paints), budget: 300 },
      { what: '  longest frame while scrolling', unit: 'ms', value: await longestFrameMs(page), budget: 100 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
