/*
 * Goes through the table in which a person's own plugins of every kind stand together. The
 * journeys act on its rows, open the dialogs that belong to each kind, and check that the chosen
 * tab and searches behave over a reload, the way back and a change of space. Each starts when the
 * row of Packing Coach is there, which means that the list has loaded.
 */
import type { Page, Route } from 'playwright-core';
import { expect } from 'vitest';
import { loadedTexts } from '../chat/steps';
import { test } from '../support/journey';
import { chooseInSwitcher, heading, press, shows } from '../support/steps';
import { askedFor, MARKET, marketEntry, marketPage, openMarkets, row } from './steps';

async function openMine(page: Page): Promise<Page> {
  await openMarkets(page);
  await marketEntry(page, 'My publications').click();
  await row(page, 'Packing Coach').waitFor();
  return page;
}

test('all assets stand in one table, whose actions end apart', async ({ newProfile, service }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }));
  const query = (await askedFor(service, 'plugins')).at(-1);
  // The list is asked for by owner and without a kind, which brings all kinds in one answer.
  expect([query?.get('mode'), query?.get('plugin_type')]).toEqual(['mine', null]);
  expect(await row(ann, 'Scratch Pad').innerText()).toContain('📝');

  // Resolves with the intercepted request, which stays unanswered until the journey fulfils it.
  // The handler serves once, so the next publication goes through to the service.
  const publishing = new Promise<Route>((hold) => void ann.route('**/plugins/publish', hold, { times: 1 }));
  await press(ann, 'Publish Pack List');
  // Only when the first request is held may the second be sent; otherwise the handler could catch
  // the wrong one.
  const first = await publishing;
  await press(ann, 'Publish Packing Coach');
  await ann.getByRole('status').getByText('Published').waitFor();
  // The first publication fails after the second has succeeded. The alert belongs to Pack List and
  // must not take the new state from Packing Coach.
  await first.fulfill({ status: 500 });
  await ann.getByRole('alert').waitFor();
  await row(ann, 'Packing Coach').getByText('Published').waitFor();

  await press(ann, 'Delete Scratch Pad');
  const question = ann.getByRole('dialog', { name: 'Delete plugin' });
  await question.getByRole('button', { name: 'Delete' }).click();
  await shows(ann, 'Deleted');
  await row(ann, 'Scratch Pad').waitFor({ state: 'detached' });
});

test('each kind opens in its own dialogs, and an expert’s content is changed by a bot', async ({ newProfile }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }));
  const dialog = (name: string) => ann.getByRole('dialog', { name });
  for (const name of ['Pack List', 'Meeting notes', 'Packing Coach']) {
    // The exact name is needed, because the buttons for editing, publishing or deleting contain it
    // as well.
    await row(ann, name).getByRole('button', { name, exact: true }).click();
    // The content may have a heading with the same words, hence the first.
    await dialog(name).getByRole('heading', { name }).first().waitFor();
    await ann.keyboard.press('Escape');
  }
  await press(ann, 'Edit Meeting notes');
  await dialog('Edit meeting-notes').waitFor();
  await ann.keyboard.press('Escape');
  await press(ann, 'Publish a new version of Gear Advisor');
  await shows(ann, 'This submission freezes the current 1 item');
  await ann.keyboard.press('Escape');

  await press(ann, 'Edit Packing Coach');
  await press(ann, 'Update expert via Bot');
  const prompt = dialog('Update expert via Bot');
  const text = await prompt.locator('pre').innerText();
  // The bot finds the expert by its id, so the prompt has to carry it and not just the name.
  expect(text).toContain('- 专家 ID：`packing-coach`');
  expect(text).toContain('“确认更新”');
  await prompt.getByRole('button', { name: 'Forward the prompt to a Bot to update' }).click();
  // Forwarding leaves the market and opens the chat with the bot.
  await heading(ann, 'Helper').waitFor();
  // The bot's long answer may have taken the row of the prompt out of the document.
  await expect.poll(async () => (await loadedTexts(ann)).join()).toContain('专家 ID：packing-coach');
});

test('the open kind survives a reload and the way back, without the search of another', async ({ newProfile }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }));
  const tab = (name: string) => marketPage(ann, 'My publications').getByRole('tab', { name, exact: true });
  await tab('Connector').click();
  // The search hides Weather Feed under Connector. It is used below as proof that the words are
  // gone.
  await marketPage(ann, 'My publications').getByRole('searchbox').fill('pack');
  await row(ann, 'Weather Feed').waitFor({ state: 'detached' });
  await tab('Expert').click();
  // The tab Expert isn't chosen again: both the reload and the way back must restore it.
  await ann.reload();
  await row(ann, 'Packing Coach').waitFor();
  await marketEntry(ann, 'Skills').click();
  await marketPage(ann, 'Skills').waitFor();
  await ann.goBack();
  await row(ann, 'Packing Coach').waitFor();
  await tab('Connector').click();
  // Weather Feed is back, so the search for pack did not outlive the change of tabs, the reload
  // and the way back.
  await row(ann, 'Weather Feed').waitFor();
});

test('a space change closes what is open and shows the other space’s assets', async ({ newProfile, service }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }));
  // The next request for the list is the one caused by the search, and it fails once.
  await service.fault({ path: `${MARKET}plugins`, status: 500, times: 1 });
  await marketPage(ann, 'My publications').getByRole('searchbox').fill('pack');
  await shows(ann, 'Failed to load');
  await press(ann, 'Retry');
  await expect.poll(() => ann.getByRole('row').count()).toBe(3);
  await chooseInSwitcher(ann, 'Blue Lab');
  // Packing Coach matches the search and belongs to the first space, so its row may not remain.
  await row(ann, 'Packing Coach').waitFor({ state: 'detached' });
});
