import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { log, open, start } from '../chat/steps';
import { keywordField, namesIn, segment } from '../globalSearch/steps';
import { preview } from '../preview/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions, type Service } from '../support/profile';
import { press } from '../support/steps';
import { chatClickMs } from './chatClick';
import { menus, visitMenu } from './idleWindow';
import { type BenchRow, medianOf } from './table';

const CHATS = 200;
const HUNDREDTHS = 100;
const MORNING = 10;
/** In each hundredth of the day, that many chats get that many messages, and half of them are read. */
const [BUSY_CHATS, NEWS, READ_CHATS] = [10, 50, 5];
const CLICKS = 25;
const GLANCE_MS = 150;
const REST_MS = 6000;
const LOOKS = 4;

/** Pinned above the busy chats. */
const AT_HAND = ['design', 'launch', 'reference'];
/** All are seen by the tenth hundredth, so that the code for them counts as the morning's. */
const FILES = ['handbook.pdf', 'routes.xlsx', 'guide.md', 'codes.csv', 'route.ts'];

/** Runs in the page before its own scripts, and counts the timers and object addresses that are alive. */
function countHeld(): void {
  const held = { timers: new Set<number>(), addresses: new Set<string>() };
  const { setTimeout, setInterval, clearTimeout, clearInterval } = window;
  const { createObjectURL, revokeObjectURL } = URL;
  const note = (timer: number) => held.timers.add(timer) && timer;
  Object.assign(window, {
    held,
    setInterval: (run: () => void, ms?: number) => note(setInterval(run, ms)),
    setTimeout(run: (...given: unknown[]) => void, ms?: number, ...given: unknown[]) {
      const timer = setTimeout(() => {
        held.timers.delete(timer);
        run(...given);
      }, ms);
      return note(timer);
    },
    clearTimeout: (timer: number) => held.timers.delete(timer) && clearTimeout(timer),
    clearInterval: (timer: number) => held.timers.delete(timer) && clearInterval(timer),
  });
  URL.createObjectURL = (content) => {
    const address = createObjectURL(content);
    held.addresses.add(address);
    return address;
  };
  URL.revokeObjectURL = (address) => {
    held.addresses.delete(address);
    revokeObjectURL(address);
  };
}

/** What the page holds once its work is done, with the same chat open each time. */
async function takeStock(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  async function look() {
    // The view that left the document last may be held until another one leaves.
    for (const chat of ['Launch', 'Design']) await open(page, chat);
    await pause(REST_MS);
    await devtools.send('HeapProfiler.collectGarbage');
    const { metrics } = await devtools.send('Performance.getMetrics');
    const metric = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
    const held = await page.evaluate(() => {
      const { timers, addresses } = (window as unknown as { held: { timers: Set<number>; addresses: Set<string> } })
        .held;
      return { timers: timers.size, addresses: addresses.size };
    });
    return { ...held, listeners: metric('JSEventListeners'), heap: metric('JSHeapUsedSize') / 1e6 };
  }
  // Notifications close by themselves, and the alerts of a busy minute take a while.
  const looks = [await look()];
  while (looks.length < LOOKS) looks.push(await look());
  await devtools.detach();
  return looks.reduce((least, stock) => (stock.listeners < least.listeners ? stock : least));
}

/** Reading the busy chats may have scrolled the list, and rows out of view leave the document. */
async function showPinned(page: Page): Promise<void> {
  await page.locator('#vz-conversationlist').evaluate((list) => list.scrollTo({ top: 0, behavior: 'instant' }));
}

async function lookAtFile(page: Page, name: string): Promise<void> {
  await open(page, 'Reference');
  await log(page).getByRole('button', { name, exact: true }).click();
  await preview(page).getByRole('heading', { name, exact: true }).waitFor();
  await pause(GLANCE_MS);
  await preview(page).getByRole('button', { name: 'Close' }).click();
}

async function searchFor(page: Page, keyword: string): Promise<void> {
  await press(page, 'Search');
  await keywordField(page).fill(keyword);
  while ((await namesIn(segment(page, 'Chat'))).length === 0) await pause(GLANCE_MS);
  await page.keyboard.press('Escape');
}

async function workFor(page: Page, service: Service, hundredth: number): Promise<void> {
  const busy = Array.from({ length: BUSY_CHATS }, (_, at) => ((hundredth * BUSY_CHATS + at) % CHATS) + 1);
  // Chats with news of the same second keep the order they had, and rows out of view are not in the document.
  await pause(1000 - (Date.now() % 1000));
  for (const person of busy) {
    const payload = (number: number) => ({ type: 1, content: `Note ${number}`, space_id: SAMPLE_SPACES.acme });
    service.seedMessages({ from: `person-${person}`, channel_id: 'ann', channel_type: 1, count: NEWS, payload });
  }
  await showPinned(page);
  for (const person of busy.slice(-READ_CHATS)) await open(page, `Person ${person}`);
  await showPinned(page);
  await visitMenu(page, hundredth % (await menus(page).count()), GLANCE_MS);
  if (hundredth % 2 === 0) await lookAtFile(page, FILES[(hundredth / 2) % FILES.length] ?? '');
  else await searchFor(page, 'hello');
}

/** From the tenth hundredth of the day, when everything has been loaded once, to the last. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    await service.populate({ space_id: SAMPLE_SPACES.acme, people: CHATS, chat_with: 'ann' });
    const ann = await service.signIn('ann');
    for (const group of AT_HAND) await service.call(ann, 'PUT', `groups/${group}/setting`, { top: 1 });
    const profile = await profileOptions(service, { user: 'ann' });
    const page = await browser.newPage({ ...profile, viewport: { width: 1200, height: 800 } });
    await page.addInitScript(countHeld);
    await start(page);
    const click = () =>
      medianOf(CLICKS, async () => {
        await chatClickMs(page, 'Launch');
        return chatClickMs(page, 'Design');
      });

    for (let hundredth = 1; hundredth <= MORNING; hundredth++) await workFor(page, service, hundredth);
    const morning = { click: await click(), ...(await takeStock(page)) };
    for (let hundredth = MORNING + 1; hundredth <= HUNDREDTHS; hundredth++) await workFor(page, service, hundredth);
    const evening = { click: await click(), ...(await takeStock(page)) };

    const left = (what: 'listeners' | 'timers' | 'addresses') => Math.max(0, evening[what] - morning[what]);
    return [
      {
        what: 'After a working day: click on a chat to its messages',
        value: evening.click,
        baseline: morning.click,
        unit: 'ms',
        budget: 1.3,
      },
      { what: '  heap after a collection', value: evening.heap, baseline: morning.heap, unit: 'MB', budget: 1.3 },
      // React puts 142 on each container. The browser may still hold two that no script can reach any more, and a few
      // more avatars may be in view. A leak would leave thousands.
      { what: '  listeners left over', value: left('listeners'), unit: 'listeners', budget: 500 },
      { what: '  timers left over', value: left('timers'), unit: 'timers', budget: 0 },
      { what: '  object addresses left over', value: left('addresses'), unit: 'addresses', budget: 0 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
