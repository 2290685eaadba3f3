/*
 * Blocks the download of one script while the page starts, changes a group and writes to it
 * meanwhile, then lifts the block and checks that the page shows all of it without a reload.
 */
import { actAs } from '@service/testing/sampleService';
import { expect } from 'vitest';
import { field, log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { button } from '../support/steps';
import { say } from './steps';

test('code that fails to download comes without a reload, and catches up', async ({ service, newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  // The route handler reads this at each request, so setting it to true later lets the next
  // attempt through.
  let reachable = false;
  await page.route('**/assets/sessionCode-*.js*', (route) => (reachable ? route.continue() : route.abort()));
  const failed = page.waitForEvent('requestfailed', (request) => request.url().includes('sessionCode'));
  await start(page);
  // Makes sure that the first download has really failed before the group is renamed and written
  // to.
  await failed;
  await (await actAs(service, 'ann')).put('groups/launch', { name: 'Lift-off' });
  await say(service, 'bo', 'launch', '', { payload: { type: 1500, content: 'A new kind of notice' } });
  await say(service, 'bo', 'launch', '', { payload: { type: 999 } });
  reachable = true;

  await open(page, 'Lift-off');
  await log(page).getByText('A new kind of notice').waitFor();
  await log(page).getByText('This version can’t show this message (type 999). Update the client to see it.').waitFor();
  await field(page).fill('Thanks,');
  await button(page, 'Mention someone').click();
  await page.getByRole('option', { name: 'Bo Berg' }).waitFor();

  await page.keyboard.press('Escape');
  await open(page, 'Bo Berg');
  // Waits for the new chat's field, since `count()` would otherwise answer before the chat is
  // drawn.
  await field(page).waitFor();
  expect(await button(page, 'Mention someone').count()).toBe(0);
});
