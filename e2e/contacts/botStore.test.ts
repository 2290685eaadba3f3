/*
 * Two browser journeys through the screen that the testBots module registers at /bots: the
 * directory, where a bot's button follows its state, and the window that copies an install prompt
 * or forwards it to a bot. Both sign in as mia and work by roles and labels, while the service
 * fixture changes state or fails a request behind the page.
 */
import { expect } from 'vitest';
import { message } from '../chat/steps';
import { journeyWithModule } from '../support/journeyWithModule';
import { button, field, press, shows } from '../support/steps';
import { rowsIn } from './directorySteps';

const test = journeyWithModule(new URL('./testBots.tsx', import.meta.url), 'testBots');

test('the bot directory offers each bot what its state allows, and catches up after the details', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'mia' });
  await page.goto('/bots');
  const store = page.getByRole('region', { name: 'Bots' });
  const gate = store.getByRole('listitem').filter({ hasText: 'Gate' });
  await gate.getByRole('button', { name: 'Add' }).click();
  await page.getByRole('dialog').getByRole('heading', { name: 'Gate' }).waitFor();
  // The request is made through the service while the details are open, not by a click in the
  // dialog. The row still offered Add before, so the disabled button below proves that it was
  // brought up to date.
  await service.friend('mia', 'gate', 'ask');
  await page.keyboard.press('Escape');
  expect(await gate.getByRole('button', { name: 'Pending approval' }).isDisabled()).toBe(true);

  await page.getByRole('tab', { name: 'My AI (1)' }).click();
  expect(await rowsIn(store)).toEqual(['S Scout AI Watches tides and weather. Creator: Mia Stone Message']);
  await press(page, 'Message');
  await page.getByRole('main').getByRole('heading', { name: 'Scout' }).waitFor();
});

test('a prompt is edited, copied and sent to the user’s own bot', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'mia', permissions: ['clipboard-read', 'clipboard-write'] });
  // Set before the page opens and used up by one request, so the same GET succeeds after Retry.
  await service.fault({ method: 'GET', path: 'robot/owned_bots', status: 500, times: 1 });
  await page.goto('/bots');
  await press(page, 'Install');
  const forward = button(page, 'Forward the prompt to a Bot to install');
  await shows(page, 'Failed to load Bots');
  expect(await forward.isDisabled()).toBe(true);
  await press(page, 'Retry');
  await page.getByRole('radio', { name: 'Scout', checked: true }).waitFor();

  await press(page, 'Edit prompt');
  await field(page, 'Edit prompt').fill('');
  // An empty prompt blocks both ways out, even though Scout is chosen by now.
  expect([await forward.isDisabled(), await button(page, 'Copy prompt').isDisabled()]).toEqual([true, true]);
  await field(page, 'Edit prompt').fill('Install the moon table.');
  await press(page, 'Copy prompt');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('Install the moon table.');
  await forward.click();
  await shows(page, 'Forwarded to Scout');
  await message(page, 'Install the moon table.').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
});
