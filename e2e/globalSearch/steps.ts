/*
 * Finds the parts of the search dialog, each locator looking inside the one around it, so equal
 * names elsewhere on the page do not match. Playwright resolves them on use, so they may be built
 * before the dialog is open.
 */
import type { Locator, Page } from 'playwright-core';
import { start } from '../chat/steps';
import { press } from '../support/steps';

export const dialog = (page: Page) => page.getByRole('dialog', { name: 'Search', exact: true });

export const keywordField = (page: Page) => dialog(page).getByRole('searchbox');

export const panel = (page: Page) => dialog(page).getByRole('tabpanel');

export const segment = (page: Page, name: string) => panel(page).getByRole('region', { name, exact: true });

export const rowsOf = (page: Page, list: string) =>
  panel(page).getByRole('list', { name: list, exact: true }).getByRole('listitem');

/**
 * Reads the names at once without waiting, so callers poll while results load.
 */
export const namesIn = (place: Locator) =>
  place.locator('.vz-search-entry__name, .vz-search-file__name').allTextContents();

export async function openSearch(page: Page): Promise<Page> {
  await start(page);
  await press(page, 'Search');
  await keywordField(page).waitFor();
  return page;
}
