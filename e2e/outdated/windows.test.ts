// What a window shows follows what happens elsewhere, without a refusal to tell it.
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { chooseInMenu } from '../base/steps';
import { answer, openSettings, setting } from '../channelSettings/steps';
import { conversations, field, open, row, send, start, texts, unreadOf } from '../chat/steps';
import { namesIn as foundIn, keywordField, openSearch, panel, segment } from '../globalSearch/steps';
import { chooseTab } from '../search/channelSteps';
import { choose, namesIn, section, tab } from '../sidebar/steps';
import { test } from '../support/journey';
import { press, shows, switcher } from '../support/steps';

test('what the user pins and follows in one window shows in the other', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  // A second page in the same browser context shares ann's storage, so the two pages stand for two
  // windows of one user.
  const other = await start(await ann.context().newPage());
  // The tab is opened in the other window before ann changes anything, so the list there has to
  // update while it is on screen.
  await tab(other, 'Following').click();
  await choose(row(ann, '全员'), 'Add to Follow', 'Later');
  await expect.poll(() => namesIn(section(other, 'Later'))).toContain('全员');

  await tab(other, 'Recent').click();
  await choose(row(ann, 'Press kit'), 'Pin chat');
  // Waiting for the pin image comes first because the order below is read once, without polling.
  await row(other, 'Press kit').getByRole('img', { name: 'Pinned' }).waitFor();
  expect((await namesIn(conversations(other)))[0]).toBe('Press kit');
});

test('a history that the user clears in one window is gone from the other', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const other = await start(await ann.context().newPage());
  await open(other, 'Launch');
  // The history has to be visible here before it is cleared. Otherwise the empty list expected at
  // the end would also be met by a chat that had not loaded yet.
  await expect.poll(async () => (await texts(other)).length).toBeGreaterThan(0);
  await openSettings(ann, 'Launch');
  await setting(ann, 'Clear chat history').click();
  await answer(ann, 'Clear chat history');
  await expect.poll(() => texts(other)).toEqual([]);
});

test('a recalled message leaves every list that a search has filled', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const bo = await openSearch(await newProfile({ user: 'bo' }));
  await open(ann, 'Design');
  // Each text must show up before the next is sent. This fixes the order, with "Two narwhals" as
  // the later match.
  for (const text of ['One narwhal', 'Two narwhals']) {
    await send(ann, text);
    await expect.poll(() => texts(ann)).toContain(text);
  }
  await keywordField(bo).fill('narwhal');
  await expect.poll(() => foundIn(segment(bo, 'Chat'))).toEqual(['Design']);
  await segment(bo, 'Chat').getByText('Two narwhals').waitFor();
  // Recalling the later match must make the search result fall back to the earlier one, without bo
  // typing the keyword again.
  await chooseInMenu(ann, 'Two narwhals', 'Recall');
  await segment(bo, 'Chat').getByText('One narwhal').waitFor();

  await chooseTab(bo, 'Chat');
  // Two matches less one recalled leave 1, and the button's name carries that count.
  await panel(bo).getByRole('button', { name: 'Design 1 related message' }).waitFor();
  await chooseInMenu(ann, 'One narwhal', 'Recall');
  // The pattern matches the Design button whatever count it shows, so 0 means that the entry is
  // gone and not merely renamed.
  await expect
    .poll(() =>
      panel(bo)
        .getByRole('button', { name: /^Design/ })
        .count(),
    )
    .toBe(0);
  await chooseTab(bo, 'All');
  // With no match left, the whole Chat segment has to go, not just its rows.
  await expect.poll(() => segment(bo, 'Chat').count()).toBe(0);
});

test('the list of chats shows a message as its sender has edited it, also where the chat is closed', async ({
  newProfile,
  service,
}) => {
  const bo = await start(await newProfile({ user: 'bo' }));
  const launch = { channel_id: 'launch', channel_type: 2 };
  const { message_id } = await service.message({ ...launch, from: 'ann', payload: { type: 1, content: 'At then' } });
  // Bo never opens Launch in this test, so the edit has to reach the row of a chat that isn't
  // open. Seeing "At then" first proves that the later text is a change.
  await row(bo, 'Launch').getByText('At then').waitFor();
  await service.edit(message_id, { type: 1, content: 'At ten' });
  await row(bo, 'Launch').getByText('At ten').waitFor();
});

test('whoever is removed from a group can’t write there, and is told so, until they are back', async ({
  newProfile,
  service,
}) => {
  const bo = await start(await newProfile({ user: 'bo' }));
  const ann = await service.signIn('ann');
  // DELETE takes bo out of the group and POST puts him back, with the same path and body.
  const change = (method: string) => service.call(ann, method, 'groups/launch/members', { members: ['bo'] });
  const notice = bo.getByText('You have been removed from the group chat.');
  const launch = { channel_id: 'launch', channel_type: 2 };
  await service.message({ ...launch, from: 'ann', payload: { type: 1, content: 'So long' } });
  await change('DELETE');
  // The count is awaited before the click, so that opening the chat has something to clear: 2
  // here, 0 after the visit.
  await expect.poll(() => unreadOf(bo, 'Launch')).toBe(2);
  await row(bo, 'Launch').click();
  await notice.waitFor();
  expect([await field(bo).count(), await bo.getByRole('button', { name: 'Retry' }).count()]).toEqual([0, 0]);
  await expect.poll(() => unreadOf(bo, 'Launch')).toBe(0);

  await change('POST');
  // The text is typed but not sent. It must outlast the removal, which takes the field away, and
  // be there again once bo is back.
  await field(bo).fill('By the way');
  await change('DELETE');
  await notice.waitFor();
  expect(await field(bo).count()).toBe(0);
  await change('POST');
  await expect.poll(() => field(bo).textContent()).toBe('By the way');
  expect(await notice.count()).toBe(0);
});

test('whoever is removed from an organization moves to another one, or to where they can join one', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const bo = await start(await newProfile({ user: 'bo' }));
  const owner = await service.signIn('ann');
  // Bo does nothing between that and the end of the organization.
  const renewed = bo.waitForResponse(/space\/my/);
  await service.call(owner, 'DELETE', 'groups/launch/members', { members: ['bo'] });
  await renewed;
  await service.call(owner, 'DELETE', `space/${SAMPLE_SPACES.acme}`);
  // Ann deletes the organization herself, yet her window gets the same message as that of bo, who
  // was a member.
  for (const page of [ann, bo]) await shows(page, 'You are no longer a member of Acme.');
  // The two part here: ann still has an organization to move to, while bo is offered the invite
  // code.
  await switcher(ann).getByText('Blue Lab').waitFor();
  await press(bo, 'Join organization with invite code');
});
