import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { SAMPLE_PASSWORD } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { start } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions, type Service } from '../support/profile';
import { field, loginForm } from '../support/steps';
import { chatClickMs } from './chatClick';
import { type BenchRow, median } from './table';

const RUNS = 7;
const ROUND_TRIP_MS = 100;
/** The browser keeps compiled code from the second load on, and uses it from the third. */
const LOADS_TO_CACHE_CODE = 3;
/** Nobody types a name and a password faster, or looks at the list for less. */
const TYPING_MS = 2000;
const LOOK_MS = 1000;

const CHAT = '[data-page-id] li';

/** Each request takes that much longer, and so does the opening of a socket, but not what the open socket carries. */
async function farPage(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  const devtools = await context.newCDPSession(page);
  const unlimited = { offline: false, downloadThroughput: -1, uploadThroughput: -1 };
  await devtools.send('Network.emulateNetworkConditions', { ...unlimited, latency: ROUND_TRIP_MS });
  return page;
}

/** The page's own time in the frame that first has such an element: since its navigation began. */
async function shownAt(page: Page, selector: string): Promise<number> {
  const time = await page.waitForFunction((css) => document.querySelector(css) && performance.now(), selector);
  return Number(await time.jsonValue());
}

async function loadMs(context: BrowserContext, address: string, selector: string): Promise<number> {
  const page = await farPage(context);
  await page.goto(address, { waitUntil: 'commit' });
  const time = await shownAt(page, selector);
  await page.waitForLoadState('networkidle');
  await page.close();
  return time;
}

/** The least that any page with data does: it asks one thing and shows the answer. */
async function startBareSite() {
  const page = `<!doctype html><script>
    fetch('/answer').then((answer) => answer.text()).then((text) => { document.body.innerHTML = text; });
  </script>`;
  const server = createServer(({ url }, response) =>
    response.setHeader('content-type', 'text/html').end(url === '/answer' ? '<p>answer</p>' : page),
  );
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, close: () => server.close() };
}

/** In a new profile, from the Enter key to the list. */
async function signInMs(browser: Browser, service: Service): Promise<number> {
  const context = await browser.newContext(await profileOptions(service));
  const page = await farPage(context);
  await page.goto('/');
  await field(page, 'Account').fill('ann');
  await loginForm(page).fill(SAMPLE_PASSWORD);
  await pause(TYPING_MS);
  const enteredAt = performance.now();
  await page.keyboard.press('Enter');
  await shownAt(page, CHAT);
  const time = performance.now() - enteredAt;
  await context.close();
  return time;
}

async function chatsMs(context: BrowserContext) {
  const page = await start(await farPage(context));
  await pause(LOOK_MS);
  await chatClickMs(page, 'Bo Berg');
  const first = await chatClickMs(page, 'Design');
  await chatClickMs(page, 'Launch');
  const back = await chatClickMs(page, 'Design');
  await page.close();
  return { first, back };
}

/** What users feel whose service is 100 ms away: the order in which things are asked for. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const [browser, bareSite] = [await launchBrowser(), await startBareSite()];
  try {
    const profile = await profileOptions(service, { user: 'ann' });
    const context = await browser.newContext({ ...profile, viewport: { width: 1200, height: 800 } });
    for (let load = 0; load < LOADS_TO_CACHE_CODE; load++) await loadMs(context, '/', CHAT);
    const runs: Record<'bare' | 'list' | 'signIn' | 'first' | 'back', number>[] = [];
    while (runs.length < RUNS) {
      runs.push({
        bare: await loadMs(context, bareSite.origin, 'p'),
        list: await loadMs(context, '/', CHAT),
        signIn: await signInMs(browser, service),
        ...(await chatsMs(context)),
      });
    }
    const of = (figure: keyof (typeof runs)[number]) => median(runs.map((run) => run[figure]));
    const besideBare = { unit: 'ms', baseline: of('bare') };
    return [
      { what: '100 ms away: start to list of chats (bare page)', value: of('list'), ...besideBare, budget: 2.5 },
      { what: '  sign-in to list of chats (the same)', value: of('signIn'), ...besideBare, budget: 3 },
      { what: '  click on a chat that was open before', value: of('back'), unit: 'ms', budget: 50 },
      { what: '  click on a chat for the first time', value: of('first'), unit: 'ms', budget: 160 },
    ];
  } finally {
    await browser.close();
    bareSite.close();
    await service.close();
  }
}
