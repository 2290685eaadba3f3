/*
 * Follows the citation badges of a summary from the text to what they rest on. The first two tests
 * open a sample task, press a badge and go on to the chat behind it, be it a group or a single
 * person. The last one puts its own text into the task through the service before the page opens
 * it, so the page has to render hostile and lookalike markup from the start.
 */
import { expect } from 'vitest';
import { message } from '../chat/steps';
import { test } from '../support/journey';
import { button, press, shows } from '../support/steps';
import { asUser, openTask } from './detailSteps';

test('a badge shows what a sentence rests on, and leads to it in its chat', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await openTask(page, 'Launch status');
  const labels = page.locator('sup button');
  // One badge can carry several citations, as [1,2] does, and a number can come back: [2] stands
  // again after [7], so a number belongs to a source and not to a place in the text.
  expect(await labels.allTextContents()).toEqual(['[1,2]', '[3]', '[4]', '[5]', '[6]', '[7]', '[2]', '[8]']);

  await button(page, '[4]').hover();
  await page.getByRole('tooltip').getByText('Source: Launch').waitFor();
  await press(page, '[4]');
  const card = page.getByRole('dialog', { name: 'Citation [4]' });
  await card.getByText('Deal. One thread for each, so this stays readable.').waitFor();
  await page.keyboard.press('Escape');
  await card.waitFor({ state: 'detached' });
  // Closing the card with Escape has to return the focus to the badge that opened it, so keyboard
  // users keep their place.
  await button(page, '[4]').and(page.locator(':focus')).waitFor();

  await press(page, '[1,2]');
  await page.getByRole('dialog').getByText('Multiple sources').waitFor();
  // A click on the heading lies outside the dialog, and that alone has to close it.
  await page.getByRole('heading', { name: 'Launch status' }).click();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  await press(page, '[4]');
  await press(page, 'Open original →');
  await message(page, 'The store has approved the build. 🚀').waitFor();
});

test('a summary of a chat with one person leads to that chat', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await openTask(page, 'Beta numbers');
  await press(page, '[1]');
  await press(page, 'Open original →');
  await page.getByRole('textbox', { name: 'Send to Bo Berg' }).waitFor();
});

test('what a text brings along neither runs nor passes for a badge', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  // An edit names the result it builds on, so the id of the current one is read first.
  const { result_id } = await asUser<{ result_id: number }>(service, 'ann', 'GET', 'summaries/2');
  const content = [
    'Real [2], code `items[1]`, [1](https://example.test) and <data badge="x">none</data>.',
    '<script>document.title = "run"</script>',
    '<img src="x" onerror="document.title = \'run\'">',
    '[click](javascript:alert(1))',
  ].join('\n\n');
  await asUser(service, 'ann', 'PUT', 'summaries/2/edit', { content, base_result_id: result_id });
  await openTask(page, 'Launch status');
  await shows(page, 'items[1]');
  await page.getByText('<script>document.title = "run"</script>').waitFor();
  // Of the four lookalikes in the first paragraph one becomes a badge, and it reads [1] although
  // the text cites [2].
  expect(await page.locator('sup button').allTextContents()).toEqual(['[1]']);
  // The javascript: address must not become a link, which leaves the https one.
  expect(
    await page
      .locator('.vz-markdown')
      .getByRole('link')
      .evaluateAll((links) => links.map((link) => link.getAttribute('href'))),
  ).toEqual(['https://example.test']);
  // Both the script and the onerror handler would set this title if they ran.
  expect(await page.title()).not.toBe('run');
});
