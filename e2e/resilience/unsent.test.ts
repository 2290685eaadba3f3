/*
 * Checks that a text written while the messaging service is stopped is kept and later stored
 * exactly once. Each test stops the service through writeOffline, then puts the page through
 * something: a reload, a closed window, an expired session, a sign-out or a restart. After that
 * the service is started again and timesStored asks it, as another user, how often the text
 * arrived. The browser tests also look at the keys in local storage, which windows of one context
 * share.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { connected, message, open, row, send, start } from '../chat/steps';
import { startSignedIn } from '../shell/steps';
import { test } from '../support/desktop';
import type { Service } from '../support/profile';
import { loginForm, logOut, press, shows, signIn, storages } from '../support/steps';

/**
 * The wait for the “Connected” sign to vanish has to come before the sending, or the text could
 * still go out over the live connection. It returns once the text is shown in the conversation.
 */
async function writeOffline(page: Page, service: Service, text: string): Promise<void> {
  await open(page, 'Launch');
  await service.im('stop');
  await page.getByRole('img', { name: 'Connected', exact: true }).waitFor({ state: 'hidden' });
  await send(page, text);
  await message(page, text).waitFor();
}

async function timesStored(service: Service, text: string): Promise<number> {
  const request = { channel_id: 'launch', channel_type: 2, limit: 30 };
  const page = await service.call(await service.signIn('bo'), 'POST', 'message/channel/sync', request);
  // Splitting at the text gives one part more than there are occurrences: two parts mean it is
  // stored once. The text must read the same inside JSON, so it may hold no quotes or line breaks.
  return JSON.stringify(page).split(text).length - 1;
}

const unsentKeys = async (page: Page) =>
  Object.keys((await storages(page)).local).filter((key) => key.startsWith('zuno.unsent'));

test('a waiting text outlives a reload and goes out once, also with a second window', async ({
  newProfile,
  service,
}) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await writeOffline(page, service, 'not lost');
  await expect.poll(() => unsentKeys(page)).toHaveLength(1);
  const [keyBefore] = await unsentKeys(page);
  await page.reload();
  // The reloaded page must give up the old key, while the text itself still has to show up further
  // down.
  await expect.poll(() => unsentKeys(page)).not.toContain(keyBefore);

  const second = await page.context().newPage();
  await second.goto('/');
  // Opening the second window put it in front, so the first is brought back before it is used.
  await page.bringToFront();
  await open(page, 'Launch');
  await message(page, 'not lost').waitFor();
  await row(second, 'Launch').waitFor();
  await service.im('start');
  await expect.poll(() => unsentKeys(page), { timeout: 30_000 }).toEqual([]);
  // The count is taken only after the second window is connected too, as a repeat could come from
  // there.
  await connected(second);
  expect([await timesStored(service, 'not lost'), await message(page, 'not lost').count()]).toEqual([1, 1]);
});

test('another window shows and sends what a closed one had left', async ({ newProfile, service }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  const beside = await start(await page.context().newPage());
  await open(beside, 'Launch');
  await writeOffline(page, service, 'left behind');
  // The writer is gone before the service is back, so only the window beside it can send the text.
  await page.close();
  await message(beside, 'left behind').waitFor();
  await service.im('start');
  await expect.poll(() => timesStored(service, 'left behind')).toBe(1);
});

test('it outlives a session that expires, but not a sign-out', async ({ newProfile, service }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await writeOffline(page, service, 'after the sign-in');
  // A single 401 during the reload ends the session and leads to the login form; the next request
  // of that kind gets through.
  await service.fault({ path: 'conversation/sync', status: 401, times: 1 });
  await page.reload();
  await loginForm(page).waitFor();
  await service.im('start');
  await signIn(page, 'ann');
  await expect.poll(() => timesStored(service, 'after the sign-in')).toBe(1);

  await connected(page);
  await writeOffline(page, service, 'never');
  // The key must be there before the sign-out, or the empty list at the end would prove nothing.
  await expect.poll(() => unsentKeys(page)).toHaveLength(1);
  await logOut(page);
  await shows(page, 'Messages that are not sent');
  await press(page, 'Log out anyway');
  await loginForm(page).waitFor();
  expect(await unsentKeys(page)).toEqual([]);
});

test('it outlives a restart of the desktop program', async ({ desktop, service }) => {
  const page = await startSignedIn(desktop, 'ann');
  await page.getByRole('tab', { name: /^Recent/ }).click();
  await writeOffline(page, service, 'over the night');
  await desktop.quit();
  // The service returns while the program is not running, so the text can only come from what was
  // kept on disk.
  await service.im('start');
  await desktop.start();
  await expect.poll(() => timesStored(service, 'over the night')).toBe(1);
});
