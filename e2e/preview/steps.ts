/*
 * Gives the preview tests their shared steps: posting a file to the Reference chat, opening it
 * from the message log and finding things inside the panel. Lookups start from the panel, so that
 * equal names in the chat are not hit; frameOf and cellsOf are the exceptions.
 */
import type { Locator, Page } from 'playwright-core';
import { log, open, start } from '../chat/steps';
import type { Service } from '../support/profile';

export const preview = (page: Page) => page.getByRole('complementary', { name: 'File preview' });

export const control = (page: Page, name: string) => preview(page).getByRole('button', { name, exact: true });

export const choose = (page: Page, name: string) => preview(page).getByRole('radio', { name, exact: true }).check();

/**
 * The wait is the check: it fails when the text does not become visible in time.
 */
export const reads = (page: Page, text: string | RegExp) =>
  preview(page).getByText(text, { exact: true }).first().waitFor();

/**
 * The document lies in a frame within a frame, so both have to be passed.
 */
export const frameOf = (page: Page) => page.frameLocator('iframe').frameLocator('iframe');

export const cellsOf = (row: Locator) => row.locator('th, td').allTextContents();

export const sourceOf = (page: Page) => preview(page).locator('.vz-source');

type Content = string | Uint8Array | { fill: string; bytes: number; declaredSize?: number };

/** Bo sends a file to Reference. */
export function postFile(service: Service, name: string, content: Content) {
  // Text and bytes are sent as base64; a fill with its length is passed on as it is, which spares
  // the test a huge body.
  const isWhole = typeof content === 'string' || content instanceof Uint8Array;
  const bytes = isWhole ? { base64: Buffer.from(content).toString('base64') } : content;
  return service.file({ from: 'bo', channel_id: 'reference', channel_type: 2, name, ...bytes });
}

export async function openReference(page: Page): Promise<Page> {
  await open(await start(page), 'Reference');
  return page;
}

export async function openFile(page: Page, name: string): Promise<void> {
  await log(page).getByRole('button', { name, exact: true }).click();
  // Until the heading bears the new name, the panel may still show the file before.
  await preview(page).getByRole('heading', { name, exact: true }).waitFor();
}

export const pageField = (page: Page) => preview(page).getByRole('textbox', { name: 'Jump to page' });
