// A proxy or a sign-in portal answers in the place of the service, mostly with a page of its own and status 200.
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { edit, front, openSettings, setting, toggle } from '../channelSettings/steps';
import { row, start } from '../chat/steps';
import { test } from '../support/journey';
import { menu } from '../support/steps';

const SIGN_IN = { contentType: 'text/html', body: '<!DOCTYPE html><html><body>Please sign in</body></html>' };

/** It answers all but the page's own files, or even those. */
async function standInFront(
  page: Page,
  answer: { status?: number; contentType: string; body: string } = SIGN_IN,
  ofPage = ['document', 'script', 'stylesheet', 'font'],
) {
  await page.route('**', (route) =>
    ofPage.includes(route.request().resourceType()) ? route.fallback() : route.fulfill(answer),
  );
}

const retry = (page: Page) => page.getByRole('button', { name: 'Retry', exact: true }).first();

test('behind a portal no change looks saved', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'mia' }));
  await openSettings(page, 'Crew');
  await standInFront(page);
  const notice = page.getByRole('alert').getByText('Network error');

  await toggle(page, 'Mute notifications', false).click();
  await notice.waitFor();
  await toggle(page, 'Mute notifications', false).waitFor();

  await edit(page, 'My nickname in this group', 'Skipper');
  await notice.waitFor();
  expect(await front(page).getByRole('textbox').inputValue()).toBe('Skipper');
  await page.unrouteAll();
  await setting(page, 'Save$').click();
  await setting(page, 'My nickname in this group Skipper').waitFor();
});

const PLACES: [open: (page: Page) => Promise<unknown>, text: string][] = [
  [(page) => row(page, 'Launch').click(), 'The store has approved the build. 🚀'],
  [(page) => menu(page, 'Contacts').click(), 'Admin'],
  [(page) => menu(page, 'AI Summary').click(), 'Weekly report'],
  [(page) => menu(page, 'Mail').click(), 'Group ticket: names of the travellers'],
  [(page) => menu(page, 'Markets').click(), 'Press reply'],
];

test('behind a portal no page looks empty, and each recovers by a retry', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  for (const [open, text] of PLACES) {
    await standInFront(page);
    await open(page);
    await retry(page).waitFor();
    expect(await page.locator('body').innerText()).not.toMatch(/\b(no|nobody|nothing|removed|sign in)\b/i);
    await page.unrouteAll();
    await retry(page).click();
    await page.getByText(text, { exact: true }).last().waitFor();
  }
});

test('a portal that answers for the page’s own files keeps nobody locked in, and no area without its layout', async ({
  newProfile,
}) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await openSettings(page, 'Launch');
  await setting(page, 'My nickname in this group').click();
  await front(page).getByRole('textbox').fill('Skipper');
  await page.waitForLoadState('networkidle');
  await standInFront(page, SIGN_IN, []);
  await menu(page, 'Markets').click();
  await page.getByRole('button', { name: 'Leave anyway' }).click();
  await retry(page).waitFor();
  await page.unrouteAll();
  await retry(page).click();
  await page.getByText('Press reply', { exact: true }).last().waitFor();
  const withoutRules = () => [...document.styleSheets].filter(({ cssRules }) => cssRules.length === 0).length;
  expect(await page.evaluate(withoutRules)).toBe(0);
});

test.for([
  ['its page', SIGN_IN],
  ['an error of its own', { contentType: 'application/json', body: '{"error":"login required"}' }],
  ['a refusal', { ...SIGN_IN, status: 401 }],
] as const)('a start behind a portal that answers with %s recovers by itself', async ([, answer], { newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await standInFront(page, answer);
  await page.reload();
  await retry(page).waitFor();
  await page.unrouteAll();
  await row(page, 'Launch').waitFor();
});
