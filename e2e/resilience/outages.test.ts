import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { row, start } from '../chat/steps';
import { openContactList } from '../mainWindow/steps';
import { marketEntry } from '../market/steps';
import { openSettings } from '../settings/steps';
import { test } from '../support/journey';
import { menu, press, recordPageLoads } from '../support/steps';

/** How to come to a page, and a text that only its data brings. */
type Place = [open: (page: Page) => Promise<unknown>, text: string | RegExp];

const MENUS: Record<string, Place[]> = {
  Chats: [
    [(page) => page.reload(), 'Lunch at half past twelve?'],
    [(page) => row(page, 'Launch').click(), 'The store has approved the build. 🚀'],
    [(page) => press(page, 'Threads'), /started by Bo Berg/],
  ],
  Following: [[(page) => page.reload().then(() => page.getByRole('tab', { name: /^Following/ }).click()), 'Product']],
  Contacts: [
    [(page) => menu(page, 'Contacts').click(), 'Admin'],
    [(page) => openContactList(page, 'Saved groups'), 'Reference'],
  ],
  'AI Summary': [
    [(page) => menu(page, 'AI Summary').click(), 'Weekly report'],
    [(page) => page.goto('/summary/schedules'), /Every/],
  ],
  Mail: [
    [(page) => menu(page, 'Mail').click(), 'Group ticket: names of the travellers'],
    [(page) => press(page, 'Manage Agent mailboxes'), '2 mailboxes'],
  ],
  Markets: [
    [(page) => menu(page, 'Markets').click(), 'Press reply'],
    [(page) => marketEntry(page, 'MCP').click(), 'Table Store'],
    [(page) => marketEntry(page, 'Experts').click(), 'Trip Planner'],
    [(page) => marketEntry(page, 'My publications').click(), 'Packing Coach'],
    [(page) => marketEntry(page, 'Publication management').click(), 'Hut Finder'],
  ],
  'Apps, search and settings': [
    [(page) => menu(page, 'Apps').click(), 'Translate'],
    [(page) => openSettings(page, 'other devices'), 'Android'],
    [searchForRoute, 'Route card brief'],
  ],
};

async function searchForRoute(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  await menu(page, 'Chats').click();
  await press(page, 'Search');
  await page.getByRole('searchbox').last().fill('route');
}

/** All answers but the page's own files. */
async function breakService(page: Page): Promise<void> {
  const ofPage = ['document', 'script', 'stylesheet', 'font'];
  await page.route('**', (route) =>
    ofPage.includes(route.request().resourceType()) ? route.fallback() : route.fulfill({ status: 500 }),
  );
}

const retries = (page: Page) => page.getByRole('button', { name: 'Retry', exact: true });

/** In one go, since each may vanish with its page's first answer. */
const retry = (page: Page) =>
  retries(page).evaluateAll((buttons) => {
    for (const button of buttons) (button as HTMLElement).click();
  });

async function expectFailure(page: Page): Promise<void> {
  await retries(page).first().waitFor();
  await expect.poll(() => page.locator('.vz-skeleton, .vz-spinner').count()).toBe(0);
  expect(await page.locator('body').innerText()).not.toMatch(/\b(no|nobody|nothing)\b/i);
}

test.for(Object.entries(MENUS))(
  '%s: a page that the service fails or that is offline says so, and recovers as soon as it is back',
  async ([, places], { newProfile }) => {
    const page = await start(await newProfile({ user: 'ann' }));
    for (const [open, text] of places) {
      await breakService(page);
      await open(page);
      const loads = recordPageLoads(page);
      await expectFailure(page);

      await page.context().setOffline(true);
      await page.unrouteAll();
      await retry(page);
      await expectFailure(page);

      await page.context().setOffline(false);
      await page.getByText(text, { exact: true }).last().waitFor();
      await expect.poll(() => retries(page).count()).toBe(0);
      expect(loads).toEqual([]);
    }
  },
);
