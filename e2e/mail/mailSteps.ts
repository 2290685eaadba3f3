/*
 * Gives the mail tests their way in, their locators and their view of the requests that the
 * service received. The locators find parts of the page by role, name or class and look them up
 * only when used, so they can be made before the element is there.
 */
import type { Page } from 'playwright-core';
import { start } from '../chat/steps';
import type { Service } from '../support/profile';
import { menu } from '../support/steps';

export const GATEWAY = 'mail-gateway/webapi/v0/';
export const SUPPORT = 'support@agents.acme.test';

export const sidebar = (page: Page) => page.getByRole('region', { name: 'Zidir Ired', exact: true });

/**
 * The name must stand at the start and end at a word boundary: 'Inbox' finds 'Inbox 3' but not
 * 'Inboxes'. It goes into the pattern unescaped, so it should be plain words.
 */
export const folder = (page: Page, name: string) =>
  sidebar(page)
    .getByRole('navigation', { name: 'Mailboxes' })
    .getByRole('button', { name: new RegExp(`^${name}\\b`) });

export const markedFolder = (page: Page) => sidebar(page).locator('nav [aria-current=page]').innerText();

/** The mails of a folder. */
export const list = (page: Page, name: string) => page.getByRole('region', { name, exact: true });

export const mails = (page: Page) => page.getByRole('listitem').locator('button.vz-mail-row__open');

export const mail = (page: Page, subject: string) =>
  mails(page).filter({ has: page.getByText(subject, { exact: true }) });

/** The reading pane while it shows the mail with that subject. */
export const reader = (page: Page, subject: string) => page.getByRole('region', { name: subject, exact: true });

export const readerBody = (page: Page) => page.locator('.vz-mail-card .vz-mail-body');

/**
 * Waits for a first row, so the folder that opens must hold at least one mail. The same page is
 * returned for use in one expression.
 */
export async function openMail(page: Page): Promise<Page> {
  await start(page);
  await menu(page, 'Mail').click();
  await mails(page).first().waitFor();
  return page;
}

/**
 * The path begins below GATEWAY. service.requests is given the path alone, so the method is sorted
 * out here.
 */
export const seen = async (service: Service, method: string, path: string) =>
  (await service.requests(GATEWAY + path)).filter((request) => request.method === method);

/** The lists of mails that were asked for. */
export const askedLists = async (service: Service) =>
  (await service.requests(`${GATEWAY}messages`)).filter(({ path }) => path === `${GATEWAY}messages`);
