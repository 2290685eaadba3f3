import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { conversations, log, row, start } from '../chat/steps';
import { mails, readerBody } from '../mail/mailSteps';
import { contacts } from '../mainWindow/steps';
import { marketEntry } from '../market/steps';
import { frameOf, openFile, openReference, postFile, preview } from '../preview/steps';
import { test } from '../support/journey';
import { menu, press } from '../support/steps';
import { findFaults, HOSTILE_TEXTS, rewriteAnswers, watchForHits } from './hostileSteps';

// Without the page's policy, which would stop most of it: these test the first line of defence.
const WITHOUT_POLICY = { bypassCSP: true };

/** A piece that survives each way of drawing the texts. */
const ANY_TEXT = /top\.hit|gnp\.exe|WWWW/;

const TRIES_AT_TOP = 20;

/** Draws each row once, from the last to the first. */
const scrollThrough = (page: Page) =>
  log(page).evaluate(async (list, triesAtTop) => {
    const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    let highest: string | undefined;
    for (let tries = 0; tries < triesAtTop; tries++) {
      const row = list.querySelector<HTMLElement>('[data-message-seq]');
      if (row?.dataset.messageSeq !== highest) tries = 0;
      highest = row?.dataset.messageSeq;
      row?.scrollIntoView();
      await frame();
    }
  }, TRIES_AT_TOP);

for (const [user, chat] of [
  ['sam', 'Showcase'],
  ['ivy', 'Pilot'],
] as const) {
  test(`no text in a message of ${chat} runs or leaves its place`, async ({ newProfile, service }) => {
    const page = await start(await newProfile({ user, ...WITHOUT_POLICY }));
    const hits = await watchForHits(page, service.origin);
    await rewriteAnswers(page);
    await row(page, chat).click();
    await log(page).getByRole('article').first().waitFor();
    await scrollThrough(page);
    await log(page).getByText(ANY_TEXT).first().waitFor();
    expect([await findFaults(page), hits]).toEqual([[], []]);
  });
}

/** How to come to a place, and what holds its texts. */
type Place = [open: (page: Page) => Promise<unknown>, holder: (page: Page) => Locator];

const firstCard = (page: Page) => page.getByRole('article').first().click();
const region = (name: string) => (page: Page) => page.getByRole('region', { name, exact: true });
const dialog = (page: Page) => page.getByRole('dialog');

const PLACES: Record<string, Place[]> = {
  'chats and contacts': [
    [(page) => page.goto('/'), conversations],
    [searchForRoute, (page) => page.getByRole('tabpanel')],
    [(page) => menu(page, 'Contacts').click(), contacts],
    [(page) => contacts(page).getByRole('listitem').getByRole('button').last().click(), dialog],
  ],
  'summaries and mail': [
    [(page) => page.goto('/summary'), region('AI Summary')],
    [firstCard, (page) => page.locator('.vz-summary-detail')],
    [(page) => menu(page, 'Mail').click(), region('Inbox')],
    [(page) => mails(page).first().click(), readerBody],
  ],
  'markets and apps': [
    [(page) => page.goto('/mcp-market'), region('Skills')],
    [firstCard, dialog],
    [(page) => marketEntry(page, 'MCP').click(), region('Connectors')],
    [firstCard, dialog],
    [(page) => menu(page, 'Apps').click(), region('Apps')],
  ],
};

async function searchForRoute(page: Page): Promise<void> {
  await press(page, 'Search');
  await page.getByRole('searchbox').last().fill('route');
}

test.for(Object.entries(PLACES))(
  'no text in %s runs or leaves its place',
  async ([, places], { newProfile, service }) => {
    const page = await newProfile({ user: 'ann', ...WITHOUT_POLICY });
    const hits = await watchForHits(page, service.origin);
    await rewriteAnswers(page);
    for (const [open, holder] of places) {
      if ((await dialog(page).count()) > 0) await page.keyboard.press('Escape');
      await open(page);
      await holder(page).getByText(ANY_TEXT).first().waitFor();
      expect([await findFaults(page), hits]).toEqual([[], []]);
    }
  },
);

test('no previewed file runs in the page or leaves its place', async ({ newProfile, service }) => {
  const kinds = ['md', 'html', 'csv', 'json', 'txt', 'xml', 'ts'];
  const names = kinds.map((kind) => `<img src=x onerror=hit()>.${kind}`);
  for (const name of names) await postFile(service, name, HOSTILE_TEXTS.join('\n\n'));
  const page = await newProfile({ user: 'ann', ...WITHOUT_POLICY });
  const hits = await watchForHits(page, service.origin);
  await openReference(page);
  for (const name of names) {
    await openFile(page, name);
    const text = name.endsWith('html') ? frameOf(page).getByText(/gnp\.exe/) : preview(page).getByText(ANY_TEXT);
    await text.filter({ visible: true }).first().waitFor();
    expect({ name, faults: await findFaults(page), hits }).toEqual({ name, faults: [], hits: [] });
  }
});
