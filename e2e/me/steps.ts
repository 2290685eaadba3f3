/*
 * Finds the parts of the Me panel by role and name, and opens the panel from the avatar in the
 * rail. The locators build on each other and are resolved at the time of use, so they can be made
 * before the element exists.
 */
import type { Page } from 'playwright-core';
import type { Service } from '../support/profile';

export const LAB_MODE = { lab_mode_enabled: '1' };

export const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true });

export const panel = (page: Page) => dialog(page, 'Profile');

export const railAvatar = (page: Page) => page.getByTestId('nav-user-avatar');

/** A button of the Me panel's page in front. */
export const button = (page: Page, name: string | RegExp) =>
  panel(page).getByRole('button', { name, exact: true }).and(page.locator(':not([inert] *)'));

/**
 * Takes the last match, since the same text may stand in several places.
 */
export const sees = (page: Page, text: string | RegExp) => page.getByText(text, { exact: true }).last().waitFor();

export async function openMePanel(page: Page, address = '/'): Promise<void> {
  await page.goto(address);
  await railAvatar(page).click();
  await panel(page).waitFor();
}

export async function openPersonas(page: Page): Promise<void> {
  await openMePanel(page);
  // This entry is there only while lab mode is on, so the profile has to start with it.
  await button(page, /Experimental features/).click();
  await button(page, 'My personas').click();
}

export async function bodiesSent(service: Service, method: string, path: string): Promise<unknown[]> {
  return (await service.requests(path)).filter((request) => request.method === method).map(({ body }) => body);
}
