/*
 * Measures two heavy moments of a chat window in a real browser: a flood of messages to a chat
 * that is not open, and a picker with 10,000 people. Both parts share one signed-in page, the
 * burst first. Times are taken with the page's own clock, so the driver's delay stays out of them.
 * The two exported helpers wait for a named row and time a search, and they expect the picker's
 * dialog to be open already.
 */
import { join } from 'node:path';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import type { Locator, Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { chooseInMenu, picker, pickerTab } from '../base/steps';
import { holdRequests, open, start, writeToAnn } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions, type Service } from '../support/profile';
import type { BenchRow } from './table';

const MEMBERS = 10_000;
const STORED_CLAIMS = 10_000;
const BURST = 500;
/**
 * Subtracted from the keyword figure below, so that a search of 340 ms counts as 40 ms of work.
 */
const KEYWORD_PAUSE_MS = 300;

/** The page's time at the frame in which the picker first shows that row. */
export async function rowShown(page: Page, name: string): Promise<number> {
  const selector = `dialog [role=checkbox][aria-label="${name}"]`;
  const time = await page.waitForFunction((css) => document.querySelector(css) && performance.now(), selector);
  return Number(await time.jsonValue());
}

/** In a list of 10,000 people: from the keystroke to the row that it finds. */
export async function searchMs(page: Page, field: Locator): Promise<number> {
  // Listens in the capture phase, so the mark is set before handlers further down do their work,
  // and that work is counted.
  await page.evaluate(() => addEventListener('input', () => performance.mark('typed'), true));
  // The wait is set up along with the typing, since a wait that began afterwards could miss the
  // first frame with the row.
  const [filteredAt] = await Promise.all([rowShown(page, 'Person 990'), field.fill('son 990')]);
  // Takes the oldest mark, so the result holds for one search per page. Without a mark it is NaN
  // and not a time that looks real.
  const typedAt = await page.evaluate(() => performance.getEntriesByName('typed')[0]?.startTime ?? Number.NaN);
  return filteredAt - typedAt;
}

async function measurePicker(page: Page, service: Service): Promise<BenchRow[]> {
  await service.populate({ space_id: SAMPLE_SPACES.acme, people: MEMBERS });
  await writeToAnn(service, 'bo', 'Pass it on');
  await open(page, 'Bo Berg');
  // The members' answer is held back until the wait for the first row is under way, so the moment
  // of drawing cannot slip by while the driver clicks.
  const release = await holdRequests(page, '**/space/*/members*');
  await chooseInMenu(page, 'Pass it on', 'Forward');
  await pickerTab(page, 'All directs').click();
  // Drops the entries of earlier requests, so that the search for '/members' below finds the one
  // that is released now. It also makes room in the browser's limited list of timings.
  await page.evaluate(() => performance.clearResourceTimings());
  const [paintedAt] = await Promise.all([rowShown(page, 'Person 1'), release()]);
  // responseEnd counts from the same start of navigation as performance.now(), so it can be
  // subtracted from paintedAt.
  const answeredAt = await page.evaluate(() => {
    const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    return requests.find(({ name }) => name.includes('/members'))?.responseEnd ?? Number.NaN;
  });
  // Counts the checkboxes in the document, not the members: a limit of 99 beside 10,000 people
  // holds only while the list draws a part of them.
  const rows = await picker(page).getByRole('checkbox').count();

  const keyword = await searchMs(page, picker(page).getByRole('searchbox'));
  return [
    { what: 'Forward picker of 10,000: answer to rows', value: paintedAt - answeredAt, unit: 'ms', budget: 300 },
    { what: '  rows in the document', value: rows, unit: 'rows', budget: 99 },
    { what: '  settled keyword to rows', value: keyword - KEYWORD_PAUSE_MS, unit: 'ms', budget: 50 },
  ];
}

/**
 * Runs in the page, so it can use its argument and the browser's globals but no constant of this
 * module.
 */
function storeClaims(count: number): Promise<unknown> {
  const request = indexedDB.open('zuno-message-attention', 1);
  request.onupgradeneeded = () => {
    const claims = request.result.createObjectStore('alert-claims', { keyPath: 'key' });
    claims.createIndex('expires-at', 'expiresAt');
    // The keys differ, so no claim replaces another, and they expire in an hour, well after the
    // burst.
    for (let key = 0; key < count; key++) claims.put({ key: `old ${key}`, expiresAt: Date.now() + 3_600_000 });
  };
  // Success comes after the upgrade has been committed, so the claims are stored by then. Closing
  // the connection keeps it from blocking others.
  return new Promise((resolve) => request.addEventListener('success', () => resolve(request.result.close())));
}

async function measureBurst(page: Page, service: Service): Promise<BenchRow[]> {
  await page.evaluate(storeClaims, STORED_CLAIMS);
  const seen = await page.evaluateHandle(() => {
    const noted = { longestTask: 0, start: performance.now(), end: 0 };
    // Plays nothing and notes the time instead. Later tones overwrite earlier ones, so `end` stays
    // at the last.
    HTMLMediaElement.prototype.play = async () => {
      noted.end = performance.now();
    };
    new PerformanceObserver((tasks) => {
      for (const { duration } of tasks.getEntries()) noted.longestTask = Math.max(noted.longestTask, duration);
    }).observe({ type: 'longtask' });
    return noted;
  });
  service.seedMessages({ from: 'bo', channel_id: 'everyone', channel_type: 2, count: BURST });
  // Only some messages of a flood ring, so it has ended when the tones have.
  await page.waitForFunction((noted) => noted.end > 0 && performance.now() - noted.end > 3000, seen, { polling: 100 });
  // The three silent seconds of the wait are not in the figure, because `end` was noted at the
  // last tone.
  const { longestTask, start, end } = await seen.jsonValue();
  return [
    {
      what: 'Burst of 500 to a closed chat: longest task (0: none over 50)',
      value: longestTask,
      unit: 'ms',
      budget: 50,
    },
    { what: '  until the last alert, with 10,000 claims stored', value: end - start, unit: 'ms' },
  ];
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    const page = await start(await browser.newPage(await profileOptions(service, { user: 'ann' })));
    page.setDefaultTimeout(120_000);
    await open(page, 'Launch');
    return [...(await measureBurst(page, service)), ...(await measurePicker(page, service))];
  } finally {
    await browser.close();
    await service.close();
  }
}
