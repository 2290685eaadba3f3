import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { connected, log, open, row, start } from '../chat/steps';
import { keywordField } from '../globalSearch/steps';
import { panel, railAvatar } from '../me/steps';
import { test } from '../support/journey';
import { loginForm, mainWindow, press, recordPageLoads, switcher } from '../support/steps';

/** Fails the downloads until the answered function is called. */
async function breakDownloads(page: Page, pattern: string) {
  await page.route(pattern, (route) => route.abort());
  return () => page.unroute(pattern);
}

const failure = (page: Page) => page.getByRole('alert').filter({ hasText: 'This could not be loaded' });

for (const file of ['sessionCode-*.js', 'conversationCode-*.js', 'conversationCode-*.css']) {
  test(`a chat says so while ${file} is missing, and comes by itself with what happened`, async ({
    newProfile,
    service,
  }) => {
    const page = await newProfile({ user: 'ann' });
    const loads = recordPageLoads(page);
    const mend = await breakDownloads(page, `**/assets/${file}`);
    await start(page);
    await row(page, 'Launch').click();
    await failure(page).waitFor();
    await service.call(await service.signIn('ann'), 'PUT', 'groups/launch', { name: 'Lift-off' });

    await mend();
    await log(page).waitFor();
    await row(page, 'Lift-off').waitFor();
    expect(loads).toHaveLength(1);
  });
}

test('code that is gone for good comes with a reload, which waits until the page can be had', async ({
  newProfile,
}) => {
  const page = await newProfile({ user: 'ann' });
  const mend = await breakDownloads(page, '**/assets/conversationCode-*.js');
  await start(page);
  const loads = recordPageLoads(page);
  await row(page, 'Launch').click();
  await failure(page).waitFor();
  for (const _ of [2, 3]) await press(page, 'Retry');
  await page.context().setOffline(true);
  const asked = page.waitForEvent('requestfailed', (request) => request.url() === page.url());
  await press(page, 'Reload');
  await asked;
  await failure(page).waitFor();
  expect(loads).toEqual([]);

  await page.context().setOffline(false);
  await press(page, 'Reload');
  await expect.poll(() => loads).toHaveLength(1);
  await mend();
  await connected(page);
});

test('the title gets its count although the session’s work failed to load once', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await page.route('**/assets/SessionWork-*.js', (route) => route.abort(), { times: 2 });
  await page.goto('/');
  await expect.poll(() => page.title()).toBe('(1) Chats - 穗澜');
});

test('missing texts show no keys, and come when the network returns', async ({ newProfile }) => {
  const page = await newProfile();
  const mend = await breakDownloads(page, '**/assets/en-US-*.js');
  await page.goto('/');
  await failure(page).waitFor();
  expect(await page.locator('body').innerText()).not.toMatch(/login\./);
  await mend();
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await loginForm(page).waitFor();
});

test('the Me panel, and what begins with a text field, open without a network', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  const fetched = page.waitForResponse('**/assets/panels-*.js');
  await start(page);
  await open(page, 'Design');
  await fetched;
  await page.waitForLoadState('networkidle');
  await page.context().setOffline(true);
  await railAvatar(page).click();
  await panel(page).waitFor();
  await page.keyboard.press('Escape');
  await press(page, 'Search');
  await keywordField(page).waitFor();
  await page.keyboard.press('Escape');
  await press(page, 'Search chat history');
  await page.getByRole('searchbox', { name: 'Search keywords' }).waitFor();
  await press(page, 'New');
  await page.getByRole('menuitem', { name: 'Start group chat' }).click();
  await page.getByRole('dialog').getByRole('searchbox').waitFor();
});

test('what a start without the service could not load comes with the connection', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann', storage: { 'zuno:last-space:ann': SAMPLE_SPACES.acme } });
  const mend = await breakDownloads(page, '**/v1/**');
  const asked = page.waitForEvent('requestfailed', (request) => request.url().includes('prohibit_words'));
  await page.goto('/');
  await Promise.all([mainWindow(page).waitFor(), asked]);

  await mend();
  await connected(page);
  await open(page, 'Design');
  for (const path of ['message/prohibit_words/sync', 'common/emojis', `space/${SAMPLE_SPACES.acme}/members`]) {
    await expect.poll(async () => (await service.requests(path)).length, { message: path }).toBeGreaterThan(0);
  }
  await switcher(page).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Blue Lab' }).waitFor();
});
