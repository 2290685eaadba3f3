import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { open, start, writeToAnn } from '../chat/steps';
import { paste } from '../composer/steps';
import { bodiesSent, dialog } from '../me/steps';
import { test } from '../support/journey';
import { button, field, press, shows, storages } from '../support/steps';
import { closeSettings, openSettings } from './steps';

const KEY = `sk-${'a'.repeat(20)}wxyz`;

/**
 * The name must match in full, so that a card is not confused with another whose name contains it.
 */
const card = (page: Page, name: string) => page.getByRole('article', { name, exact: true });

test('a secret is added under a free name and never comes back', async ({ newProfile, service }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await openSettings(page, 'Account and security');
  await press(page, 'Manage');
  await card(page, 'Team model key').getByText('••••7f3a').waitFor();
  await card(page, 'Team model key').getByText('Last used 3 hours ago').waitFor();
  await card(page, 'Maps').getByText('Not used yet').waitFor();

  await press(page, 'Add secret');
  // The keys are typed without choosing a field, so the form must open with the focus on the name.
  // “ maps ” counts as taken by “Maps”: neither case nor outer blanks make a name free.
  await page.keyboard.type(' maps ');
  await field(page, 'Value').fill(` ${KEY} `);
  await shows(page, 'A secret with this name already exists. Choose another name.');
  expect(await button(page, 'Save').isDisabled()).toBe(true);
  await field(page, 'Name').fill('Weather');
  const answers: Promise<string>[] = [];
  // The listener is in place before “Save”, so the answer to the new secret is among those
  // searched for the key.
  page.on('response', (response) => response.url().includes('/manager/secrets') && answers.push(response.text()));
  await press(page, 'Save');
  await shows(page, 'Secret added');
  await card(page, 'Weather').getByText('••••wxyz').waitFor();
  expect(await bodiesSent(service, 'POST', 'manager/secrets')).toEqual([
    { display_name: 'Weather', kind: 'llm', key: KEY },
  ]);
  expect(JSON.stringify([await Promise.all(answers), await storages(page)])).not.toContain(KEY);

  await card(page, 'Weather').getByRole('button', { name: 'Edit name' }).click();
  await page.getByRole('radio', { name: 'External service' }).click();
  await press(page, 'Save');
  await card(page, 'Weather').getByText('External service').waitFor();
  // Only the field that was changed is sent, not the name.
  expect(await bodiesSent(service, 'PUT', 'manager/secrets')).toEqual([{ kind: 'external' }]);

  // The first deletion fails. The dialog must stay open with its error, as the second click uses
  // the same button.
  await service.fault({ method: 'DELETE', path: 'manager/secrets', status: 500, times: 1 });
  await card(page, 'Maps').getByRole('button', { name: 'Delete' }).click();
  const confirm = dialog(page, 'Delete secret').getByRole('button', { name: 'Delete' });
  await confirm.click();
  await page.getByRole('alert').waitFor();
  await confirm.click();
  await card(page, 'Maps').waitFor({ state: 'detached' });
  // The card that held the focus's starting point is gone, so the focus has to land on “Add
  // secret”.
  await button(page, 'Add secret').and(page.locator(':focus')).waitFor();
});

test('a key that was pasted into a chat lands in the form, once', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Launch');
  // The key stands in the middle of a text, but only the key itself may reach the form; the name
  // is left for the user.
  await paste(page, { text: `take ${KEY}` });
  await press(page, 'Save in Secrets');
  const value = field(page, 'Value');
  expect([await value.inputValue(), await field(page, 'Name').inputValue()]).toEqual([KEY, '']);
  // The field is masked by a style, so the computed value is what tells that the letters show as
  // discs.
  expect(await value.evaluate((input) => getComputedStyle(input).getPropertyValue('-webkit-text-security'))).toBe(
    'disc',
  );
  // Beside the form, which stays: the key stands nowhere else.
  await page.mouse.click(5, 5);
  await press(page, 'Cancel');
  await closeSettings(page);

  await openSettings(page, 'Account and security');
  await press(page, 'Manage');
  await card(page, 'Maps').waitFor();
  // After “Cancel” the pasted key is used up: opening the secrets by hand must not bring the form
  // back.
  expect(await dialog(page, 'Add secret').count()).toBe(0);
});

test('a clicked notification shows its chat in place of the settings, unless a pasted key would be lost', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  // The replacement must be installed before the page's own scripts run, and with the permission
  // granted, so that the page creates notifications without asking.
  await page.addInitScript(() => {
    class Recorded {
      static permission = 'granted';
      onclick = () => {};
      constructor() {
        // onclick is read only at the click, so a handler that the page sets after the constructor
        // is the one that runs. Each new notification also takes over the global function.
        Object.assign(window, { clickNotification: () => this.onclick() });
      }
      close() {}
    }
    Object.assign(window, { Notification: Recorded });
  });
  await start(page);
  await open(page, 'Launch');
  await paste(page, { text: KEY });
  await press(page, 'Save in Secrets');
  await writeToAnn(service, 'bo', 'Have a look');
  await expect.poll(() => page.evaluate(() => 'clickNotification' in window)).toBe(true);
  await page.evaluate(() => Reflect.get(window, 'clickNotification')());
  // The chat may not take the place of the form while the key is unsaved; after “Stay” the value
  // must be unchanged.
  await press(page, 'Stay');
  expect(await field(page, 'Value').inputValue()).toBe(KEY);

  await press(page, 'Cancel');
  await writeToAnn(service, 'chen', 'And here');
  // The global function is left from the first notification, so its presence no longer tells that
  // the second has come. The click is therefore repeated until no dialog is open.
  await expect
    .poll(async () => {
      await page.evaluate(() => Reflect.get(window, 'clickNotification')());
      return page.getByRole('dialog').count();
    })
    .toBe(0);
  await page.getByRole('textbox', { name: 'Send to 陈晨' }).and(page.locator(':focus')).waitFor();
});
