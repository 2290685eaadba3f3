/*
 * Drives a provider sign-in through its forms: one step picks a sample identity and logs in, the
 * other ties the sign-in to an existing account by its password. Neither has a wait of its own for
 * what follows its last press.
 */
import { SAMPLE_PASSWORD } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { field, press } from '../support/steps';

/** From the login page through the sample provider's page. */
export async function signInAtProvider(page: Page, identity: 'ann' | 'dana'): Promise<void> {
  await press(page, 'Login');
  await page.getByLabel('Identity').selectOption(identity);
  await field(page, 'Password').fill(SAMPLE_PASSWORD);
  await press(page, 'Sign in');
}

/**
 * Unless a caller gives another password, the account is tried with the same one that
 * signInAtProvider types.
 */
export async function linkByPassword(page: Page, account: string, password = SAMPLE_PASSWORD): Promise<void> {
  await field(page, 'Suilan account (username / phone / email)').fill(account);
  await field(page, 'Password').fill(password);
  await press(page, 'Verify and link');
}
