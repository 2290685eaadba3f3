/*
 * Measures how fast the page starts and how much it loads and keeps in memory. The script for the
 * sign-in is weighed once. Then come seven runs, and each takes an almost empty page, a sign-in in
 * a new profile, and the return of a user who is signed in. The empty page gives the baseline, so
 * that the limits are multiples of what the browser itself needs on this machine. The desktop
 * figures are added at the end, from the same service.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { SAMPLE_PASSWORD, SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import type { Browser, Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { launchBrowser } from '../support/browser';
import { type Profile, profileOptions, type Service } from '../support/profile';
import { field, loginForm } from '../support/steps';
import { measureDesktop } from './desktopStart';
import { type BenchRow, median } from './table';

export const SIGN_IN_SCRIPT_BUDGET_KB = 180;
const RUNS = 7;
const pageFolder = join(dist, 'page');

/** Runs in the page: marks the moment at which it can be used, since on a slow machine the driver looks only later. */
function markField(): void {
  // Runs before the page's own scripts, when the field does not exist yet, hence an observer and
  // not a single look.
  const observer = new MutationObserver(() => {
    if (!document.querySelector('input[type=password]')) return;
    performance.mark('field');
    // Later changes would otherwise set further marks and go on costing time.
    observer.disconnect();
  });
  // Watches the document itself, since its body may not be there this early.
  observer.observe(document, { childList: true, subtree: true });
}

/** Opens the sign-in page and weighs the scripts that it had asked for when it could be used. */
export async function signInScriptKB(page: Page, origin: string): Promise<number> {
  // Must come before the navigation, as init scripts apply to documents that are loaded
  // afterwards.
  await page.addInitScript(markField);
  await page.goto(origin);
  await loginForm(page).waitFor();
  // A file is listed once it has arrived.
  await page.waitForLoadState('networkidle');
  const paths = await page.evaluate(() => {
    // The mark and the start times of the files share the page's clock, so they can be compared.
    const shownAt = performance.getEntriesByName('field')[0]?.startTime ?? 0;
    // Goes by when a file was asked for, not when it arrived. One requested at 80 ms counts for a
    // field at 100 ms even if it ends at 120 ms.
    const files = performance.getEntriesByType('resource').filter(({ startTime }) => startTime < shownAt);
    return files.map(({ name }) => new URL(name).pathname);
  });
  const scripts = paths.filter((path) => /^\/assets\/.*\.js$/.test(path));
  // Compresses the built files from disk, so the figure does not depend on how the service sends
  // them. Bytes are divided by 1000: 150,000 make 150 KB.
  return scripts.reduce((bytes, path) => bytes + gzipSync(readFileSync(join(pageFolder, path))).length, 0) / 1000;
}

async function timed(step: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await step();
  return performance.now() - start;
}

/** Watches from inside the page, frame by frame: the driver's own waiting backs off and would be measured too. */
const shows = (page: Page, selector: string) => page.waitForFunction((css) => document.querySelector(css), selector);

/**
 * Collects garbage first, so that the figure shows what the page holds on to and not what happens
 * to be left lying about.
 */
async function heapMB(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('HeapProfiler.collectGarbage');
  return (await devtools.send('Runtime.getHeapUsage')).usedSize / 1e6;
}

/**
 * browser.newPage makes a context of its own, so cookies, storage and cache do not pass from one
 * page to the next. The context goes when the page is closed.
 */
const freshPage = async (browser: Browser, service: Service, profile?: Profile) =>
  browser.newPage(await profileOptions(service, profile));

/** What a user who has been here before comes back with. */
const RETURNING: Profile = { user: 'ann', storage: { 'zuno:last-space:ann': SAMPLE_SPACES.acme } };
const CHAT = '[data-page-id] li';

async function oneRun(browser: Browser, service: Service) {
  const { origin } = service;
  const blank = await freshPage(browser, service);
  // Answered by the driver and not by the service, so the baseline holds next to nothing but
  // navigation and drawing.
  await blank.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body: '<p>empty</p>' }));
  // 'commit' returns as soon as the document begins to arrive. Waiting for the load event could
  // outlast the moment at which the element is there.
  const empty = await timed(() => blank.goto(`${origin}/empty`, { waitUntil: 'commit' }).then(() => shows(blank, 'p')));
  const emptyHeap = await heapMB(blank);
  await blank.close();

  const page = await freshPage(browser, service);
  const signIn = await timed(() =>
    page.goto(origin, { waitUntil: 'commit' }).then(() => shows(page, 'input[type=password]')),
  );
  await field(page, 'Account').fill('ann');
  await loginForm(page).fill(SAMPLE_PASSWORD);
  // The clock starts at the Enter key, after both fields are filled, so typing is not counted.
  const main = await timed(() => page.keyboard.press('Enter').then(() => shows(page, CHAT)));
  // Read while the list of chats is shown, and before the page is closed.
  const heap = await heapMB(page);
  await page.close();

  // Starts with an empty cache but a signed-in user and a remembered space, so it goes to the
  // chats without the form.
  const returning = await freshPage(browser, service, RETURNING);
  const list = await timed(() => returning.goto(origin, { waitUntil: 'commit' }).then(() => shows(returning, CHAT)));
  await returning.close();
  return { empty, emptyHeap, signIn, main, heap, list };
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder });
  const browser = await launchBrowser();
  try {
    const size = await signInScriptKB(await freshPage(browser, service), service.origin);
    const runs: Awaited<ReturnType<typeof oneRun>>[] = [];
    while (runs.length < RUNS) runs.push(await oneRun(browser, service));
    // Takes the median of each figure by itself, so a value and its baseline may come from
    // different runs. One slow run in seven does not move it far.
    const of = (figure: keyof (typeof runs)[number]) => median(runs.map((run) => run[figure]));
    return [
      { what: 'Script until sign-in, gzipped', value: size, unit: 'KB', budget: SIGN_IN_SCRIPT_BUDGET_KB },
      {
        what: 'Start to usable sign-in (empty page)',
        value: of('signIn'),
        unit: 'ms',
        baseline: of('empty'),
        budget: 3.5,
      },
      {
        what: 'Cold start to list of chats (empty page)',
        value: of('list'),
        unit: 'ms',
        baseline: of('empty'),
        budget: 6,
      },
      { what: 'Sign-in to list of chats (empty page)', value: of('main'), unit: 'ms', baseline: of('empty') },
      { what: 'Script heap, main window (empty page)', value: of('heap'), unit: 'MB', baseline: of('emptyHeap') },
      ...(await measureDesktop(service)),
    ];
  } finally {
    // Reached after the list above is complete, as the desktop figures are awaited inside it and
    // still need the service.
    await browser.close();
    await service.close();
  }
}
