/*
 * Works the settings of groups, direct chats and threads as people with different roles. Each test
 * enters a chat's settings with startInSettings and goes on through the helpers from steps. What
 * other people do meanwhile goes through service.call with the result of signIn, so the open page
 * has to follow without being touched. Outcomes are read from the drawer, from the chat list, and
 * from the requests that the service recorded.
 */
import { expect } from 'vitest';
import { duringOutage, row } from '../chat/steps';
import { bodiesSent } from '../me/steps';
import { test } from '../support/journey';
import { button, field, heading, mainWindow, press, shows } from '../support/steps';
import { hasFocus } from '../threads/steps';
import {
  answer,
  choice,
  closeSettings,
  drawer,
  edit,
  front,
  goBack,
  openSettings,
  question,
  says,
  setting,
  startInSettings,
  toggle,
} from './steps';

const PERSONA = 'Persona replies in this conversation';

test('the owner can invite, but leave only after handing the group over', async ({ newProfile, service }) => {
  // The permission is needed to read the copied link back from the clipboard.
  const page = await startInSettings(await newProfile({ user: 'mia', permissions: ['clipboard-read'] }));
  await says(drawer(page), 'Chat info (126)');
  await setting(page, 'View all 126 members').waitFor();
  // Only 18 of the 126 members have a tile here. The others are reached through "View all".
  expect(await front(page).getByRole('group', { name: 'Members' }).locator('img').count()).toBe(18);
  await setting(page, 'Group QR code').click();
  await press(page, 'Copy invite link');
  await shows(page, 'Invite link copied. Valid for 7 days.');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(service.origin);
  // The group is closed to links while its code is on the screen. The page has to say so and take
  // the copy button away.
  await service.call(await service.signIn('mia'), 'PUT', 'groups/crew', { invite: 1 });
  await says(front(page), 'Members can only join by invitation');
  expect(await setting(page, 'Copy invite link').count()).toBe(0);
  await goBack(page);

  // An owner who tries to leave is told to hand the group over first. The empty list of exit
  // requests below proves that this try never reached the service.
  await setting(page, 'Delete and leave').click();
  await says(question(page), 'Transfer ownership first');
  await answer(page, 'OK');
  await setting(page, 'Transfer owner').click();
  await choice(page, '张三').click();
  // Neither the owner nor the two bots are offered as a new owner.
  expect(
    await front(page)
      .getByRole('checkbox', { name: /Mia|Scout|Ledger/ })
      .count(),
  ).toBe(0);
  // The first choice was 张三. This one replaces it, as the only request for a transfer names omar.
  await choice(page, 'Omar Reed').click();
  await press(page, 'Done');
  await answer(page, 'OK');
  await shows(page, 'Owner transferred');
  await setting(page, 'Transfer owner').waitFor({ state: 'hidden' });
  expect(await service.requests('groups/crew/transfer')).toMatchObject([{ path: 'groups/crew/transfer/omar' }]);
  expect(await service.requests('groups/crew/exit')).toEqual([]);

  await setting(page, 'Delete and leave').click();
  await answer(page, 'Delete and leave');
  await mainWindow(page).waitFor();
  await row(page, 'Crew').waitFor({ state: 'detached' });
});

test('a member sees only what they may do, and their drafts outlast a refusal and a new role', async ({
  newProfile,
  service,
}) => {
  const page = await startInSettings(await newProfile({ user: 'omar' }));
  await setting(page, 'Group announcement').click();
  await shows(page, 'Only managers can change the group announcement.');
  // The name is read as a pattern, so one query covers both rows.
  expect(await setting(page, '(Transfer owner|Group management)').count()).toBe(0);
  await edit(page, 'My nickname in this group', 'Skipper');
  await setting(page, 'My nickname in this group Skipper').waitFor();
  // The nickname goes to the service as the remark of the member's own record.
  expect(await bodiesSent(service, 'PUT', 'groups/crew/members/omar')).toEqual([{ remark: 'Skipper' }]);
  // A plain member may not rename the group. The refusal leaves the field open with its draft and
  // the focus in it.
  await edit(page, 'Group chat name', 'Deck hands');
  await page.getByRole('alert').waitFor();
  await expect.poll(() => hasFocus(field(page, 'Group chat name'))).toBe(true);
  // A second draft is begun while the refused one is still open. Both have to outlast the change
  // of role.
  await setting(page, 'Remark').click();
  await field(page, 'Remark').fill('half typed');

  const mia = await service.signIn('mia');
  // omar becomes the owner without touching the page, and the new row shows that it has noticed.
  await service.call(mia, 'POST', 'groups/crew/transfer/omar');
  await setting(page, 'Transfer owner').waitFor();
  expect(await field(page, 'Remark').inputValue()).toBe('half typed');
  // Sends the draft that was refused before, now with the right to do so. Nothing is typed anew.
  await field(page, 'Group chat name').press('Enter');
  await expect.poll(() => hasFocus(setting(page, 'Group chat name Deck hands'))).toBe(true);
  await row(page, 'Deck hands').waitFor();
  // Mia's record has changed, yet among the plain members she is still the one who came first.
  const tiles = front(page).getByRole('group', { name: 'Members' }).getByRole('button');
  // The owner comes first, then the admin, then the others. Name and role stand in neighbouring
  // elements, which is why their texts run together.
  expect((await tiles.allTextContents()).slice(0, 4)).toEqual(['SkipperOwner', '张三Admin', 'Mia Stone', 'Scout']);
  await service.call(mia, 'POST', 'groups/crew/exit');
  await says(drawer(page), 'Chat info (125)');
});

test('a direct chat is pinned, and a group’s history is cleared at the second try', async ({ newProfile, service }) => {
  // Without a second argument the settings of Crew are opened, with one those of the named chat.
  const page = await startInSettings(await newProfile({ user: 'ann' }), 'Bo Berg');
  await says(drawer(page), 'Chat info (1)');
  await toggle(page, 'Pin chat').click();
  await toggle(page, 'Pin chat', true).waitFor();
  expect(await toggle(page, 'Save to contacts').count()).toBe(0);

  await openSettings(page, 'Launch');
  // The service's own words are shown to the user. Only the first try fails.
  await service.fault({ path: 'message/offset', status: 400, body: { msg: 'Not cleared' }, times: 1 });
  await setting(page, 'Clear chat history').click();
  await answer(page, 'Clear chat history');
  await shows(page, 'Not cleared');
  // After the failure the messages must still be there. They may go only when the service has
  // agreed.
  expect(await page.getByText('On the first try!').count()).toBe(2);
  await setting(page, 'Clear chat history').click();
  await answer(page, 'Clear chat history');
  await expect.poll(() => page.getByText('On the first try!').count()).toBe(0);
});

test('what is saved shows while the IM server is away', async ({ newProfile, service }) => {
  const page = await startInSettings(await newProfile({ user: 'ann' }), 'Launch');
  // Nothing can be pushed to the page during the outage, so each change has to show from the
  // answer to the saving itself.
  await duringOutage(service, [page], async () => {
    for (const name of ['Pin chat', 'Save to contacts']) {
      await toggle(page, name, false).click();
      await toggle(page, name, true).waitFor();
    }
    await edit(page, 'Group chat name', 'Lift-off');
    await row(page, 'Lift-off').waitFor();
    // The remark takes the place of the group's name in the chat list, so the row is now found as
    // "Spring".
    await edit(page, 'Remark', 'Spring');
    await row(page, 'Spring').waitFor();
  });
});

test('admins and bot admins come and go, and a disbanded group keeps only private settings', async ({
  newProfile,
  service,
}) => {
  const page = await startInSettings(await newProfile({ user: 'mia' }));
  const holders = (name: string) => front(page).getByRole('region', { name }).getByRole('listitem');
  await setting(page, 'Group management').click();
  await press(page, 'Add admin');
  // With nobody chosen there is nothing to confirm.
  expect(await button(page, 'Done').isDisabled()).toBe(true);
  await front(page).getByRole('checkbox', { name: 'Omar Reed' }).click();
  await press(page, 'Done');
  await shows(page, 'Added');
  await holders('Owner and admins').filter({ hasText: 'Omar Reed' }).waitFor();
  // The outer list holds the requests and the inner one is the body, a plain list of ids.
  expect(await bodiesSent(service, 'POST', 'groups/crew/managers')).toEqual([['omar']]);

  // No times is given, so this keeps failing. Each bot has a request of its own: Scout succeeds,
  // Ledger fails, and the message counts one failure in two and names its id.
  await service.fault({ path: 'groups/crew/bot_admin/ledger', status: 500 });
  await press(page, 'Add Bot admin');
  for (const name of ['Scout', 'Ledger']) await front(page).getByRole('checkbox', { name }).click();
  await press(page, 'Done');
  await shows(page, 'Operation failed (1/2): ledger');
  await expect.poll(() => holders('Bot admins').allTextContents()).toEqual(['ScoutBot admin']);

  for (const name of ['Omar Reed', 'Scout']) {
    await setting(page, `Remove ${name}`).click();
    await answer(page, 'OK');
    // Waits for the row to go before the next removal, so that the list is settled.
    await setting(page, `Remove ${name}`).waitFor({ state: 'detached' });
  }
  await says(front(page), 'No Bot admins yet');
  await drawer(page).locator(':focus').waitFor();
  expect(await bodiesSent(service, 'DELETE', 'groups/crew/managers')).toEqual([['omar']]);

  // From here on the channel's own record can't be read. The switch still has to end in its new
  // state and must not stay busy.
  await service.fault({ path: 'channels/crew/2', status: 404 });
  await toggle(page, 'Allow bots to reply without @', true).click();
  await toggle(page, 'Allow bots to reply without @', false).and(page.locator(':not([aria-busy])')).waitFor();

  await setting(page, 'Disband Group').click();
  await answer(page, 'Disband Group');
  await shows(page, 'Group disbanded');
  // The whole list of buttons is compared, so a leftover setting of the group would fail here.
  // What remains concerns only the user's own view.
  await expect
    .poll(async () => (await front(page).locator('button').allTextContents()).map((text) => text.trim()))
    .toEqual(['Remark Not set', 'Pin chat', 'Save to contacts']);
  // The button that had the focus is gone with the group, so "Close" has to take it.
  await drawer(page).getByRole('button', { name: 'Close' }).and(page.locator(':focus')).waitFor();
});

test('the management page follows what others do to the roles', async ({ newProfile, service }) => {
  const page = await startInSettings(await newProfile({ user: 'zhang' }));
  await setting(page, 'Group management').click();
  await says(front(page), 'No Bot admins yet');
  const mia = await service.signIn('mia');
  // zhang is looking at the page while mia appoints omar, and the name has to appear by itself.
  await service.call(mia, 'POST', 'groups/crew/managers', ['omar']);
  await says(front(page), 'Omar Reed');

  await service.call(mia, 'POST', 'groups/crew/transfer/zhang');
  // Only an owner can disband the group, so this button proves that the page has taken in the new
  // role.
  await setting(page, 'Disband Group').waitFor();
  // zhang gives the group away outside the page and so loses the right to manage it. The
  // management page has to give way to the first one.
  await service.call(await service.signIn('zhang'), 'POST', 'groups/crew/transfer/omar');
  await says(drawer(page), 'Chat info (126)');

  const omar = await service.signIn('omar');
  // As an admin again, zhang gets back to the management page. The removal below then happens
  // while it is open.
  await service.call(omar, 'POST', 'groups/crew/managers', ['zhang']);
  await setting(page, 'Group management').click();
  await says(front(page), 'Omar Reed');
  await service.call(omar, 'DELETE', 'groups/crew/members', { members: ['zhang'] });
  await setting(page, 'Delete and leave').waitFor();
});

test('GROUP.md is edited only once it is known, within its limit, and by those who may', async ({
  newProfile,
  service,
}) => {
  // The window is small, so that an alert has little room to keep clear of "Back".
  const page = await startInSettings(await newProfile({ user: 'mia', viewport: { width: 960, height: 600 } }));
  await service.fault({ path: 'groups/crew/md', status: 500, times: 1 });
  await setting(page, 'GROUP.md Configured v1').click();
  await says(front(page), 'Failed to load');
  // Saving without having read the text could overwrite rules that the user has never seen, so
  // there is no button for it until the loading succeeds.
  expect(await setting(page, 'Save').count()).toBe(0);
  await setting(page, 'Retry').click();
  expect(await field(page, 'GROUP.md').inputValue()).toBe('# Crew rules');

  // The limit counts bytes, not characters. The character takes 3 bytes in UTF-8, so 3414 of them
  // make 10242, just over 10240, while 3413 would make 10239.
  await field(page, 'GROUP.md').fill('规'.repeat(3414));
  await shows(page, '10242 / 10240 bytes');
  expect(await setting(page, 'Save').isDisabled()).toBe(true);
  await field(page, 'GROUP.md').fill('# Life jackets');
  await service.fault({ method: 'PUT', path: 'groups/crew/md', status: 500, times: 1 });
  await setting(page, 'Save').click();
  // It stays, and must not lie on "Back".
  await page.getByRole('alert').waitFor();
  // Both ways out have to ask as long as the text is unsaved, and "Keep editing" has to leave it
  // as it was.
  for (const leave of [() => goBack(page), () => page.keyboard.press('Escape')]) {
    await leave();
    await answer(page, 'Keep editing');
  }
  await setting(page, 'Save').click();
  await shows(page, 'Saved');
  // Nothing is unsaved any more, so going back asks no question.
  await goBack(page);

  const omar = await startInSettings(await newProfile({ user: 'omar' }));
  await setting(omar, 'GROUP.md').click();
  await heading(omar, 'Life jackets').waitFor();
  // A plain member gets the text drawn as Markdown, with nothing to press or to type into.
  expect(await front(omar).locator('button, textarea').count()).toBe(0);

  // The saving has raised the version from 1 to 2.
  await setting(page, 'GROUP.md Configured v2').click();
  // The name is a pattern, and the dollar sign keeps it from matching a longer label that goes on
  // after "Delete".
  await setting(page, 'Delete$').click();
  await answer(page, 'OK');
  await shows(page, 'Deleted');

  await field(page, 'GROUP.md').fill('Never mind');
  await page.keyboard.press('Escape');
  await answer(page, 'Discard');
  // Discarding after Escape has closed the whole drawer, so it is opened again to see that the
  // draft was not saved.
  await press(page, 'Chat info');
  await setting(page, 'GROUP.md Not configured').waitFor();
});

test('a thread is renamed, follows its group’s mute, and is archived and left', async ({ newProfile, service }) => {
  const page = await startInSettings(await newProfile({ user: 'ann' }), 'Press kit');
  await says(drawer(page), 'Thread info');
  await edit(page, 'Thread name', 'Press');
  // The new name has to reach the chat's heading too, not only the drawer.
  await says(page.locator('h2'), 'Press');
  await setting(page, 'GROUP.md Not configured').click();
  await field(page, 'GROUP.md').fill('Logos only');
  await setting(page, 'Save').click();
  await goBack(page);
  await setting(page, 'GROUP.md Configured v1').waitFor();
  // As long as the group is not muted, the thread has a switch of its own. It is compared with the
  // state after the group's mute below.
  await toggle(page, 'Mute notifications', false).waitFor();

  await openSettings(page, 'Launch');
  await toggle(page, 'Mute notifications').click();
  await toggle(page, 'Mute notifications', true).waitFor();
  await openSettings(page, 'Press');
  // With the group muted the thread only says where its state comes from. There is no switch, as
  // it could not change anything here.
  await says(front(page), 'Inherited from the parent group (on)');
  expect(await front(page).getByRole('switch').count()).toBe(0);

  await setting(page, 'Archive thread').click();
  await answer(page, 'Archive');
  await shows(page, 'Thread archived');
  await says(front(page), 'Archived');
  // "Archive thread" is gone after the answer, so the focus moves to the button that takes its
  // place.
  await expect.poll(() => hasFocus(setting(page, 'Unarchive'))).toBe(true);
  expect(await front(page).getByText('Mute notifications').count()).toBe(0);

  await setting(page, 'Unarchive').click();
  await answer(page, 'Unarchive');
  await row(page, 'Press').waitFor();
  // The id joins the group and the thread with four underscores. Removing the conversation keeps
  // failing, yet leaving has to go through and the row has to go.
  await service.fault({ method: 'DELETE', path: 'conversations/launch____press-kit', status: 500 });
  await setting(page, 'Leave thread').click();
  await answer(page, 'Leave thread');
  await mainWindow(page).waitFor();
  await row(page, 'Press').waitFor({ state: 'detached' });
  expect(await service.requests('threads/press-kit/leave')).toHaveLength(1);
});

test('a persona is switched on and off for one conversation', async ({ newProfile, service }) => {
  const page = await startInSettings(await newProfile({ user: 'ann' }), 'Launch');
  // Waits until the page has asked for the grants. Before that, a missing switch would prove
  // nothing.
  await expect.poll(() => service.requests('obo/grants')).toHaveLength(1);
  expect(await toggle(page, PERSONA).count()).toBe(0);
  await closeSettings(page);

  // The grant is off in general, so the switch begins as off and can be turned on for this
  // conversation alone.
  const grant = { grantee_bot_uid: 'helper', mode: 'auto', global_enabled: false };
  await service.call(await service.signIn('ann'), 'POST', 'obo/grants', grant);
  // The grant was made while the settings were closed. Opening them again has to bring the switch.
  await press(page, 'Chat info');
  await toggle(page, PERSONA, false).click();
  // The first saving has to be over before the second click, or the two requests could overlap.
  await toggle(page, PERSONA, true).and(page.locator(':not([aria-busy])')).click();
  await toggle(page, PERSONA, false).waitFor();
  // Switching on creates a scope for this channel under the grant, and switching off deletes it
  // with a request that has no body.
  expect((await service.requests('obo/scopes')).map(({ method, body }) => [method, body])).toEqual([
    ['POST', { grant_id: 1, channel_id: 'launch', channel_type: 2, enabled: true }],
    ['DELETE', undefined],
  ]);
});
