/*
 * Measures an open conversation with 10,000 messages on the built page: the burst that brings
 * them, then live messages, typing, scrolling, jumps and reopening. All steps share one browser
 * page and build on each other. The conversation is open before the burst, so the messages arrive
 * live and stay loaded for what follows. Reopening comes last because it leaves the conversation.
 */
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { distanceToEnd, field, log, open, start } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions, type Service } from '../support/profile';
import { chatClickMs } from './chatClick';
import { countDrawnAgain, longestTaskDuring, threadClock } from './mainThread';
import { type BenchRow, median, medianOf } from './table';

const LOADED = 10_000;
const LIVE_MESSAGES = 100;
const OPENINGS = 7;
/** Sooner, the next click on a row would pass for the second half of a double click. */
const BETWEEN_CLICKS_MS = 1000;
const SCROLLED_PX = 20_000;
const WHEEL_STEP_PX = 200;
const FROM_BO = { from: 'bo', channel_id: 'ann', channel_type: 1 };
const LONGER = ' and a **longer** remark that goes on for a while, so that rows differ in their height.';

/**
 * Every fifth text gets the longer remark twice: "Message 4" stays short, "Message 5" is long.
 */
const textsOf = (word: string) => (number: number) => ({
  type: 1,
  content: `${word} ${number}${LONGER.repeat(number % 5 ? 0 : 2)}`,
});

/** Watches from inside the page, frame by frame: the driver's own waiting would be measured too. */
const endsWith = (page: Page, text: string) =>
  page.waitForFunction(
    (last) => [...document.querySelectorAll('[role=log] .vz-msg-text')].at(-1)?.textContent.startsWith(last),
    text,
    { timeout: 120_000 },
  );

/** All script of the page counts: socket, model, alert, conversation list and rows. */
async function scriptPerLiveMessage(page: Page, service: Service): Promise<number> {
  const scriptMs = await threadClock(page);
  const costs: number[] = [];
  for (let number = 1; number <= LIVE_MESSAGES; number++) {
    const before = await scriptMs();
    await service.message({ ...FROM_BO, payload: { type: 1, content: `Live ${number}` } });
    // Leaves the page time to deal with the message before the clock is read. Script that runs
    // later than this is counted for the next message.
    await pause(100);
    costs.push((await scriptMs()) - before);
  }
  // Makes sure that the messages were really drawn, as the costs alone would look best on a page
  // that ignored them.
  await endsWith(page, `Live ${LIVE_MESSAGES}`);
  return median(costs);
}

async function longestFrameWhileScrollingUp(page: Page): Promise<number> {
  const frames = await page.evaluateHandle(() => {
    const times: number[] = [];
    // push returns the new length, which is never 0, so the next frame is always requested.
    const note = (time: number) => times.push(time) && requestAnimationFrame(note);
    requestAnimationFrame(note);
    return times;
  });
  // The wheel acts on what is under the mouse, so the pointer has to be over the list first.
  await log(page).hover();
  while ((await distanceToEnd(page)) < SCROLLED_PX) await page.mouse.wheel(0, -WHEEL_STEP_PX);
  const times = await frames.jsonValue();
  // The slice is shifted by one, so times[at] is the frame before: 0, 16 and 50 give gaps of 16
  // and 34, and the result is 34.
  return Math.max(...times.slice(1).map((time, at) => time - (times[at] ?? time)));
}

/** From a drag of the scroll bar to a part that was never drawn, until that is painted. */
function drawElsewhereMs(page: Page, share: number): Promise<number> {
  return log(page).evaluate(async (list, share) => {
    const began = performance.now();
    list.scrollTop = list.scrollHeight * share;
    // A frame draws the new part, and the timer set in it fires once that is done.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return performance.now() - began;
  }, share);
}

/** From the click until the rows are painted, with the request for them. */
async function openingMs(page: Page): Promise<number> {
  // chatClickMs waits for a change of conversation, so another one has to be open before the click
  // on Bo Berg.
  await open(page, 'Launch');
  await pause(BETWEEN_CLICKS_MS);
  return chatClickMs(page, 'Bo Berg');
}

/** The built page in a real browser. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    const profile = await profileOptions(service, { user: 'ann' });
    const page = await start(await browser.newPage({ ...profile, viewport: { width: 1200, height: 800 } }));
    await open(page, 'Bo Berg');
    await pause(1000);

    // The seeding happens inside the watched step, so that the long tasks it causes are seen.
    const burst = await longestTaskDuring(page, () => {
      service.seedMessages({ ...FROM_BO, count: LOADED, payload: textsOf('Message') });
      // 10,000 is divisible by 5, so this text goes on with the remark. That is why endsWith
      // compares the beginning and not the whole.
      return endsWith(page, `Message ${LOADED}`);
    });
    // Read before anything else scrolls: it tells whether the list has followed the new messages
    // to its end.
    const leftBelow = await distanceToEnd(page);
    await pause(1000);
    const live = await scriptPerLiveMessage(page, service);
    const typing = await countDrawnAgain(log(page), 'article', () =>
      field(page).pressSequentially('a few words', { delay: 30 }),
    );
    const frame = await longestFrameWhileScrollingUp(page);
    // Each run number stands for one eighth of the height, so run 3 goes to 0.375 of it and the
    // runs draw different parts.
    const drawing = await medianOf(OPENINGS, (run) => drawElsewhereMs(page, run / (OPENINGS + 1)));
    const opening = await medianOf(OPENINGS, () => openingMs(page));
    return [
      { what: 'Burst of 10,000 messages: longest task over 50 ms', unit: 'ms', value: burst, budget: 50 },
      { what: 'After it: distance to the end', unit: 'px', value: leftBelow, budget: 2 },
      { what: '10,000 loaded: script for one more message', unit: 'ms', value: live, budget: 6 },
      { what: '10,000 loaded: rows drawn by typing', unit: 'rows', value: typing, budget: 0 },
      { what: '10,000 loaded: longest frame, scrolling 20,000 px', unit: 'ms', value: frame, budget: 50 },
      { what: '10,000 loaded: drawing another part of the list', unit: 'ms', value: drawing, budget: 100 },
      { what: 'Click to drawn list, in a chat of 10,000', unit: 'ms', value: opening, budget: 100 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
