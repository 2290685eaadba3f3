/*
 * Takes group webhooks through their life: creation, use from a shell, reset and deletion, and
 * then what a member may do with his own and with those of others. The page is driven as a user
 * would, while pushes go directly to the copied address. What they cause is checked in the chat,
 * in another member's reminders and in the service's list of requests. Faults set for one request
 * show that the forms and lists recover from a failure.
 */
import { exec } from 'node:child_process';
import { promisify } from 'node:util';
import { formCard } from '@service/bots/pilotCards';
import { actAs } from '@service/testing/sampleService';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { buttonIn, cardWith, openChat } from '../cards/steps';
import { log, open } from '../chat/steps';
import { test } from '../support/journey';
import { field, press, shows } from '../support/steps';
import { chooseInMenu, openThread } from '../threads/steps';

const webhook = (page: Page, name: string) => page.getByRole('listitem', { name, exact: true });

const pushUrls = (page: Page) => page.getByRole('dialog', { name: 'Push URLs' });

const clipboard = (page: Page) => page.evaluate(() => navigator.clipboard.readText());

/**
 * Waits until some element of the panel has the focus, which would be lost if it stayed on a
 * button or dialog that has just gone.
 */
const focusStaysInPanel = (page: Page) => page.locator('.vz-webhooks:focus-within').waitFor();

async function openFromSettings(page: Page): Promise<void> {
  await press(page, 'Chat info');
  await page.getByRole('button', { name: 'Message push' }).click();
}

async function copyAddress(page: Page): Promise<string> {
  // Emptied first, for an address left from an earlier copy would satisfy the poll at once.
  await page.evaluate(() => navigator.clipboard.writeText(''));
  await buttonIn(pushUrls(page), 'Copy').click();
  await expect.poll(() => clipboard(page)).toMatch(/^http/);
  return clipboard(page);
}

/**
 * Sent by the test process without a login: the address is all that the sender needs.
 */
const push = (address: string, body: unknown) => fetch(address, { method: 'POST', body: JSON.stringify(body) });

test('a webhook is made, used from a shell, reset and deleted', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ivy', permissions: ['clipboard-read', 'clipboard-write'] });
  await openFromSettings(await openChat(page, 'Ops'));
  await press(page, 'New webhook');
  await page.getByText('4 selectable (1 AI)').waitFor();
  // Typed without a click, so the name field must already have the focus.
  await page.keyboard.type('Builds');
  await page.getByRole('combobox').fill('tom');
  await page.keyboard.press('Enter');
  // The first Save fails and shows an alert. The second sends the same form without anything being
  // filled in again.
  await service.fault({ method: 'POST', path: 'groups/ops/incoming-webhooks', status: 503, times: 1 });
  await press(page, 'Save');
  await page.getByRole('alert').waitFor();
  await press(page, 'Save');
  await shows(page, 'Webhook created');

  const address = await copyAddress(page);
  const token = address.split('/').at(-1) ?? '';
  // Neither Escape may close the dialog, which the next steps go on using.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await pushUrls(page).getByRole('tab', { name: 'GitLab' }).click();
  await pushUrls(page).getByText('Set X-Gitlab-Token').waitFor();
  // The token has been copied but must not appear in the page until the address is shown on
  // request.
  expect(await page.content()).not.toContain(token);
  await pushUrls(page).getByRole('tab', { name: 'GitLab' }).press('End');
  await pushUrls(page).getByRole('tabpanel', { name: 'WeCom bot compatible' }).waitFor();
  // End went to the last tab, so the right arrow has to wrap round to the first.
  await page.keyboard.press('ArrowRight');
  await press(page, 'Copy example');
  await expect.poll(() => clipboard(page)).toMatch(/^curl/);
  expect(await page.content()).not.toContain(token);
  // Runs the copied example as it is, with nothing but PATH in its environment. A failing command
  // rejects and ends the test.
  await promisify(exec)(await clipboard(page), { env: { PATH: process.env.PATH } });
  await press(page, 'Show URL');
  await press(page, address);
  await press(page, "I've saved them");

  await buttonIn(webhook(page, 'Builds'), 'Reset push URL').click();
  await press(page, 'Reset');
  const renewed = await copyAddress(page);
  await press(page, "I've saved them");
  await focusStaysInPanel(page);
  // The reset made the old address useless at once, and the push below goes to the new one.
  expect((await push(address, { content: 'Late' })).status).toBe(404);
  await push(renewed, formCard());

  await buttonIn(webhook(page, 'Builds'), 'Delete').click();
  // The list and the dialog both have a Delete button, so the search is limited to the dialog.
  await buttonIn(page.getByRole('dialog', { name: 'Delete webhook?' }), 'Delete').click();
  await webhook(page, 'Builds').waitFor({ state: 'detached' });
  await focusStaysInPanel(page);

  await page.keyboard.press('Escape');
  const pushed = log(page).getByRole('article').filter({ hasText: 'Build succeeded' });
  // The message outlives its webhook and keeps its name. The s flag lets the pattern run across
  // line breaks.
  await expect.poll(() => pushed.innerText()).toMatch(/^Builds\s+Push.*see #123 @Tom Hale$/s);
  const reminders = await (await actAs(service, 'tom')).post('message/reminder/sync', {});
  // Tom, picked in the form, has an open reminder, so the mention is more than text.
  expect(reminders).toContainEqual(expect.objectContaining({ channel_id: 'ops', done: 0 }));
  expect(await cardWith(page, 'New task').getByRole('textbox').isDisabled()).toBe(true);
  await buttonIn(cardWith(page, 'New task'), 'Send').click();
  // The pushed form cannot be used: its field is disabled, and clicking Send reaches no service.
  expect(await service.requests('message/card/action')).toEqual([]);
});

test('a member manages only the webhooks that he made, and a thread has its own', async ({ newProfile, service }) => {
  const page = await openChat(await newProfile({ user: 'tom' }), 'Ops');
  await openFromSettings(page);
  const alerts = webhook(page, 'Alerts');
  const testButton = buttonIn(alerts, 'Send test message');
  await webhook(page, 'CI').getByText('3 deliveries').waitFor();
  // Tom did not make this webhook, so he sees its deliveries but gets no buttons.
  expect(await webhook(page, 'CI').locator('button').count()).toBe(0);
  // Alerts is still switched off. Once the switch below is turned, the same button works.
  expect(await testButton.isDisabled()).toBe(true);

  await buttonIn(alerts, 'Edit').click();
  expect(await field(page, 'Name').inputValue()).toBe('Alerts');
  expect(await page.getByText('Avatar URL').count()).toBe(0);
  await press(page, 'Save');
  await alerts.getByRole('switch').click();
  await testButton.click();
  await shows(page, 'Test message sent to this group');
  await page.keyboard.press('Escape');
  await log(page).getByText('This is a test message.').waitFor();
  const changes = (await service.requests('groups/ops/incoming-webhooks/')).filter(({ method }) => method === 'PUT');
  // Saving the unchanged form sent nothing, so the switch accounts for the only change.
  expect(changes.map(({ body }) => body)).toEqual([{ status: 1 }]);

  await press(page, 'Threads');
  await openThread(page, 'Deploys');
  // No method is given, so the fault meets the request that loads the list. Retry then gets
  // through.
  await service.fault({ path: 'groups/ops/threads/deploys/incoming-webhooks', status: 503, times: 1 });
  await chooseInMenu(page, 'Message push');
  await press(page, 'Retry');
  // The group has webhooks of its own, and none of them shows up in the thread.
  await shows(page, 'No webhooks yet');
  await focusStaysInPanel(page);

  await (await actAs(service, 'ivy')).post('groups/ops/threads/deploys/incoming-webhooks', { name: 'Releases' });
  await open(page, 'Deploys');
  await openFromSettings(page);
  await webhook(page, 'Releases').getByText('Created by Ivy Park').waitFor();
});
