/*
 * Helpers through which the journeys of the main window read its state and operate it. Most take a
 * page and find elements by role and accessible name, so they depend on the English labels. A
 * person's chat is reached through the contacts, and a column is resized by its separator, after
 * which the widths can be read again.
 */
import type { Page } from 'playwright-core';
import { writeToAnn } from '../chat/steps';
import type { Service } from '../support/profile';
import { press, rail } from '../support/steps';

export const currentMenu = (page: Page) =>
  rail(page).locator('[aria-current=page] .vz-navrail__label').first().textContent();

export const pathOf = (page: Page) => new URL(page.url()).pathname;

export const contacts = (page: Page) => page.getByRole('region', { name: 'Contacts' });

/** From the contacts, through the person's profile. */
export async function chatWith(page: Page, name: string): Promise<void> {
  await contacts(page).getByRole('button', { name }).click();
  await press(page, 'Send message');
}

/** One of the lists beside the directory. */
export async function openContactList(page: Page, name: 'New friends' | 'Saved groups' | 'Blacklist') {
  await press(page, 'More contact lists');
  await page.getByRole('menuitem', { name }).click();
  return page.getByRole('region', { name, exact: true });
}

export const handle = (page: Page, column: 'list' | 'navigation') =>
  page.getByRole('separator', { name: `Width of the ${column}` });

/** The rail's and the left column's, as drawn. */
export function columnWidths(page: Page): Promise<number[]> {
  const columns = page.locator('.vz-layout-tab, .vz-layout-content-left');
  return columns.evaluateAll((elements) => elements.map((element) => element.clientWidth));
}

/**
 * Moves the handle to the right for a positive distance and to the left for a negative one. The
 * press is made at a fixed height of 300, so the handle has to reach that far down.
 */
export async function drag(page: Page, column: 'list' | 'navigation', distance: number): Promise<void> {
  const box = await handle(page, column).boundingBox();
  if (!box) throw new Error(`The handle of the ${column} is hidden`);
  const x = box.x + box.width / 2;
  await page.mouse.move(x, 300);
  await page.mouse.down();
  // Three moves instead of one jump: a distance of 90 passes 30, 60 and 90.
  await page.mouse.move(x + distance, 300, { steps: 3 });
  await page.mouse.up();
}

export async function boAsksAnn(service: Service, count: number): Promise<void> {
  // Each message is awaited before the next, which keeps the questions in the order of their
  // numbers.
  for (let number = 1; number <= count; number++) await writeToAnn(service, 'bo', `Question ${number}`);
}
