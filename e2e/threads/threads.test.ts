/*
 * Follows threads through the real page and the local service: creating, archiving, renaming and
 * deleting them, failures, rights, attachments, unread marks and focus. A typical test opens the
 * panel in Launch, acts in the page and waits for the visible result, while `service` injects
 * faults, sends messages as others or reports the requests it received. Faults and settings are
 * put in place before the step that should meet them. Tests expect the sample threads Press kit
 * and Release notes, which the service's reset restores before each test.
 */
import { expect } from 'vitest';
import { message, open, row, start } from '../chat/steps';
import { chooseInMenu as chooseForMessage } from '../conversation/viewSteps';
import { test } from '../support/journey';
import { button, field, press, shows } from '../support/steps';
import {
  attach,
  buttonIn,
  chat,
  chooseInMenu,
  composerIn,
  hasFocus,
  namesUnder,
  openThread,
  openThreads,
  panel,
  threadChanges,
  threadRow,
} from './steps';

/**
 * Tests wait for this text to appear and to go away to tell an archived thread from an active one.
 */
const ARCHIVED_NOTICE = 'This thread is archived. Sending a message will restore it to active status.';

test('a thread is created, archived, brought back by Undo and by a message, renamed and deleted', async ({
  newProfile,
  service,
}) => {
  const page = await openThreads(await newProfile({ user: 'ann' }));
  await press(page, 'New thread');
  // The spaces around the name have to be gone when the list shows it as `Pricing`.
  await field(page, 'Topic name').fill('  Pricing ');
  // The first attempt is refused, so the dialog has to stay open with the service's message and
  // the typed name. The fault is used up after one request, and Create then succeeds.
  await service.fault({
    method: 'POST',
    path: 'groups/launch/threads',
    status: 400,
    body: { msg: 'Not now' },
    times: 1,
  });
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').getByText('Not now').first().waitFor();
  await press(page, 'Create');
  await shows(page, 'Thread created');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // Whoever types on begins no second one.
  await page.keyboard.press('Space');
  expect(await page.getByRole('dialog').count()).toBe(0);
  await expect.poll(() => namesUnder(page, 'Active')).toEqual(['Pricing', 'Press kit', 'Release notes']);

  // The locator finds the button anew at each use, so it also serves for the second archiving,
  // after Undo has brought the row back.
  const archive = buttonIn(threadRow(page, 'Pricing'), 'Archive thread');
  await archive.click();
  await press(page, 'Undo');
  await expect.poll(() => threadChanges(service)).toEqual(['archive', 'unarchive']);
  await expect.poll(() => namesUnder(page, 'Active')).toContain('Pricing');

  await archive.click();
  // The offer to undo shows that the archiving went through, so the archived list can be opened
  // now.
  await button(page, 'Undo').waitFor();
  await press(page, 'Archived');
  await openThread(page, 'Pricing');
  await shows(page, ARCHIVED_NOTICE);
  await composerIn(panel(page)).fill('hi');
  await page.keyboard.press('Enter');
  await panel(page).getByRole('log').getByText('hi', { exact: true }).waitFor();
  await page.getByText(ARCHIVED_NOTICE).waitFor({ state: 'hidden' });

  await chooseInMenu(page, 'Edit thread name');
  await expect.poll(() => hasFocus(field(page, 'Topic name'))).toBe(true);
  // A name of nothing but spaces counts as empty. The field stays open for a second try.
  await field(page, 'Topic name').fill('  ');
  await press(page, 'Save');
  await shows(page, 'Thread name is required');
  await field(page, 'Topic name').fill('Prices');
  await page.keyboard.press('Enter');
  await panel(page).getByRole('heading', { name: 'Prices' }).waitFor();
  // The new name has to reach the conversation list too, not just the panel's heading.
  await row(page, 'Prices').waitFor();

  await chooseInMenu(page, 'Delete thread');
  // The first press was on the menu entry, this one is on the button that confirms it.
  await press(page, 'Delete thread');
  await expect.poll(() => namesUnder(page, 'Active')).toEqual(['Press kit', 'Release notes']);
});

test('what fails in the thread panel says so, and what has succeeded is not called a failure', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  // Set before the panel opens, since that is when the list is fetched. It answers one request, so
  // Retry reaches the service.
  await page.route('**/groups/launch/threads?*', (route) => route.fulfill({ status: 503 }), { times: 1 });
  await openThreads(page);
  await shows(page, 'Couldn’t load the threads');
  // A failed load must not look like a group without threads.
  expect(await page.getByText('No active threads').count()).toBe(0);
  await press(page, 'Retry');
  await expect.poll(() => namesUnder(page, 'Active')).toEqual(['Press kit', 'Release notes']);

  await buttonIn(threadRow(page, 'Press kit'), 'Follow').click();
  await shows(page, 'Followed');
  await page.getByRole('tab', { name: /^Following/ }).click();
  // Searched in the left column alone, because the panel shows the same name.
  const followed = page.locator('.vz-layout-content-left').getByText('Press kit', { exact: true });
  await followed.waitFor();

  const record = { method: 'GET', path: 'groups/launch/threads/press-kit' };
  // One failed read of the thread's record must not keep its message field from appearing.
  await service.fault({ ...record, status: 503, times: 1 });
  await buttonIn(panel(page), 'Press kit').click();
  await composerIn(panel(page)).waitFor();

  await chooseInMenu(page, 'Archive thread');
  // The fault concerns reads only: archiving itself succeeds, but reading the thread afterwards
  // fails. The page must still report success, show the notice and drop the thread from the
  // followed ones.
  await service.fault({ ...record, status: 500 });
  await press(page, 'Archive');
  await shows(page, 'Thread archived');
  await shows(page, ARCHIVED_NOTICE);
  await followed.waitFor({ state: 'hidden' });

  await press(page, 'Back to all threads');
  // A 404 gets a message of its own, as trying again would not help.
  await service.fault({ method: 'GET', path: 'groups/launch/threads/release-notes', status: 404 });
  await buttonIn(panel(page), 'Release notes').click();
  await shows(page, 'Thread not found');
});

test('a member archives only his own threads, and in full view a message brings one back', async ({ newProfile }) => {
  const page = await openThreads(await newProfile({ user: 'bo' }));
  await buttonIn(threadRow(page, 'Press kit'), 'Archive thread').click();
  // Bo can archive Press kit but is offered no such button for Release notes.
  expect(await buttonIn(threadRow(page, 'Release notes'), 'Archive thread').count()).toBe(0);

  await button(page, 'Undo').waitFor();
  await press(page, 'Archived');
  await openThread(page, 'Press kit');
  await chooseInMenu(page, 'Open in full view');
  // In full view the thread is the chat itself, so the region bears the thread's name instead of
  // Launch.
  const thread = chat(page, 'Press kit');
  await thread.getByText(ARCHIVED_NOTICE).waitFor();
  await composerIn(thread).fill('once more');
  await page.keyboard.press('Enter');
  await page.getByText(ARCHIVED_NOTICE).waitFor({ state: 'hidden' });

  // The group's name in the thread's view is the way back to the group.
  await buttonIn(thread, 'Launch').click();
  await chat(page).waitFor();
});

test('a group and its thread each keep their own attachments, and neither loses them unasked', async ({
  newProfile,
}) => {
  const page = await openThreads(await newProfile({ user: 'ann' }));
  const question = page.getByRole('dialog', { name: 'Unsent attachments' });
  // Clicking Cancel also proves that the question was asked, since the click waits for the dialog.
  const refuse = () => buttonIn(question, 'Cancel').click();
  await openThread(page, 'Press kit');
  await attach(panel(page), 'thread.pdf');
  expect(await page.title()).toContain('Launch');

  // Leaving the group and going back to the list of threads would both drop the thread's file, so
  // both have to ask.
  await row(page, 'Design').click();
  await refuse();
  await press(page, 'Back to all threads');
  await refuse();
  await attach(chat(page), 'group.pdf');
  // Chat and panel are on screen together, and each file may show up only where it was attached.
  expect([await chat(page).getByText('thread.pdf').count(), await panel(page).getByText('group.pdf').count()]).toEqual([
    0, 0,
  ]);
  await panel(page).getByText('thread.pdf').waitFor();

  await buttonIn(panel(page), 'Close').click();
  // Agreeing gives up the thread's file. From here on the group's file is the only one left to ask
  // about.
  await press(page, 'Switch anyway');
  await panel(page).waitFor({ state: 'hidden' });
  await expect.poll(() => hasFocus(button(page, 'Threads'))).toBe(true);

  await row(page, 'Design').click();
  await refuse();
  // This leaves 780 - 56 = 724 pixels beside the rail, narrow enough for the list to make way.
  // Back then leaves the chat, so it has to ask too.
  await page.setViewportSize({ width: 780, height: 600 });
  await press(page, 'Back');
  await refuse();
  await chat(page).getByText('group.pdf').waitFor();
});

test('a search that is switched off has no entries, and a file opens in its preview', async ({
  newProfile,
  service,
}) => {
  // Set before the page loads, so that it starts with search switched off.
  await service.appconfig({ messages_search_on: 0 });
  const page = await openThreads(await newProfile({ user: 'ann' }));
  await openThread(page, 'Press kit');
  await buttonIn(panel(page), 'More actions').click();
  // The whole menu is compared, so a search entry, or one out of order, fails the test.
  await expect
    .poll(() => page.getByRole('menuitem').allTextContents())
    .toEqual(['Open in full view', 'Edit thread name', 'Archive thread', 'Message push', 'Delete thread']);
  expect(await button(page, 'Search chat history').count()).toBe(0);

  // Closes the menu, which would otherwise be in the way of the click on the file.
  await page.keyboard.press('Escape');
  await chat(page).getByText('launch-checklist.md').click();
  await page.getByRole('complementary', { name: 'File preview' }).getByText('Freeze the texts').waitFor();
});

test('a thread opened from its message is read once, and Back closes the panel', async ({ newProfile, service }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Launch');
  const counts = () =>
    chat(page)
      .getByText(/^\d+ replies$/)
      .allTextContents();
  await expect.poll(counts).toEqual(['3 replies', '4 replies']);
  const answer = { type: 1, content: 'One more' };
  // Channel type 5 with group and thread in one id addresses the thread. Its count goes from 4 to
  // 5 in the group's chat, and the other thread stays at 3.
  await service.message({ from: 'bo', channel_id: 'launch____press-kit', channel_type: 5, payload: answer });
  await expect.poll(counts).toEqual(['3 replies', '5 replies']);

  // Holds back the thread's record for a second and a half, so the keys arrive while the panel is
  // still loading. None of them may be lost.
  await service.fault({ method: 'GET', path: 'groups/launch/threads/press-kit', delayMs: 1500, times: 1 });
  await chat(page).getByText('Press kit', { exact: true }).hover();
  // A busy page gets the keys right behind the click.
  await Promise.all([page.mouse.down(), page.mouse.up(), page.keyboard.type('At once')]);
  await expect.poll(() => composerIn(panel(page)).innerText()).toBe('At once');
  await panel(page).getByRole('heading', { name: 'Press kit' }).waitFor();
  // The pointer still rests on the same message. A second click must keep the draft and put the
  // cursor behind it, so the text grows instead of being replaced.
  await Promise.all([page.mouse.down(), page.mouse.up(), page.keyboard.type(' more')]);
  await expect.poll(() => composerIn(panel(page)).innerText()).toBe('At once more');
  // Opened from its message, the thread has no list to return to, so Back closes the panel. Opened
  // from the list below, it offers the way back to all threads.
  await buttonIn(panel(page), 'Back').click();
  await panel(page).waitFor({ state: 'hidden' });

  await press(page, 'Threads');
  const reads = async () => (await service.requests('groups/launch/threads/press-kit')).length;
  // Counted after the earlier visit, so that the difference belongs to this opening alone.
  const before = await reads();
  await buttonIn(panel(page), 'Press kit').press('Enter');
  await expect.poll(reads).toBe(before + 1);
  await press(page, 'Back to all threads');
  // The focus returns to the entry that was used, so someone on the keyboard keeps their place in
  // the list.
  await expect.poll(() => hasFocus(buttonIn(panel(page), 'Press kit'))).toBe(true);
});

test('what arrives in a covered chat stays unread until the panel closes', async ({ newProfile, service }) => {
  // 960 - 56 = 904 pixels are too few for chat and panel side by side, so the panel covers the
  // chat.
  const page = await openThreads(await newProfile({ user: 'ann', viewport: { width: 960, height: 600 } }));
  await buttonIn(panel(page), 'Press kit').waitFor();
  const payload = { type: 1, content: 'behind the panel' };
  await service.message({ from: 'bo', channel_id: 'launch', channel_type: 2, payload });
  const unread = page.getByRole('img', { name: /^1 unread/ });
  // The mark has to appear first. Its absence after closing then means that the message was read,
  // not that it never came.
  await unread.waitFor();
  await buttonIn(panel(page), 'Close').click();
  await unread.waitFor({ state: 'hidden' });
});

test('a selection takes the place of the header until it is cancelled', async ({ newProfile, service }) => {
  // Sent before the page starts, so the message is already there when the chat opens.
  await service.message({
    from: 'bo',
    channel_id: 'launch',
    channel_type: 2,
    payload: { type: 1, content: 'tick me' },
  });
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Launch');
  // This opens the menu of a message; `chooseInMenu` from the thread steps would look in the
  // panel.
  await chooseForMessage(message(page, 'tick me'), 'Multi-select');
  const header = chat(page).locator('.vz-chat-conversation-header');
  await header.getByText(/^1 message selected$/).waitFor();
  // While messages are being selected, the header's usual buttons are gone.
  expect(await button(page, 'Threads').count()).toBe(0);

  await buttonIn(header, 'Cancel').click();
  await button(page, 'Threads').waitFor();
  expect(await chat(page).getByRole('checkbox').count()).toBe(0);
});

test('the threads of a disbanded group can only be read and renamed', async ({ newProfile, service }) => {
  const page = await openThreads(await newProfile({ user: 'ann' }));
  // Proves that the button was there before, so its absence further down is the effect of
  // disbanding.
  await buttonIn(threadRow(page, 'Press kit'), 'Archive thread').waitFor();
  // Done through the service and not in the page, which has to learn of it without a reload.
  await service.call(await service.signIn('ann'), 'DELETE', 'groups/launch/disband');
  await shows(page, 'This group has been disbanded. You can no longer create threads.');
  expect(await button(page, 'New thread').isDisabled()).toBe(true);
  expect(await button(page, 'Archive thread').count()).toBe(0);

  await buttonIn(panel(page), 'Press kit').click();
  await buttonIn(panel(page), 'More actions').click();
  // Archiving, message push and deleting are gone from the menu. Search is there because this test
  // leaves it switched on.
  await expect
    .poll(() => page.getByRole('menuitem').allTextContents())
    .toEqual(['Open in full view', 'Edit thread name', 'Search chat history']);
});
