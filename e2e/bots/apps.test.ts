/*
 * One long journey of ivy through the apps: the list fails and is retried, searched, and used to
 * open the Weather app twice. Each fault is set for a single answer just before the step that
 * meets it, so the repeated step goes through. The steps build on each other: Ops is opened first
 * to have a chat that must stay unread, and the greeting to Weather gives the chat list the row
 * that is checked later.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { message, open, row, send, start, unreadOf } from '../chat/steps';
import { attach, PDF } from '../composer/steps';
import { test } from '../support/journey';
import { heading, menu, shows } from '../support/steps';

test('an app opens its chat beside the list of apps, and only that chat is read', async ({ newProfile, service }) => {
  const ivy = await start(await newProfile({ user: 'ivy' }));
  const apps = ivy.getByRole('region', { name: 'Apps', exact: true });
  const weather = apps.getByRole('region', { name: 'Platform apps' }).getByRole('button', { name: /^Weather/ });
  await open(ivy, 'Ops');
  await service.fault({ path: 'app_bot/available', status: 500, times: 1 });
  await menu(ivy, 'Apps').click();
  await apps.getByRole('button', { name: 'Retry' }).press('Enter');
  await apps.getByRole('region', { name: 'Organization apps · Workshop' }).getByText('Rota').waitFor();
  // Retry was pressed with the keyboard, so the focus has to be somewhere inside the region once
  // the list is there.
  await apps.locator(':focus').waitFor();

  await apps.getByRole('searchbox').fill('zzz');
  await shows(ivy, 'No matching apps found');
  // The space in front and the capitals must not keep the search from finding Weather, which the
  // next click needs.
  await apps.getByRole('searchbox').fill(' FORECAST');
  await service.fault({ method: 'POST', path: 'app_bot/apply', status: 500, times: 1 });
  await weather.click();
  await shows(ivy, 'Unable to connect to this app. Please try again later.');
  // The one button left among the groups is Weather itself, so the failed attempt added no other.
  expect(await apps.getByRole('region').getByRole('button').count()).toBe(1);

  await weather.click();
  await heading(ivy, 'Weather').waitFor();
  expect(await weather.getAttribute('aria-current')).toBe('true');
  // Ops was the open chat before the menu changed. This message has to stay unread there, which is
  // the 1 in [0, 1] below.
  await service.message({ from: 'tom', channel_id: 'ops', channel_type: 2, payload: { type: 1, content: 'Anyone?' } });
  await send(ivy, 'hi');
  await message(ivy, 'You said: hi').waitFor();
  const read = async () => (await service.requests('conversation/clearUnread')).map(({ body }) => body);
  await expect.poll(read).toContainEqual(expect.objectContaining({ channel_id: 'weather' }));

  await menu(ivy, 'Chats').click();
  await row(ivy, 'Weather').getByText('You said: hi').waitFor();
  expect([await unreadOf(ivy, 'Weather'), await unreadOf(ivy, 'Ops')]).toEqual([0, 1]);

  // A chat that was opened at an unread message is kept by a second click, with what is attached in it.
  const payload = { type: 1, content: 'Rain', space_id: SAMPLE_SPACES.workshop };
  await service.message({ from: 'weather', channel_id: 'ivy', channel_type: 1, payload });
  await expect.poll(() => unreadOf(ivy, 'Weather')).toBe(1);
  await menu(ivy, 'Apps').click();
  // The service already has a clearUnread for Weather from the first visit, so a new one shows
  // only in a growing count.
  const readBefore = (await read()).length;
  await weather.click();
  await expect.poll(async () => (await read()).length).toBeGreaterThan(readBefore);
  await attach(ivy, PDF);
  await weather.click();
  // The second click must have settled first, or the count of dialogs below could be 0 too early.
  await apps.locator('[aria-current=true][aria-busy=false]').waitFor();
  expect(await ivy.locator('dialog[open]').count()).toBe(0);
  await ivy.getByRole('list', { name: 'Attachments' }).getByText('plan.pdf').waitFor();
});
