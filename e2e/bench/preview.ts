/*
 * Times how long three large files take to show their first content in the preview, and how evenly
 * they scroll. The files are built in memory when the module loads and posted to a test service
 * before the page opens. One page then goes through them in turn. For each, a single function runs
 * inside the page, so that the click, the frames and the long tasks share one clock and no round
 * trip to the browser is counted. Its result comes back as plain numbers, which become rows with a
 * budget.
 */
import { join } from 'node:path';
import { pdf } from '@service/sample/officeFiles';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { log } from '../chat/steps';
import { openReference, postFile } from '../preview/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import type { BenchRow } from './table';

const SCROLL = { frames: 120, pixels: 300 };

/**
 * Numbers start at 1, so `lines(3, String)` gives `['1', '2', '3']`.
 */
const lines = (length: number, line: (number: number) => string) =>
  Array.from({ length }, (_, index) => line(index + 1));

const FILES = [
  {
    name: '251-pages.pdf',
    content: pdf(
      '',
      lines(251, String).map((page) => ({ chapter: page, lines: lines(20, (line) => `Line ${line} of page ${page}`) })),
    ).bytes(),
    first: '.vz-pdf__sheet .textLayer span',
    scroller: '.vz-pdf__pages',
    budget: 1000,
  },
  {
    name: '32530-rows.csv',
    content: lines(
      32_531,
      (row) => `MA-L,${row},"Maker ${row}, Inc.",${row} Long Industrial Park Road Springfield US 12345`,
    ).join('\n'),
    first: '.vz-data-table td',
    scroller: '.vz-data-table',
    budget: 1500,
  },
  {
    name: '5-megabytes.txt',
    content: lines(150_000, (line) => `Line ${line} of a very long register`).join('\n'),
    first: '.vz-source pre',
    scroller: '.vz-source',
    budget: 500,
  },
];

/** Clicks the file, waits for its first content and scrolls through it. All is timed in the page. */
function openAndScroll(page: Page, { name, first, scroller }: (typeof FILES)[number]) {
  return log(page)
    .getByRole('button', { name, exact: true })
    .evaluate(
      async (card: HTMLElement, given) => {
        const frame = () => new Promise<number>(requestAnimationFrame);
        // The callback uses `seen`, which is declared below it. That works because it can't run
        // before `observe` has been called, and by then `seen` is set.
        const tasks = new PerformanceObserver((list) => {
          seen.longestTask = Math.max(seen.longestTask, ...list.getEntries().map(({ duration }) => duration));
        });
        const seen = { opening: 0, longestTask: 0, longestFrame: 0, canvases: 0 };
        tasks.observe({ type: 'longtask' });
        const clicked = performance.now();
        card.click();
        while (!document.querySelector(given.first)) await frame();
        // A frame's callback runs before that frame is painted. One more frame lets the painting
        // of the first content count as well.
        await frame();
        seen.opening = performance.now() - clicked;

        // `before` starts from a fresh frame, so the opening isn't taken for a slow first step.
        // 120 steps of 300 pixels scroll by 36,000 at most.
        for (let count = 0, before = await frame(); count < given.frames; count++) {
          void document.querySelector(given.scroller)?.scrollBy(0, given.pixels);
          const now = await frame();
          seen.longestFrame = Math.max(seen.longestFrame, now - before);
          // Only the sheets of a PDF match, so this stays 0 for the other files and `measure`
          // leaves their row out.
          seen.canvases = Math.max(seen.canvases, document.querySelectorAll('.vz-pdf__sheet canvas').length);
          before = now;
        }
        tasks.disconnect();
        return seen;
      },
      { first, scroller, ...SCROLL },
    );
}

/** Large files, each from the click on its card, with its renderer still to be downloaded. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    for (const { name, content } of FILES) await postFile(service, name, content);
    const page = await openReference(await browser.newPage(await profileOptions(service, { user: 'ann' })));
    const rows: BenchRow[] = [];
    for (const file of FILES) {
      const { opening, longestTask, longestFrame, canvases } = await openAndScroll(page, file);
      const row = (what: string, value: number, budget: number, unit = 'ms') =>
        rows.push({ what: `Preview of ${file.name}: ${what}`, value, unit, budget });
      row('first content', opening, file.budget);
      row('longest task, if over 50 ms', longestTask, 100);
      row('longest frame while scrolling', longestFrame, 50);
      if (canvases > 0) row('most pages drawn at once', canvases, 8, 'canvases');
    }
    return rows;
  } finally {
    await browser.close();
    await service.close();
  }
}
