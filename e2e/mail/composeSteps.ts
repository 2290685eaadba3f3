/*
 * Finds the composer and its fields by their accessible names, and begins a new mail with given
 * texts.
 */
import type { Page } from 'playwright-core';
import { press } from '../support/steps';

/** The composer covers the mails, and nothing else. */
export const composer = (page: Page, title = 'New message') => page.getByRole('dialog', { name: title, exact: true });

export const writing = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true });

/**
 * The keys are the names of the fields, such as 'To' or 'Subject', filled in the order given;
 * fields left out are not touched.
 */
export async function write(page: Page, texts: Record<string, string>): Promise<void> {
  await press(page, 'Compose');
  for (const [name, text] of Object.entries(texts)) await writing(page, name).fill(text);
}
