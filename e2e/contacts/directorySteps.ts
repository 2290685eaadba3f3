/*
 * Shared steps of the contacts journeys: they locate rows and the profile dialog, open both, and
 * read back what the client sent to the service.
 */
import type { Locator, Page } from 'playwright-core';
import { contacts } from '../mainWindow/steps';
import type { Service } from '../support/profile';

export const entry = (page: Page, name: string) => contacts(page).getByRole('listitem').getByRole('button', { name });

export const profile = (page: Page) => page.getByRole('dialog', { name: 'Profile' });

/** The drawn rows of a list, each on one line. */
export const rowsIn = async (place: Locator) =>
  (await place.getByRole('listitem').allInnerTexts()).map((text) => text.replace(/\s+/g, ' ').trim());

export async function openContacts(page: Page): Promise<Page> {
  await page.goto('/contacts');
  await contacts(page).getByRole('listitem').first().waitFor();
  return page;
}

export async function openProfile(page: Page, name: string): Promise<void> {
  await contacts(page).getByRole('searchbox').fill(name);
  // Waits until the results have replaced the full list, so that the click doesn't meet a row
  // about to be redrawn.
  await contacts(page).getByRole('heading', { name: 'Contacts', level: 3 }).waitFor();
  await entry(page, name).click();
}

export async function bodiesOf(service: Service, method: string, path: string): Promise<unknown[]> {
  // The service selects by path, the method is filtered here. The order is kept, so callers take
  // the latest with at(-1).
  return (await service.requests(path)).filter((request) => request.method === method).map(({ body }) => body);
}
