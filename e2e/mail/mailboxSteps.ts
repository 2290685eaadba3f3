/*
 * Opens the management of Agent mailboxes and finds a row there by its exact address.
 */
import type { Page } from 'playwright-core';
import { press } from '../support/steps';

/**
 * Starts from the mail page and waits for a first row, so the space needs at least one mailbox;
 * returns the same page.
 */
export async function manageMailboxes(page: Page): Promise<Page> {
  await press(page, 'Manage Agent mailboxes');
  await page.getByRole('region', { name: 'Agent mailboxes', exact: true }).getByRole('listitem').first().waitFor();
  return page;
}

export const mailboxRow = (page: Page, address: string) =>
  page
    .getByRole('region', { name: 'Agent mailboxes', exact: true })
    .getByRole('listitem')
    .filter({ has: page.getByText(address, { exact: true }) });
