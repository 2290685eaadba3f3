/*
 * Journeys about relations between people: friend requests, remarks, the blacklist, asking for a
 * bot, and making a group of picked contacts. State that must exist beforehand is written through
 * the service fixture before the page starts, and the rest is done in the browser. Several
 * journeys end by reading the service's request log, which shows what was really sent and how
 * often.
 */
import { getUser } from '@service/domain/users';
import { expect } from 'vitest';
import { answer } from '../channelSettings/steps';
import { log, open, start } from '../chat/steps';
import { openContactList } from '../mainWindow/steps';
import { chooseTab } from '../search/channelSteps';
import { test } from '../support/journey';
import { button, field, press, shows } from '../support/steps';
import { bodiesOf, entry, openContacts, profile, rowsIn } from './directorySteps';

test('a friend request is accepted, another arrives, and nobody is found by a wrong ID', async ({
  newProfile,
  service,
}) => {
  const page = await openContacts(await newProfile({ user: 'mia' }));
  const requests = await openContactList(page, 'New friends');
  await expect.poll(() => rowsIn(requests)).toEqual(['Nora New Hello Confirm']);
  // A second page of the same user, to see that accepting on the first one also clears the request
  // here.
  const other = await openContactList(await openContacts(await newProfile({ user: 'mia' })), 'New friends');
  const confirm = other.getByRole('button', { name: 'Confirm' });
  // The button must have been there first, or the later wait for its removal would pass on a list
  // that hasn't loaded.
  await confirm.waitFor();
  await press(page, 'Confirm');
  await shows(page, 'No friend requests');
  await confirm.waitFor({ state: 'detached' });
  // Reads are left out, so the log shows the two writes in their order: the request is accepted,
  // then removed.
  const changes = (await service.requests('friend/')).filter(({ method }) => method !== 'GET');
  expect(changes.map(({ method, path }) => `${method} ${path}`)).toEqual([
    'POST friend/sure',
    'DELETE friend/apply/nora',
  ]);
  // Comes in while the list is open, which has to show it without a reload.
  await service.friend('omar', 'mia', 'ask', 'Ahoy');
  await expect.poll(() => rowsIn(requests)).toEqual(['Omar Reed Ahoy Confirm']);

  await press(page, 'Add friend');
  const search = page.getByRole('region', { name: 'Add friend' }).getByRole('searchbox');
  await search.fill('nobody');
  await press(page, 'Search');
  await shows(page, 'User not found.');
  // Selects the old text so that the number replaces "nobody". The keys go to whatever has the
  // focus, so the search box must have it again after Search was pressed.
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('13800000000');
  await page.keyboard.press('Enter');
  await profile(page).getByRole('heading', { name: '张三' }).waitFor();
});

test('a friend is known by the remark before anything was loaded of them, and the friends are asked for once', async ({
  newProfile,
  service,
}) => {
  // Written before the client starts, so the name Lookout can reach it only with the data it
  // loads.
  await service.call(await service.signIn('mia'), 'PUT', 'friend/remark', { uid: 'scout', remark: 'Lookout' });
  const page = await start(await newProfile({ user: 'mia' }));
  await press(page, 'New');
  await page.getByRole('menuitem', { name: 'Start group chat' }).click();
  await page.getByRole('checkbox', { name: 'Lookout' }).waitFor();
  await page.keyboard.press('Escape');
  await press(page, 'Contacts');
  await entry(page, 'Lookout').waitFor();

  await press(page, 'Chats');
  await press(page, 'Search');
  await chooseTab(page, 'Chat');
  await press(page, 'Filters');
  // The pause between the keys lets the filter act on each letter, so asking for the friends again
  // while typing would show in the count below.
  await page.getByRole('group', { name: 'Sender' }).getByRole('combobox').pressSequentially('look', { delay: 200 });
  await page.getByRole('option', { name: 'Lookout' }).click();
  // The group picker, the contacts and the sender filter all show the remark, yet share one
  // request for the friends.
  expect(await service.requests('friend/sync')).toHaveLength(1);
});

test('a guest is put on the blacklist, is listed there after a reload, and is taken off', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'mia' }));
  await open(page, 'Crew');
  await log(page).getByRole('button', { name: 'Olive Hart' }).last().click();
  await shows(page, 'Only group chat is available');
  await press(page, 'Add to blacklist');
  await answer(page, 'Add to blacklist');
  // The button turns round once the change is done. Only then is the page loaded anew, so the
  // entry in the blacklist comes from the service and not from what the page remembered.
  await button(page, 'Remove from blacklist').waitFor();

  const blacklist = await openContactList(await openContacts(page), 'Blacklist');
  await blacklist.getByRole('button', { name: 'Olive Hart' }).click();
  await press(page, 'Remove from blacklist');
  await shows(page, 'Nobody is on the blacklist');
});

test('a bot whose kind the client couldn’t learn is asked for through its profile', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'mia' });
  // Without a number of times the fault stays in force, so the client doesn't learn about Ledger
  // later in the journey either.
  await service.fault({ method: 'GET', path: 'channels/ledger/', status: 404 });
  await service.message({
    from: 'ledger',
    channel_id: 'crew',
    channel_type: 2,
    payload: { type: 1, content: 'Paid' },
  });
  await open(await start(page), 'Crew');
  await log(page).getByRole('button', { name: 'Ledger' }).last().click();
  await press(page, 'Add friend');
  const message = field(page, 'Send friend request');
  // The field starts with a proposed text. It may be replaced but not left empty, and what is
  // written there travels as the remark of the request.
  expect(await message.inputValue()).toBe('I want to use Ledger');
  await message.fill('');
  expect(await button(page, 'Done').isDisabled()).toBe(true);
  await message.fill('For the books');
  await press(page, 'Done');
  await shows(page, 'Friend request sent');
  expect(await bodiesOf(service, 'POST', 'friend/apply')).toMatchObject([
    { to_uid: 'ledger', remark: 'For the books' },
  ]);
  // Sending the request also closes the profile it was started from.
  expect(await profile(page).count()).toBe(0);
});

test('a group is made of picked contacts, who stay picked through a search and a failure', async ({
  newProfile,
  service,
}) => {
  // Set directly in the service's data before the page loads. The picker then shows Rex Reed,
  // while the search for OMAR, in other letter case, still has to find him.
  getUser(service.service, 'omar').realName = { name: 'Rex Reed', verifiedAt: 1 };
  await service.call(await service.signIn('mia'), 'PUT', 'friend/remark', { uid: 'scout', remark: 'Lookout' });
  const page = await openContacts(await newProfile({ user: 'mia' }));
  const saved = await openContactList(page, 'Saved groups');
  await expect.poll(() => rowsIn(saved)).toEqual(['Crew']);
  await press(page, 'New group');
  const picker = page.getByRole('region', { name: 'Select contacts' });
  expect(await button(page, 'Done').isDisabled()).toBe(true);
  await picker.getByRole('checkbox', { name: 'Lookout' }).waitFor();
  for (const name of ['Member 001', 'Member 002']) await picker.getByRole('checkbox', { name }).click();
  await picker.getByRole('searchbox').fill('OMAR');
  await picker.getByRole('checkbox', { name: 'Rex Reed' }).click();
  // Takes one pick back by its Remove button, so that of the three only omar and m001 may be sent.
  await press(page, 'Remove Member 002');

  await service.fault({ method: 'POST', path: 'group/create', status: 400, body: { msg: 'Not now' }, times: 1 });
  await press(page, 'Done');
  await shows(page, 'Not now');
  await press(page, 'Done');
  await picker.waitFor({ state: 'detached' });
  // The last body is that of the second Done, after the refusal. It names both members though
  // nobody was picked again, and the comparison also holds them to this order, which is not the
  // order of picking.
  expect((await bodiesOf(service, 'POST', 'group/create')).at(-1)).toMatchObject({ members: ['omar', 'm001'] });
  await expect.poll(() => rowsIn(saved)).toHaveLength(2);
  await saved.getByRole('button', { name: 'Crew' }).click();
  await page.getByRole('main').getByRole('heading', { name: 'Crew' }).waitFor();
  // Opening a group from the list also closes the list.
  await saved.waitFor({ state: 'detached' });
});
