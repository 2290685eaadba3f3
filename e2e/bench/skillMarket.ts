/*
 * Measures the market with 1,000 skills that all have the same long text. It counts the code files
 * that were fetched too early, times the way from a card to its text, and then scrolls until all
 * the cards are in the document. The count has a page of its own, since that page is altered
 * before it loads. The detail is timed on the second page before the scrolling, while the list is
 * still at its top.
 */
import { join } from 'node:path';
import { SKILL_MD, textFile } from '@service/market/attachments';
import { plugins } from '@service/market/plugins';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { start } from '../chat/steps';
import { cards, openMarkets } from '../market/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { menu } from '../support/steps';
import type { BenchRow } from './table';

const CARDS = 1000;
/**
 * One step has 648 characters, so the 300 of `LONG_TEXT` make 194,400, a little under 200 KB.
 */
const STEP = `## Step\n\n${'A sentence of some words that says what to do next. '.repeat(12)}\n\n- One\n- Two\n\n`;
const LONG_TEXT = STEP.repeat(300);

/** Markdown and crop code that came with the cards. What the window fetches in idle time, for later, is left out. */
async function lateCodeFetched(page: Page): Promise<number> {
  // An init script, because the function has to be gone before the page's own code looks for it.
  await page.addInitScript(() => Object.assign(window, { requestIdleCallback: undefined }));
  await openMarkets(page);
  const count = await page.evaluate(() => {
    // Matches a file name with a part after the hyphen, such as `/Markdown-abc1.js`, but not
    // `/Markdown.js`.
    const late = /\/(Markdown|VZAvatarEditor)-[^/]*\.js$/;
    return performance.getEntriesByType('resource').filter(({ name }) => late.test(name)).length;
  });
  await page.close();
  return count;
}

/** Scrolls until that many cards are there. The browser reports only tasks of more than 50 ms, so 0 means none. */
export function scrollToCards(page: Page, cards: number) {
  // The clock and the loop are in the page, so the frames are measured without the round trips of
  // a locator.
  return page.locator('.vz-market-page__body').evaluate(async (body, wanted) => {
    const frame = () => new Promise<number>(requestAnimationFrame);
    const seen = { longestTask: 0, longestFrame: 0 };
    const tasks = new PerformanceObserver((list) => {
      seen.longestTask = Math.max(seen.longestTask, ...list.getEntries().map(({ duration }) => duration));
    });
    tasks.observe({ type: 'longtask' });
    // The number of cards is the only way out of the loop, so the market must hold at least as
    // many as are wanted.
    for (let before = await frame(); body.querySelectorAll('.vz-market-grid > *').length < wanted; ) {
      body.scrollBy(0, 300);
      // One scroll step a frame, so the time between two frames includes the work that the step
      // caused.
      const now = await frame();
      seen.longestFrame = Math.max(seen.longestFrame, now - before);
      before = now;
    }
    tasks.disconnect();
    return seen;
  }, cards);
}

/** From the click on the card to the first of its text. The rest of a long one follows by and by. */
function timeDetail(page: Page): Promise<number> {
  const card = cards(page).getByRole('button').first();
  return card.evaluate(async (element: HTMLElement) => {
    const clicked = performance.now();
    element.click();
    // The first list item comes right after the first heading and paragraph of `LONG_TEXT`, so its
    // presence means that the text has begun to show.
    while (!document.querySelector('dialog .vz-markdown li')) await new Promise(requestAnimationFrame);
    return performance.now() - clicked;
  });
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    await service.fillMarket({ type: 'skill', count: CARDS, owner: 'bo' });
    // Every skill gets the text, so it doesn't matter which of them is the first card.
    for (const skill of plugins(service.service).values()) {
      skill.pluginJson = { attachments: [textFile(SKILL_MD, LONG_TEXT)] };
    }
    const profile = await profileOptions(service, { user: 'ann' });
    const late = await lateCodeFetched(await browser.newPage(profile));
    const page = await start(await browser.newPage(profile));
    await menu(page, 'Markets').click();
    const detail = await timeDetail(page);
    // Leaves the detail before the list behind it is scrolled.
    await page.keyboard.press('Escape');
    const { longestTask, longestFrame } = await scrollToCards(page, CARDS);
    return [
      { what: 'Markdown and crop code fetched for the markets', value: late, unit: 'files', budget: 0 },
      { what: 'Skill of 200 KB: click to its first text', value: detail, unit: 'ms', budget: 500 },
      { what: '1,000 skills by scrolling: longest task over 50 ms', value: longestTask, unit: 'ms', budget: 50 },
      { what: '  longest frame', value: longestFrame, unit: 'ms', budget: 50 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
