/*
 * Drives the Recent tab of the sidebar: reading, pinning, muting and hiding conversations, signs
 * of presence, and moving through a long list. Tests act on a row through its menu or the
 * keyboard, then poll badges and rows until the page has caught up. Some open a second page in the
 * same browser context, which shares the sign-in, to see what one window's action does to the
 * other. The service supplies messages, commands and one-time failures.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { conversations, row, start, topOf, unreadOf, writeToAnn } from '../chat/steps';
import { test } from '../support/journey';
import { chooseInSwitcher } from '../support/steps';
import { badgeOf, bodiesOf, changes, choose, namesIn, tab } from './steps';

test('marking as read clears the badges in every window', async ({ newProfile, service }) => {
  const first = await start(await newProfile({ user: 'ann' }));
  const second = await start(await first.context().newPage());
  // The second window must have its count before the first one clears it, or a 0 there could
  // simply mean that nothing had loaded.
  await expect.poll(() => badgeOf(tab(second, 'Recent'))).toBe(30);

  await service.fault({ path: 'conversation/clearUnread', status: 400, body: { msg: 'Not now' }, times: 1 });
  await choose(row(first, 'Design'), 'Mark as read');
  await first.getByText('Not now').waitFor();
  // A refused request leaves the count as it was, and the message of the service is shown.
  expect(await unreadOf(first, 'Design')).toBe(30);

  await choose(row(first, 'Design'), 'Mark as read');
  for (const page of [first, second]) {
    const counts = () => Promise.all([row(page, 'Design'), tab(page, 'Recent'), tab(page, 'Following')].map(badgeOf));
    await expect.poll(counts).toEqual([0, 0, 0]);
  }
  const cleared = { channel_id: 'design', channel_type: 2, unread: 0 };
  // Two bodies: the refused attempt and the one that worked. The second window has sent none of
  // its own.
  expect(await bodiesOf(service, 'conversation/clearUnread')).toEqual([cleared, cleared]);
});

test('a row is pinned, muted with its threads, and hidden until its next message', async ({ newProfile, service }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  // Sorted, so that the order of the two pinned rows among themselves doesn't matter.
  const topTwo = async () => (await namesIn(conversations(ann))).slice(0, 2).sort();
  for (const name of ['全员', 'Press kit']) {
    await choose(row(ann, name), 'Pin chat');
    await row(ann, name).getByRole('img', { name: 'Pinned' }).waitFor();
  }
  // The group is pinned through its own setting, the other row through user/pinned.
  expect(await changes(service, /setting|pinned/)).toEqual(['PUT groups/everyone/setting', 'POST user/pinned']);
  await expect.poll(topTwo).toEqual(['Press kit', '全员']);
  // Starting again shows that the pins are kept.
  await start(ann);
  await expect.poll(topTwo).toEqual(['Press kit', '全员']);

  await choose(row(ann, 'Launch'), 'Mute');
  for (const name of ['Launch', 'Press kit'])
    await row(ann, name).getByRole('img', { name: 'Do Not Disturb' }).waitFor();

  await choose(row(ann, '全员'), 'Hide chat');
  await row(ann, '全员').waitFor({ state: 'detached' });
  expect(await changes(service, /^conversations\//)).toEqual(['DELETE conversations/everyone/2']);
  await service.message({ from: 'bo', channel_id: 'everyone', channel_type: 2, payload: { type: 1, content: 'Back' } });
  await row(ann, '全员').getByText('Back').waitFor();

  // As after somebody has deleted it a moment ago.
  for (const method of ['PUT', 'DELETE']) await service.fault({ method, path: 'conversation', status: 404, times: 1 });
  // Both requests get a 404 once, and the row has to go all the same.
  await choose(row(ann, 'Press kit'), 'Hide chat');
  await row(ann, 'Press kit').waitFor({ state: 'detached' });
});

test('a chat with a person whom one shares two organizations with is listed, read and hidden in each apart', async ({
  newProfile,
  service,
}) => {
  await writeToAnn(service, 'bo', 'for Acme');
  await writeToAnn(service, 'bo', 'for the lab', SAMPLE_SPACES.blueLab);
  const acme = await start(await newProfile({ user: 'ann' }));
  const lab = await start(await acme.context().newPage());
  await chooseInSwitcher(lab, 'Blue Lab');
  // Repeated after each step in Acme: the chat with the same person in the other space must keep
  // its text and its one unread message.
  const expectInLab = async () => {
    await row(lab, 'Bo Berg').getByText('for the lab').waitFor();
    expect(await unreadOf(lab, 'Bo Berg')).toBe(1);
  };
  await expectInLab();

  await choose(row(acme, 'Bo Berg'), 'Mark as read');
  await expect.poll(() => unreadOf(acme, 'Bo Berg')).toBe(0);
  await start(acme);
  await row(acme, 'Bo Berg').getByText('for Acme').waitFor();
  await expectInLab();

  await choose(row(acme, 'Bo Berg'), 'Hide chat');
  await row(acme, 'Bo Berg').waitFor({ state: 'detached' });
  await expectInLab();
  // Loads both lists anew, so the result no longer rests on what the pages remember.
  for (const page of [acme, lab]) await start(page);
  await expectInLab();
  expect(await row(acme, 'Bo Berg').count()).toBe(0);
});

test('whoever was removed from a group can read and hide what is left of it', async ({ newProfile, service }) => {
  const launch = { channel_id: 'launch', channel_type: 2 };
  const bo = await start(await newProfile({ user: 'bo' }));
  // Sent while bo is still a member, so that something unread is left behind after the removal.
  await service.message({ ...launch, from: 'ann', payload: { type: 1, content: 'So long' } });
  await service.call(await service.signIn('ann'), 'DELETE', 'groups/launch/members', { members: ['bo'] });
  await expect.poll(() => unreadOf(bo, 'Launch')).toBeGreaterThan(0);
  await choose(row(bo, 'Launch'), 'Mark as read');
  await expect.poll(() => unreadOf(bo, 'Launch')).toBe(0);
  await choose(row(bo, 'Launch'), 'Hide chat');
  await row(bo, 'Launch').waitFor({ state: 'detached' });
});

test('a row tells who is typing and who is online', async ({ newProfile, service }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const param = { channel_id: 'design', channel_type: 2, from_uid: 'bo', from_name: 'Bo Berg' };
  await service.command({ to: 'ann', cmd: 'typing', param });
  await row(ann, 'Design').getByText('Bo Berg typing').waitFor();
  for (const [online, name] of [
    [1, 'Online'],
    [0, 'Last online: Just now'],
  ] as const) {
    await service.command({ to: 'ann', cmd: 'onlineStatus', param: { uid: 'bo', online } });
    // Needs the exact name: a looser match ignores case and accepts parts, so 'Online' would also
    // be found in 'Last online: Just now'.
    await row(ann, 'Bo Berg').getByRole('img', { name, exact: true }).waitFor();
  }
});

test('in a long list the keys and the tab reach rows that are not drawn, and no message moves the one under the mouse', async ({
  newProfile,
  service,
}) => {
  const phone = { ...(await service.signIn('ann')), spaceId: SAMPLE_SPACES.acme };
  const { uids } = await service.populate({ space_id: SAMPLE_SPACES.acme, people: 80, chat_with: 'ann' });
  for (const channel_id of uids) {
    // Clears the unread chats just created, so the tab is back at 30 and the counting below has a
    // known start.
    await service.call(phone, 'PUT', 'conversation/clearUnread', { channel_id, channel_type: 1, unread: 0 });
  }
  const ann = await start(await newProfile({ user: 'ann' }));
  const scroller = ann.locator('#vz-conversationlist');
  const offset = () => scroller.evaluate(({ scrollTop }) => scrollTop);
  // Only some rows are drawn, so a row's position in the document says little; aria-posinset gives
  // its place in the whole list.
  const focusedPlace = () => conversations(ann).locator('li:focus-within').getAttribute('aria-posinset');
  await expect.poll(() => badgeOf(tab(ann, 'Recent'))).toBe(30);
  expect(await row(ann, 'Design').count()).toBe(0);

  await conversations(ann).getByRole('button').first().press('End');
  const count = await conversations(ann).getByRole('listitem').first().getAttribute('aria-setsize');
  await expect.poll(focusedPlace).toBe(count);
  // Down from the last row goes round to the first, though that one was no longer near the visible
  // part.
  await ann.keyboard.press('ArrowDown');
  await expect.poll(focusedPlace).toBe('1');
  await ann.keyboard.press('Shift+F10');
  await ann.getByRole('menuitem', { name: 'Pin chat' }).and(ann.locator(':focus')).waitFor();
  await ann.keyboard.press('Escape');

  // The tab is already open, and clicking it again brings the unread Design into view.
  await tab(ann, 'Recent').click();
  // A trial hover waits until the row could be hovered, standing still included, but doesn't move
  // the mouse there.
  await row(ann, 'Design').hover({ trial: true });
  await ann.locator('.vz-conversation__nudged').waitFor({ state: 'detached' });
  // Takes the mouse off the list first, as a row under it changes how the list scrolls.
  await tab(ann, 'Recent').hover();
  await scroller.evaluate((list) => list.scrollTo({ top: 1000, behavior: 'instant' }));
  const hovered = row(ann, 'Person 55');
  let unread = 30;
  const offsetAfter = async (from: string) => {
    await writeToAnn(service, from, 'One more');
    // The badge tells that the message has been taken in; an offset read earlier might be the old
    // one. unread is shared by the calls and goes up by one with each: 31, 32, 33.
    await expect.poll(() => badgeOf(tab(ann, 'Recent'))).toBe(++unread);
    return offset();
  };
  // With the mouse elsewhere, a new message leaves the offset alone.
  expect(await offsetAfter('bo')).toBe(1000);
  await hovered.hover();
  const place = await topOf(hovered);
  const held = await offsetAfter('chen');
  // It is the row's place on the screen that must hold. The offset may change for that, so its new
  // value is kept in held for the checks below.
  expect(await topOf(hovered)).toBe(place);
  // Now the message belongs to the row under the mouse, and even this must not scroll the list.
  expect(await offsetAfter('person-55')).toBe(held);
  // The next ones move up to the mouse when the user hides one.
  await choose(row(ann, 'Person 56'), 'Hide chat');
  await row(ann, 'Person 56').waitFor({ state: 'hidden' });
  expect(await offset()).toBe(held);
});
