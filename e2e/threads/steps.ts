/*
 * Locators and short actions for the thread panel and the chat next to it. Locators look up their
 * element anew at each use, so tests may keep them across changes of the page. The actions build
 * on each other: `openThreads` opens the panel in Launch, and `openThread` and `chooseInMenu` need
 * it open.
 */
import type { Locator, Page } from 'playwright-core';
import { open, start } from '../chat/steps';
import { dropFile } from '../conversation/viewSteps';
import type { Service } from '../support/profile';
import { press } from '../support/steps';

export const panel = (page: Page) => page.getByRole('complementary', { name: 'Threads' });

export const chat = (page: Page, name = 'Launch') => page.getByRole('region', { name, exact: true });

export const buttonIn = (place: Locator, name: string) => place.getByRole('button', { name, exact: true });

/**
 * Fits a place with a single text field; with two, Playwright would refuse to act.
 */
export const composerIn = (place: Locator) => place.getByRole('textbox');

export const threadRow = (page: Page, name: string) =>
  panel(page)
    .getByRole('listitem')
    .filter({ has: page.getByRole('button', { name, exact: true }) });

export const namesUnder = (page: Page, group: 'Active' | 'Archived') =>
  panel(page).getByRole('list', { name: group }).locator('.vz-thread-row__open').allTextContents();

/**
 * Looks once without retrying, so callers poll it where the focus moves late.
 */
export const hasFocus = (element: Locator) => element.evaluate((own) => own === document.activeElement);

export async function openThreads(page: Page): Promise<Page> {
  await start(page);
  await open(page, 'Launch');
  await press(page, 'Threads');
  return page;
}

export async function openThread(page: Page, name: string): Promise<void> {
  await buttonIn(panel(page), name).click();
  // The thread counts as open once its message field is there, so callers can type at once.
  await composerIn(panel(page)).waitFor();
}

export async function chooseInMenu(page: Page, item: string): Promise<void> {
  await buttonIn(panel(page), 'More actions').click();
  await page.getByRole('menuitem', { name: item }).click();
}

/** The last segments of the paths of the requests that changed a thread of Launch. */
export async function threadChanges(service: Service): Promise<(string | undefined)[]> {
  // The slash at the end leaves out the request that creates a thread. A path that ends in
  // `press-kit/archive` yields `archive`.
  const requests = await service.requests('groups/launch/threads/');
  return requests.filter(({ method }) => method === 'POST').map(({ path }) => path.split('/').at(-1));
}

export async function attach(place: Locator, name: string): Promise<void> {
  await dropFile(place.getByRole('log'), name);
  await place.getByText(name).waitFor();
}
