/*
 * Finds and works the chat info drawer of a page. Rows, switches, checkboxes and the search box
 * are looked up in the view that is not inert, so views lying beneath it in the drawer do not
 * match. The drawer has to be open first, which openSettings sees to.
 */
import type { Locator, Page } from 'playwright-core';
import { open, start } from '../chat/steps';
import { press } from '../support/steps';

export const drawer = (page: Page) => page.getByRole('dialog', { name: 'Chat info' });

/** The page of the settings that is on top. */
export const front = (page: Page) => drawer(page).locator('.vz-viewqueue-view:not([inert])');

/** A row's name is its title followed by its value. */
export const setting = (page: Page, name: string) => front(page).getByRole('button', { name: new RegExp(`^${name}`) });

/**
 * Without checked, a switch matches in either state.
 */
export const toggle = (page: Page, name: string, checked?: boolean) =>
  front(page).getByRole('switch', { name, checked });

export const choice = (page: Page, name: string) => front(page).getByRole('checkbox', { name, exact: true });

export const memberSearch = (page: Page) => front(page).getByRole('searchbox');

/**
 * With several dialogs open, this takes the one latest in the document, which need not be the one
 * opened last.
 */
export const question = (page: Page) => page.locator('dialog[open]').last();

export const answer = (page: Page, name: string) => question(page).getByRole('button', { name, exact: true }).click();

export const says = (place: Locator, text: string) => place.getByText(text, { exact: true }).waitFor();

export async function openSettings(page: Page, chat: string): Promise<Page> {
  await open(page, chat);
  await press(page, 'Chat info');
  await front(page).getByRole('button').first().waitFor();
  return page;
}

export async function startInSettings(page: Page, chat = 'Crew'): Promise<Page> {
  return openSettings(await start(page), chat);
}

export async function closeSettings(page: Page): Promise<void> {
  await drawer(page).getByRole('button', { name: 'Close' }).click();
}

export const goBack = (page: Page) => drawer(page).getByRole('button', { name: 'Back' }).click();

/** Opens the row's editor, and leaves it as the save does. */
export async function edit(page: Page, title: string, text: string): Promise<void> {
  await setting(page, title).click();
  await front(page).getByRole('textbox', { name: title }).fill(text);
  // The pattern becomes ^Save$, so a button whose name merely begins with Save does not match.
  await setting(page, 'Save$').click();
}
