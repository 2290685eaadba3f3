/*
 * Checks the conversation list and the page title in a browser, against a service that the tests
 * can steer. A test opens a page as a signed-in user, then changes something from outside it, by
 * messages, calls, commands, faults or held requests, and waits for the page to show the result.
 * Values that may still be changing are polled, while a plain expect follows a wait that shows the
 * change has come through. The unread counts build on the sample chats, where Design is unread
 * from the start.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { chooseInSwitcher, menu, recordPageLoads } from '../support/steps';
import { openThread, openThreads } from '../threads/steps';
import { connected, conversations, holdRequests, log, open, row, start, unreadOf, writeToAnn } from './steps';

/**
 * A title that begins with "(2)" gives 2, and one without a number in front gives 0.
 */
const titleCount = async (page: Page) => Number(/^\((\d+)\)/.exec(await page.title())?.[1] ?? 0);

test('a direct message counts in row and title of every tab, until one of them reads it', async ({
  newProfile,
  service,
}) => {
  const first = await start(await newProfile({ user: 'ann' }));
  // A page of the same context shares its storage, so this is a second tab of the same signed-in
  // user.
  const second = await start(await first.context().newPage());
  await menu(first, 'Contacts').click();
  await expect.poll(() => titleCount(first)).toBe(1);

  await writeToAnn(service, 'bo', 'one');
  await writeToAnn(service, 'bo', 'two');
  // The title counts chats while a row counts messages: two messages from Bo take the title from 1
  // to 2, and his row to 2.
  for (const page of [first, second]) await expect.poll(() => titleCount(page)).toBe(2);
  await menu(first, 'Chats').click();
  for (const page of [first, second]) await expect.poll(() => unreadOf(page, 'Bo Berg')).toBe(2);

  await open(second, 'Bo Berg');
  for (const page of [first, second]) {
    await expect.poll(async () => [await unreadOf(page, 'Bo Berg'), await titleCount(page)]).toEqual([0, 1]);
  }
  // Loading the page again drops what the tab held in memory, so the zero has to hold for a
  // freshly loaded list too.
  expect(await unreadOf(await start(first), 'Bo Berg')).toBe(0);
});

test('a row shows a mention, a revoke, and what was muted or pinned elsewhere', async ({ newProfile, service }) => {
  const [phone, bo] = [await service.signIn('ann'), await service.signIn('bo')];
  await service.call(phone, 'POST', 'user/pinned', { channel_id: 'launch____press-kit', channel_type: 5 });
  const ann = await start(await newProfile({ user: 'ann' }));
  const inLaunch = { channel_id: 'launch', channel_type: 2 };
  const mention = { uids: ['ann'], entities: [{ uid: 'ann', offset: 0, length: 8 }] };
  const sent = await service.message({
    ...inLaunch,
    from: 'bo',
    payload: { type: 1, content: '@Ann Lee go', mention },
  });
  await row(ann, 'Launch').getByText('@me Bo Berg: @Ann Lee go').waitFor();
  // The pinned thread has to stay above Launch, although Launch has just received a message.
  await expect
    .poll(async () => (await conversations(ann).getByRole('listitem').allTextContents()).slice(0, 2))
    .toEqual([expect.stringMatching(/^Press kit/), expect.stringMatching(/^Launch/)]);

  await open(ann, 'Launch');
  // Opening the chat reads the mention, so the mark has to go while the row stays.
  await row(ann, 'Launch').getByText('@me').waitFor({ state: 'detached' });
  const query = `channel_id=launch&channel_type=2&message_id=${sent.message_id}&client_msg_no=${sent.client_msg_no}`;
  await service.call(bo, 'POST', `message/revoke?${query}`);
  for (const place of [row(ann, 'Launch'), log(ann)]) await place.getByText('Bo Berg recalled a message').waitFor();

  await service.call(phone, 'PUT', 'groups/design/setting', { mute: 1, top: 1 });
  for (const name of ['Do Not Disturb', 'Pinned']) await row(ann, 'Design').getByRole('img', { name }).waitFor();
  // Design was the last chat in the title's count. Once muted it no longer adds to it, so 1
  // becomes 0.
  await expect.poll(() => titleCount(ann)).toBe(0);
});

test('a row hears of a mention, an edit and a new name though the first request for each is lost', async ({
  newProfile,
  service,
}) => {
  const phone = await service.signIn('ann');
  const ann = await start(await newProfile({ user: 'ann' }));
  const say = (content: string, mention?: object) =>
    service.message({ from: 'bo', channel_id: 'launch', channel_type: 2, payload: { type: 1, content, mention } });
  // The faults are set after the page has started, so that they meet the requests for the changes
  // below and not those of the start.
  for (const path of ['message/reminder/sync', 'message/channel/sync'])
    await service.fault({ path, status: 503, times: 1 });
  await service.fault({ path: 'channels/launch/2', status: 503, times: 3 });

  await say('@Ann Lee go', { uids: ['ann'] });
  // This message mentions nobody, yet the row has to show its text and still keep the mark that
  // the one before it earned.
  const { message_id } = await say('at noon');
  await row(ann, 'Launch').getByText('at noon').waitFor();
  await row(ann, 'Launch').getByText('@me').waitFor();
  await service.edit(message_id, { type: 1, content: 'at one' });
  await row(ann, 'Launch').getByText('at one').waitFor();
  await service.call(phone, 'PUT', 'groups/launch', { name: 'Lift-off' });
  await row(ann, 'Lift-off').waitFor();
});

test('unread messages stay in row and title when their sender goes on in another space', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  // Bo's conversation came with the list; Li Ming's begins now.
  for (const sender of ['bo', 'liming']) {
    await writeToAnn(service, sender, 'for Acme');
    await writeToAnn(service, sender, 'for the lab', SAMPLE_SPACES.blueLab);
  }
  // Sent last, so that once its row shows the text, the earlier messages should be in as well and
  // their rows can be checked.
  await writeToAnn(service, 'chen', 'the last one');

  async function expectBothUnread() {
    await row(ann, '陈晨').getByText('the last one').waitFor();
    for (const name of ['Bo Berg', '李明']) {
      await row(ann, name).getByText('for Acme').waitFor();
      // One, though each of them wrote twice: the message for the lab does not count while Acme is
      // shown.
      expect(await unreadOf(ann, name)).toBe(1);
    }
    // Four is Design, unread from the start, plus Bo Berg, 李明 and 陈晨.
    await expect.poll(() => titleCount(ann)).toBe(4);
  }
  await expectBothUnread();
  // The first check covers messages that arrived live, the second the same state as loaded anew.
  await start(ann);
  await expectBothUnread();

  await open(ann, 'Bo Berg');
  await expect.poll(() => titleCount(ann)).toBe(3);
});

test('the slow answer for the space that was left changes nothing', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  const acmeSync = `**/conversation/sync?space_id=${SAMPLE_SPACES.acme}`;
  // The route has to be in place before the page loads, or the first sync would slip through.
  const release = await holdRequests(ann, acmeSync);
  // The wait starts together with the load, since a wait begun afterwards could miss the request.
  // The space is then switched while the answer is still held.
  await Promise.all([ann.waitForRequest(acmeSync), ann.goto('/')]);

  await chooseInSwitcher(ann, 'Blue Lab');
  await row(ann, 'Bo Berg').waitFor();
  // Listening begins before the release, and finished() waits for the whole body, so the late
  // answer has reached the browser before the test goes on.
  await Promise.all([ann.waitForResponse(acmeSync).then((response) => response.finished()), release()]);
  await writeToAnn(service, 'chen', 'welcome to the lab', SAMPLE_SPACES.blueLab);
  await row(ann, '陈晨').getByText('welcome to the lab').waitFor();
  // The lab's rows are Bo Berg and 陈晨. Rows taken over from Acme's late answer would raise the
  // count.
  expect(await conversations(ann).getByRole('listitem').count()).toBe(2);

  await open(ann, '陈晨');
  await chooseInSwitcher(ann, 'Acme');
  await row(ann, 'Design').waitFor();
  expect(await log(ann).count()).toBe(0);
});

test('whoever was removed from a group and is back sees what was written meanwhile, in its threads too', async ({
  newProfile,
  service,
}) => {
  const ann = await service.signIn('ann');
  const change = (method: string) => service.call(ann, method, 'groups/launch/members', { members: ['bo'] });
  const write = (channel_id: string, channel_type: number, content: string) =>
    service.message({ from: 'ann', channel_id, channel_type, payload: { type: 1, content } });
  const bo = await openThreads(await newProfile({ user: 'bo' }));
  await openThread(bo, 'Press kit');
  await log(bo).getByText('Tonight.', { exact: true }).waitFor();
  await write('launch', 2, 'before');
  await log(bo).getByText('before').waitFor();

  await change('DELETE');
  // Until this shows, the page may not know of the removal, and what is written next would not
  // test an absence.
  await bo.getByText('You have been removed from the group chat.').first().waitFor();
  await write('launch', 2, 'meanwhile');
  await write('launch____press-kit', 5, 'meanwhile in the thread');
  await change('POST');
  for (const text of ['meanwhile', 'meanwhile in the thread']) {
    // The match is exact because "meanwhile" also begins the thread's text, and a loose match
    // would find both.
    await log(bo).getByText(text, { exact: true }).waitFor();
  }
  await row(bo, 'Launch').getByText('Ann Lee added Bo Berg').waitFor();
});

test('a list that failed to load can be asked for again', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await service.fault({ path: 'conversation/sync', status: 500 });
  await ann.goto('/');
  await ann.getByText('Failed to load conversations').waitFor();
  // The retry is answered in the browser, so it does not depend on the fault set at the service,
  // and an empty list brings up the empty state.
  await ann.route('**/conversation/sync*', (route) => route.fulfill({ json: { conversations: [] } }));
  await ann.getByRole('button', { name: 'Retry' }).click();
  await ann.getByText('No conversations yet').waitFor();
  await ann.getByRole('button', { name: 'Find someone' }).click();
  await ann.getByRole('tab', { name: 'All directs', selected: true }).waitFor();
});

test('a name that the service fails to give is asked for three times, then not for 30 seconds', async ({
  newProfile,
  service,
}) => {
  const ann = await newProfile({ user: 'ann' });
  const tries = async () => (await service.requests('channels/liming/1')).length;
  await service.fault({ path: 'channels/liming/1', status: 503, times: 3 });
  // Installed before the page loads, so that the page's own code runs on the clock that is moved
  // later.
  await ann.clock.install();
  await start(ann);
  await writeToAnn(service, 'liming', 'first');
  await row(ann, 'Name unavailable').waitFor();
  await writeToAnn(service, 'liming', 'second');
  await row(ann, 'Name unavailable').getByText('second').waitFor();
  // The second message has arrived and the count is still 3, so it caused no further request.
  expect(await tries()).toBe(3);

  // Moves the page's date past the 30 seconds without waiting for them. This does not fire timers,
  // so it is the third message that prompts the new request.
  await ann.clock.setSystemTime(Date.now() + 31_000);
  await writeToAnn(service, 'liming', 'third');
  await row(ann, '李明').waitFor();
  // The three faults are used up, so one more request succeeds: 3 + 1 = 4.
  expect(await tries()).toBe(4);
});

test('a session that the service no longer accepts ends in one logout', async ({ newProfile, service }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  // Recording starts after the first load, so that load is not counted.
  const loads = recordPageLoads(ann);
  await service.fault({ path: 'channels/', status: 401 });
  await service.command({ to: 'ann', cmd: 'channelUpdate', param: { channel_id: 'bo', channel_type: 1 } });
  // Two updates lead to two refused requests, which together may cause one page load and no more.
  await service.command({ to: 'ann', cmd: 'channelUpdate', param: { channel_id: 'chen', channel_type: 1 } });
  await expect.poll(() => loads.length).toBe(1);
  await ann.getByLabel('Password', { exact: true }).waitFor();
  // The poll stops at the first load, so the count is checked again once the login form is there.
  expect(loads).toHaveLength(1);
});

test('a token that the IM server refuses ends in one logout', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  let expired = false;
  await ann.routeWebSocket(service.imUrl, (socket) => {
    const server = socket.connectToServer();
    // $& puts the matched text back, so "token":"abc" goes out as "token":"oldabc". Until expired
    // is set, frames pass unchanged.
    socket.onMessage((frame) => server.send(expired ? String(frame).replace('"token":"', '$&old') : frame));
  });
  await ann.goto('/');
  await connected(ann);
  const loads = recordPageLoads(ann);
  // Set before the restart, so that the token is spoiled when the page connects again, while the
  // running connection was made with a good one.
  expired = true;
  await service.im('stop');
  await service.im('start');
  await expect.poll(() => loads.length).toBe(1);
  await ann.getByLabel('Password', { exact: true }).waitFor();
  expect(loads).toHaveLength(1);
});
