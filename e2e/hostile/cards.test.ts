// A bot's card may hold a picture or a text that takes minutes to draw. What is honest in it, and beside it, shows.
import { cardPayload } from '@service/bots/pilotCards';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { cardWith, openChat, pilotWrites } from '../cards/steps';
import { open } from '../chat/steps';
import { test as base } from '../support/journey';
import { LONG_JOURNEY_MS } from './steps';

const test = base.extend({ needsWindows: true });

const text = (words: string) => ({ type: 'TextBlock', text: words, wrap: true });

function picture(inside: string, altText?: string) {
  const source = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${inside}</svg>`;
  return { type: 'Image', altText, url: `data:image/svg+xml;base64,${Buffer.from(source).toString('base64')}` };
}

const nested = (tag: string) => `${`<${tag}>`.repeat(90)}<path d="M0 0h99v99"/>${'</g>'.repeat(90)}`;

const HOSTILE = {
  dashes: '<path stroke="red" stroke-width="9" stroke-dasharray=".001" d="M0 9h999"/>'.repeat(38),
  filters: `<style>g{filter:blur(9px)}</style>${nested('g')}`,
  layers: nested('g opacity=".9"'),
  curves: `<path stroke="red" d="M0 0${'c1e8 1e8 0-1e8 1 0'.repeat(150)}"/>`,
  scale: `<g transform="scale(1e6)">${'<path stroke="red" d="M0 0c99 99 0-99 1 0"/>'.repeat(60)}</g>`,
  letters: `<text font-size="999" y="900" x="${'0 '.repeat(120)}">${'🌁🌂🌃'.repeat(40)}</text>`,
};
const CHART = `<path d="M50 10a40 40 0 1 1-40 40" fill="none" stroke="#14c0ff" stroke-width="9"/>
<text x="50" y="56" text-anchor="middle" font-size="20">75 %</text>`;

/** A busy machine gets another try. */
const answersAtOnce = (page: Page) =>
  expect
    .poll(async () => {
      const before = performance.now();
      await open(page, 'Ops');
      const taken = performance.now() - before;
      await open(page, 'Pilot');
      return taken;
    })
    .toBeLessThan(1000);

test('a card shows its chart, and no picture that holds up the page', { timeout: LONG_JOURNEY_MS }, async ({
  newProfile,
  service,
}) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  for (const [name, inside] of Object.entries(HOSTILE)) {
    await pilotWrites(
      service,
      cardPayload('', { body: [text(`With ${name}`), picture(inside), picture(CHART, 'Chart')] }),
    );
    const card = cardWith(page, `With ${name}`);
    await expect.poll(async () => (await card.getByAltText('Chart').boundingBox())?.height).toBeGreaterThan(100);
    await answersAtOnce(page);
  }
});

test('a long report shows, and a card that is longer than can be drawn stands there in words', {
  timeout: LONG_JOURNEY_MS,
}, async ({ newProfile, service }) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  const report = Array(190).fill(text('Sales rose in all regions, as the table shows. '.repeat(9)));
  await pilotWrites(service, cardPayload('', { body: [text('Report'), ...report] }));
  await cardWith(page, 'Report').locator('.ac-textBlock').last().waitFor();
  for (const [name, long] of Object.entries({ words: 'word '.repeat(600_000), lines: 'a\n'.repeat(90_000) })) {
    await pilotWrites(service, cardPayload(`In ${name}`, { body: [text(long)] }));
    await cardWith(page, `In ${name}`).locator('.vz-interactive-card__plain').waitFor();
    await answersAtOnce(page);
  }
});
