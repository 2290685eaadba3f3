import { cardPayload } from '@service/bots/pilotCards';
import { WORKSHOP } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { OPS } from '../cards/steps';
import { distanceToEnd, duringOutage, holdRequests, log, message, open, row, start, unreadOf } from '../chat/steps';
import { test } from '../support/journey';
import type { Service } from '../support/profile';
import { button, press } from '../support/steps';
import { isWhollyInView, SHOWCASE, sayInShowcase } from './viewSteps';

const line = (page: Page) => log(page).getByText('Above are historical messages');

const isAtEnd = (page: Page) => expect.poll(() => distanceToEnd(page)).toBeLessThan(2);

async function readAll(service: Service, user: string, channel: JsonObject = SHOWCASE): Promise<void> {
  await service.call(await service.signIn(user), 'PUT', 'conversation/clearUnread', { ...channel, unread: 0 });
}

/** Tess looks at the end of a long chat. */
async function openAtEnd(service: Service, page: Page): Promise<Page> {
  service.seedMessages({ from: 'sam', ...SHOWCASE, count: 60 });
  await readAll(service, 'tess');
  const tess = await start(page);
  await open(tess, 'Showcase');
  await isAtEnd(tess);
  return tess;
}

/** Answers the last text. */
async function say(service: Service, name: string, count: number): Promise<string> {
  for (let at = 1; at <= count; at++) await sayInShowcase(service, 'sam', `${name} ${at}`);
  return `${name} ${count}`;
}

const arrival = (page: Page, text: string) => row(page, 'Showcase').getByText(text).waitFor();

/** The journeys' browser counts every tab as seen. */
const setHidden = (page: Page, isHidden: boolean) =>
  page.evaluate((hidden) => {
    Object.defineProperty(document, 'hidden', { configurable: true, value: hidden });
    Object.defineProperty(document, 'visibilityState', { configurable: true, value: hidden ? 'hidden' : 'visible' });
    document.dispatchEvent(new Event('visibilitychange'));
  }, isHidden);

type Absence = (service: Service, tess: Page, meanwhile: () => Promise<string>) => Promise<void>;

const ABSENCES: [name: string, absence: Absence][] = [
  [
    'in another tab',
    async (_, tess, meanwhile) => {
      await setHidden(tess, true);
      await arrival(tess, await meanwhile());
      await setHidden(tess, false);
    },
  ],
  [
    'under the settings',
    async (_, tess, meanwhile) => {
      await press(tess, 'Settings');
      await tess.getByRole('dialog').waitFor();
      await arrival(tess, await meanwhile());
      await tess.keyboard.press('Escape');
    },
  ],
  ['without a line', (service, tess, meanwhile) => duringOutage(service, [tess], meanwhile)],
];

test.for(ABSENCES)(
  'a chat %s goes on from where the unseen messages begin, if they don’t fit into the view',
  async ([, absence], { newProfile, service }) => {
    const tess = await openAtEnd(service, await newProfile({ user: 'tess' }));
    await absence(service, tess, () => say(service, 'few', 3));
    await message(tess, 'few 3').waitFor();
    await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(0);
    await isAtEnd(tess);
    expect(await line(tess).count()).toBe(0);

    await absence(service, tess, () => say(service, 'many', 40));
    await line(tess).waitFor();
    expect(await isWhollyInView(message(tess, 'many 1'))).toBe(true);
    await expect.poll(() => unreadOf(tess, 'Showcase')).toBeGreaterThan(10);

    await press(tess, 'Go to the latest message');
    await isAtEnd(tess);
    await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(0);
  },
);

test('while the code for cards is on its way, nothing counts as read that they will push out of the view', async ({
  newProfile,
  service,
}) => {
  const tell = (from: string, payload: JsonObject) => service.message({ from, ...OPS, payload });
  service.seedMessages({ from: 'tom', ...OPS, count: 40 });
  await readAll(service, 'ivy', OPS);
  const body = Array.from({ length: 40 }, (_, at) => ({ type: 'TextBlock', text: `Step ${at + 1}` }));
  await tell(WORKSHOP.pilot, cardPayload('Forty steps', { body }));
  await tell('tom', { type: 1, content: '@Ivy Park is it out?', mention: { uids: ['ivy'] } });
  const ivy = await start(await newProfile({ user: 'ivy' }));
  const release = await holdRequests(ivy, '**/assets/renderZunoCard*');
  await open(ivy, 'Ops');
  await message(ivy, '@Ivy Park is it out?').waitFor();
  release();
  await log(ivy).locator('.ac-adaptiveCard').waitFor();
  await button(ivy, 'Go to the latest message').waitFor();
  expect([await unreadOf(ivy, 'Ops'), await button(ivy, 'Go to where you were mentioned').count()]).toEqual([1, 1]);

  // As after a release that has replaced it.
  await ivy.context().route('**/assets/renderZunoCard*', (route) => route.abort());
  const other = await start(await ivy.context().newPage());
  await open(other, 'Ops');
  await expect.poll(() => unreadOf(other, 'Ops')).toBe(0);
});

test('a message counts as read only when more than its sender’s name shows', async ({ newProfile, service }) => {
  const tess = await openAtEnd(service, await newProfile({ user: 'tess' }));
  await log(tess).evaluate((list) => list.scrollBy(0, -100));
  await sayInShowcase(service, 'li1', 'any questions?');
  await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(1);
  /** Scrolls until so many pixels of it show, and waits until that has been looked at. */
  const show = (pixels: number) =>
    log(tess).evaluate(async (list, shown) => {
      const row = list.querySelector('.vz-flow__row:last-child');
      list.scrollBy(0, (row?.getBoundingClientRect().top ?? 0) - list.getBoundingClientRect().bottom + shown);
      for (let frame = 0; frame < 3; frame++) await new Promise((resolve) => requestAnimationFrame(resolve));
    }, pixels);
  await show(30);
  expect(await unreadOf(tess, 'Showcase')).toBe(1);
  await show(45);
  await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(0);
});
