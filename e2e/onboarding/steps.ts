import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { press } from '../support/steps';

export const SKIP = 'Skip onboarding and enter the main page';

export const intro = (page: Page) => page.getByRole('dialog', { name: 'Suilan onboarding introduction' });

export const firstChapter = (page: Page) => page.getByRole('dialog', { name: 'How Suilan organizes work' });

export const narrativeCount = (page: Page) => page.getByText(/^0\d \/ 03$/);

/** Waits until the silk and the strands have both compiled and drawn. */
export async function backdropsDrawn(page: Page): Promise<void> {
  await expect.poll(() => page.locator('canvas.is-drawing').count(), { timeout: 30_000 }).toBe(2);
}

export async function goToNarrative(page: Page): Promise<void> {
  await press(page, 'Start exploring');
  await press(page, 'Enter guide');
  await narrativeCount(page).waitFor();
}

/** Proves that the main window is neither covered nor inert any more. */
export async function openSettings(page: Page): Promise<void> {
  await press(page, 'Settings');
  await page.getByRole('dialog', { name: 'Settings' }).waitFor();
}
