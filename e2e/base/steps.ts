/*
 * Steps shared by the tests of this folder: sending a message to a group, working a message's
 * menu, and finding things in the forward dialog.
 */
import type { Page } from 'playwright-core';
import { log } from '../chat/steps';
import type { Service } from '../support/profile';

/**
 * `fields` comes last and wins, so it can change the channel type. A `payload` in it replaces the
 * whole payload, and `content` is then ignored.
 */
export const say = (service: Service, from: string, channel_id: string, content: string, fields?: object) =>
  service.message({ from, channel_id, channel_type: 2, payload: { type: 1, content }, ...fields });

export const menuItem = (page: Page, name: string) => page.getByRole('menuitem', { name, exact: true });

export async function openMenu(page: Page, text: string): Promise<void> {
  // Matches part of a text and takes the last hit, so the newest of several similar messages gets
  // the menu.
  await log(page).getByText(text).last().click({ button: 'right' });
  await page.getByRole('menu').waitFor();
}

export async function chooseInMenu(page: Page, text: string, action: string): Promise<void> {
  await openMenu(page, text);
  await menuItem(page, action).click();
}

export const picker = (page: Page) => page.getByRole('dialog', { name: 'Forward' });

export const candidate = (page: Page, name: string) => picker(page).getByRole('checkbox', { name, exact: true });

export const pickerTab = (page: Page, name: string) => picker(page).getByRole('tab', { name });
