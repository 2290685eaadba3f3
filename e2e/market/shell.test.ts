/*
 * Checks how the market fits into the browser's addresses and history: the way in through the
 * menu, back and forward, filters that outlive a press on the current entry, and an address that
 * no page has. Each test works with one user in a profile of its own.
 */
import { expect } from 'vitest';
import { open, start } from '../chat/steps';
import { test } from '../support/journey';
import { mainWindow, menu } from '../support/steps';
import { cards, marketEntry, marketNav, marketPage, openMarkets } from './steps';

const path = (url: string) => new URL(url).pathname;

test('the menu leads to the skills, and the back button out of the markets again', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Launch');
  await menu(ann, 'Markets').click();
  await marketPage(ann, 'Skills').waitFor();
  expect(path(ann.url())).toBe('/mcp-market/skills');
  expect(await marketEntry(ann, 'Skills').getAttribute('aria-current')).toBe('page');

  await ann.goBack();
  await mainWindow(ann).waitFor();
  // Read at once, without waiting, so the main window has to be back first.
  expect(await marketPage(ann, 'Skills').count()).toBe(0);
  await ann.goForward();
  await cards(ann).first().waitFor();
});

test('a page keeps its filters when its entry is pressed again, and an unknown address shows the skills', async ({
  newProfile,
}) => {
  const chen = await openMarkets(await newProfile({ user: 'chen' }));
  const search = chen.getByRole('searchbox', { name: 'Search name or description...' });
  await search.fill('trail');
  await marketEntry(chen, 'Skills').click();
  await menu(chen, 'Markets').click();
  // Neither press may build the page anew, or the field would be empty.
  expect(await search.inputValue()).toBe('trail');

  await chen.goto('/mcp-market/nowhere');
  await marketNav(chen).waitFor();
  await cards(chen).first().waitFor();
  // The skills appear under the address as it was typed, without a redirect.
  expect(path(chen.url())).toBe('/mcp-market/nowhere');
});
