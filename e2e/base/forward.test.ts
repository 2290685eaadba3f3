/*
 * Tests the dialog that forwards a message: finding and ticking chats, sending to them, and what
 * the dialog keeps from one opening to the next or from one space to another. The tests prepare
 * chats through the service and open the dialog from a message's menu. They then compare its rows
 * by name and order, or ask the service what has reached a recipient. The number of requests to
 * the service tells whether a list was fetched again or reused.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { actAs } from '@service/testing/sampleService';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { log, open, row, start, unreadOf, writeToAnn } from '../chat/steps';
import { test } from '../support/journey';
import { button, chooseInSwitcher, press, shows } from '../support/steps';
import { candidate, chooseInMenu, picker, pickerTab, say } from './steps';

/**
 * Gives the labels in document order. It reads the rows as they are at that moment, so callers
 * poll it while a list is loading or being filtered.
 */
const listed = (page: Page) =>
  picker(page)
    .getByRole('checkbox')
    .evaluateAll((rows) => rows.map((row) => row.ariaLabel));

test('a message is forwarded to a person and a group, and the picker opens afresh', async ({ service, newProfile }) => {
  await writeToAnn(service, 'bo', 'Pass it on');
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Bo Berg');
  await chooseInMenu(page, 'Pass it on', 'Forward');
  await picker(page).getByRole('tab', { name: 'Recent', selected: true }).waitFor();
  expect(await button(page, 'Confirm').isDisabled()).toBe(true);

  // A locator is looked up anew at each use, so this one also serves the second opening of the
  // dialog below.
  const search = picker(page).getByRole('searchbox');
  await pickerTab(page, 'All directs').click();
  await search.fill('李');
  await expect.poll(() => listed(page)).toEqual(['李明']);
  await candidate(page, '李明').click();
  // Clearing the search and changing the tab must not drop the person already ticked: the count of
  // 2 further down needs both choices.
  await search.fill('');
  await pickerTab(page, 'All groups').click();
  await candidate(page, 'Launch').click();
  await shows(page, '2 selected');
  await press(page, 'Confirm (2)');
  // Each recipient looks from their own side: for liming the direct chat goes by the sender's id,
  // `ann`, while bo finds the message in the group.
  for (const [uid, chat] of Object.entries({ liming: 'ann', bo: 'launch' })) {
    const recipient = await actAs(service, uid, SAMPLE_SPACES.acme);
    await expect
      .poll(async () => (await recipient.conversation(chat))?.recents[0]?.payload?.content)
      .toBe('Pass it on');
  }

  // The second opening must start on Recent again with nothing ticked, whatever was chosen before.
  await chooseInMenu(page, 'Pass it on', 'Forward');
  await picker(page).getByRole('tab', { name: 'Recent', selected: true }).waitFor();
  await picker(page).getByText('None selected').waitFor();
  await pickerTab(page, 'All groups').click();
  await search.fill('press');
  // "Launch" doesn't contain the word, but is listed above its thread "Press kit", which does.
  await expect.poll(() => listed(page)).toEqual(['Launch', 'Press kit']);
  // One request over two openings: the second reuses the groups that the first one fetched.
  expect(await service.requests('group/my')).toHaveLength(1);

  // The list is one stop for the Tab key, and the arrows move in it.
  for (const key of ['Tab', 'Tab', 'ArrowDown', 'Space', 'Tab']) await page.keyboard.press(key);
  // From the search box two Tabs lead to the list, ArrowDown goes from Launch to Press kit and
  // Space ticks it. The last Tab leaves the list at once, for the Remove button.
  await picker(page).getByRole('checkbox', { name: 'Press kit', checked: true }).waitFor();
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Remove');
});

test('no row moves while somebody aims: who writes keeps their place, and a new chat comes last', async ({
  service,
  newProfile,
}) => {
  await writeToAnn(service, 'bo', 'Pass it on');
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Bo Berg');
  await chooseInMenu(page, 'Pass it on', 'Forward');
  await pickerTab(page, 'All groups').click();
  await candidate(page, 'Reference').waitFor();
  // The order before anything is written. Rows may be added behind it while the dialog stays open,
  // but not moved.
  const before = await listed(page);

  const bo = await actAs(service, 'bo', SAMPLE_SPACES.acme);
  const fields = { members: ['ann'], space_id: SAMPLE_SPACES.acme, name: 'Hike' };
  const { group_no } = await bo.post<{ group_no: string }>('group/create', fields);
  // This and the next message would both bring their chats to the top of a list sorted by latest
  // activity.
  await say(service, 'bo', 'launch', 'Up');
  await say(service, 'bo', group_no, 'Who comes along?');
  await expect.poll(() => listed(page)).toEqual([...before, 'Hike']);

  await page.keyboard.press('Escape');
  await chooseInMenu(page, 'Pass it on', 'Forward');
  // The lists that it had a moment ago don't know the new group.
  await candidate(page, 'Hike').waitFor();
  // Closing and opening again is what allows a new order, so here the two chats just written to do
  // move up.
  await pickerTab(page, 'All groups').click();
  // Sorted anew, it comes after both and Launch's two threads.
  await expect.poll(async () => (await listed(page)).indexOf('Design')).toBe(4);
});

test('the list says that a message did not get into a closed chat', async ({ service, newProfile }) => {
  // Done by ann, so that bo's forwarded message is refused by the service and not by the dialog.
  await (await actAs(service, 'ann')).put('groups/design/setting', { forbidden: 1 });
  const page = await start(await newProfile({ user: 'bo' }));
  await open(page, 'Ann Lee');
  await chooseInMenu(page, 'Lunch at half past twelve?', 'Forward');
  await candidate(page, 'Design').click();
  await press(page, 'Confirm (1)');
  await row(page, 'Design').getByText('Not sent. You: Lunch at half past twelve?').waitFor();
});

test('a source that fails is asked again alone, and another space has its own', async ({ service, newProfile }) => {
  await writeToAnn(service, 'bo', 'Pass it on');
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Bo Berg');
  // Set just before the dialog opens and for one request only, so the first load of the groups
  // fails and the retry succeeds.
  await service.fault({ method: 'GET', path: 'group/my', status: 500, times: 1 });
  await chooseInMenu(page, 'Pass it on', 'Forward');
  const failure = picker(page).getByText('Some conversations could not be loaded.');
  await failure.waitFor();
  // The sources that did answer have to offer their chats in spite of the failure.
  await candidate(page, 'Design').waitFor();
  // `count()` doesn't wait, so loading has to be over before the absence of "No contacts" means
  // anything.
  await picker(page).getByText('Loading…').waitFor({ state: 'detached' });
  expect(await picker(page).getByText('No contacts').count()).toBe(0);

  const sources = ['group/my', 'sidebar/sync', 'friend/sync'];
  const asked = () => Promise.all(sources.map(async (path) => (await service.requests(path)).length));
  // Counts are compared with those before the retry, so it doesn't matter how often each was asked
  // until now. From [1, 1, 1], say, only [2, 1, 1] passes: the two that succeeded aren't asked
  // again.
  const [groups = 0, ...others] = await asked();
  await press(page, 'Retry');
  await expect.poll(asked).toEqual([groups + 1, ...others]);
  await failure.waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');

  await writeToAnn(service, 'chen', 'From the lab', SAMPLE_SPACES.blueLab);
  await chooseInSwitcher(page, 'Blue Lab');
  await page.getByText('From the lab').first().waitFor();
  await open(page, '陈晨');
  await chooseInMenu(page, 'From the lab', 'Forward');
  // The other space has no groups to offer. Groups kept from the first space would show up here in
  // place of "No contacts".
  await pickerTab(page, 'All groups').click();
  await picker(page).getByText('No contacts').waitFor();
});

test('who forwards into a chat has read nothing of it, and finds the first unread message there', async ({
  service,
  newProfile,
}) => {
  await writeToAnn(service, 'bo', 'Pass it on');
  const ann = await actAs(service, 'ann', SAMPLE_SPACES.acme);
  const { unread = 0, recents = [] } = (await ann.conversation('design')) ?? {};
  // Counts back from the newest message: if that is 12 and 5 are unread, the first unread one is
  // 12 - 5 + 1 = 8. This has to be read before forwarding, which adds a message of ann's own.
  const firstUnreadSeq = Number(recents[0]?.message_seq) - unread + 1;

  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Bo Berg');
  await chooseInMenu(page, 'Pass it on', 'Forward');
  await candidate(page, 'Design').click();
  await press(page, 'Confirm (1)');
  await picker(page).waitFor({ state: 'detached' });
  await say(service, 'bo', 'design', 'Thank you');
  // Exactly one more than before: the forwarded message neither counts as unread nor marks the
  // older ones as read.
  await expect.poll(() => unreadOf(page, 'Design')).toBe(unread + 1);

  await open(page, 'Design');
  const marker = log(page).getByText('Above are historical messages', { exact: true });
  // The `following` axis takes what comes after the marker in document order, wherever it is
  // nested, and [1] picks the nearest element with a sequence number.
  const firstBelow = marker.locator('xpath=following::*[@data-message-seq][1]');
  await expect.poll(() => firstBelow.getAttribute('data-message-seq')).toBe(String(firstUnreadSeq));
  // Leaves the chat, so that reading stops and the counts can settle.
  await open(page, 'Bo Berg');
  const left = async () => (await ann.conversation('design'))?.unread ?? 0;
  // Some messages must have been read, but not all: opening the chat at the first unread one marks
  // only a part of them.
  await expect.poll(left).toSatisfy((count) => count > 0 && count < unread);
  // The page's own count and the service's must agree in the end. Both are read anew at each try.
  await expect.poll(async () => (await unreadOf(page, 'Design')) - (await left())).toBe(0);
});
