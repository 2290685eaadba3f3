/*
 * Finds the parts of the settings dialog by their accessible role and name, and opens, walks and
 * closes it. A locator looks at the page when it is used, so it may be made before the dialog
 * exists.
 */
import type { Page } from 'playwright-core';
import { press } from '../support/steps';

export const centre = (page: Page) => page.getByRole('dialog', { name: 'Settings', exact: true });

export const entries = (page: Page) => page.getByRole('dialog').getByRole('navigation').getByRole('button');

export const toggle = (page: Page, name: string) => page.getByRole('switch', { name, exact: true });

export const choice = (page: Page, name: string) => page.getByRole('combobox', { name, exact: true });

export const goTo = (page: Page, name: string) => entries(page).filter({ hasText: name }).click();

export async function openSettings(page: Page, name: string): Promise<void> {
  await press(page, 'Settings');
  await goTo(page, name);
}

export async function closeSettings(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  // The key press returns before the dialog has left the document, and a following step could
  // still find the old one.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}
