/*
 * Steps that the bot tests share for meeting Pilot in the Ops chat and opening its profile from
 * there.
 */
import type { Locator, Page } from 'playwright-core';
import { log, open, start } from '../chat/steps';
import type { Service } from '../support/profile';

export const profile = (page: Page) => page.getByRole('dialog', { name: 'Profile' });

export const buttonIn = (place: Locator, name: string) => place.getByRole('button', { name, exact: true });

/**
 * Compares inside the page and answers at once, without waiting for the focus to arrive.
 */
export const hasFocus = (element: Locator) => element.evaluate((own) => own === document.activeElement);

/** Opens Ops with a line from Pilot at its end. */
export async function meetPilot(page: Page, service: Service): Promise<Page> {
  await service.message({ from: 'pilot', channel_id: 'ops', channel_type: 2, payload: { type: 1, content: 'Here' } });
  await start(page);
  await open(page, 'Ops');
  return page;
}

export async function openPilot(page: Page): Promise<void> {
  // The log may show Pilot more than once, and the last button belongs to the newest line.
  await log(page).getByRole('button', { name: /Pilot/ }).last().click();
  await profile(page).getByText('@pilot').waitFor();
}
