// What most journeys do and look at, in the English interface. Steps of one area lie in that area's folder.

import { SAMPLE_PASSWORD } from '@service/sample/sampleIds';
import type { Locator, Page } from 'playwright-core';

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

export const press = (page: Page, name: string) => button(page, name).click();

export const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true });

/** Letter by letter, but with no time between them in which a search could begin, however busy the machine is. */
export async function typeAtOnce(target: Locator, text: string): Promise<void> {
  await target.focus();
  await target.evaluate((_, letters) => {
    for (const letter of letters) document.execCommand('insertText', false, letter);
  }, text);
}

export const heading = (page: Page, name: string) => page.getByRole('heading', { name });

/** Once or more often: a notice may say what the page beneath it says too, for as long as it stands. */
export const shows = (page: Page, text: string) =>
  page.getByText(text, { exact: true }).filter({ visible: true }).first().waitFor();

export const loginForm = (page: Page) => page.locator('input[type=password]');

export const mainWindow = (page: Page) => page.getByText('Select a chat to activate the connection');

export const rail = (page: Page) => page.getByRole('navigation');

export const menu = (page: Page, name: string) => rail(page).getByRole('button', { name, exact: true });

export const switcher = (page: Page) => page.getByRole('button', { name: /^Switch organization/ });

export const spacesFlyout = (page: Page) => page.getByRole('dialog', { name: 'Joined organizations' });

/** A space, or one of the entries below the spaces. */
export async function chooseInSwitcher(page: Page, name: string): Promise<void> {
  await switcher(page).click();
  await spacesFlyout(page).getByRole('button', { name }).click();
}

export async function signIn(page: Page, user: string): Promise<void> {
  await page.locator('input[autocomplete=username]').fill(user);
  await loginForm(page).fill(SAMPLE_PASSWORD);
  await page.keyboard.press('Enter');
}

export async function logOut(page: Page): Promise<void> {
  await press(page, 'Settings');
  await press(page, 'Log out');
}

export const isLostWithPage = (page: Page) =>
  page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })));

export function storages(page: Page): Promise<Record<'local' | 'session', Record<string, string>>> {
  return page.evaluate(() => ({ local: { ...localStorage }, session: { ...sessionStorage } }));
}

/** A field of the window's stored session. */
export async function stored(page: Page, name: string): Promise<string | undefined> {
  const { local, session } = await storages(page);
  return local[name + session['zuno.session.sid']];
}

/** The address of every page that the tab loads from now on, without the origin. */
export function recordPageLoads(page: Page): string[] {
  const loads: string[] = [];
  page.on('request', (request) => {
    if (!request.isNavigationRequest()) return;
    const { pathname, search } = new URL(request.url());
    loads.push(pathname + search);
  });
  return loads;
}
