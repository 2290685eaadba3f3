/*
 * Checks what becomes of text, replies and files that a user has put into a chat's composer but
 * not sent: through chat switches, reloads, a killed program, an expired session, other spaces and
 * other windows. The tests compare what a page shows, read through `field`, `row` and `replyBar`,
 * with what was posted to a chat's `extra` path, read through `storedDraft`. A fault on that path
 * makes the service refuse drafts, so what comes back then was kept by the browser. Such a fault
 * has to be set before the text is typed, and stored drafts are polled for, as they go out some
 * time after the typing.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { connected, conversations, field, log, message, open, row, start, unreadOf, writeToAnn } from '../chat/steps';
import { attach, PDF } from '../composer/steps';
import { startSignedIn } from '../shell/steps';
import { test } from '../support/desktop';
import type { Service } from '../support/profile';
import { chooseInSwitcher, loginForm, logOut, signIn, storages } from '../support/steps';
import { chooseInMenu, replyBar, SHOWCASE } from './viewSteps';

/**
 * Answers the draft in the last recorded write for a chat. `channel` is the chat's id and its
 * type, as in `bo/1`; without it, the group Showcase is meant.
 */
async function storedDraft(service: Service, channel = `${SHOWCASE.channel_id}/2`): Promise<unknown> {
  const writes = await service.requests(`conversations/${channel}/extra`);
  // Before the first write `at(-1)` gives undefined, which `Object` turns into an empty object.
  // The answer is then undefined, and a poll goes on instead of failing with an exception.
  return Object(writes.at(-1)?.body).draft;
}

/**
 * A reload drops all that the page held in memory, so what the field shows afterwards comes from
 * the browser's storage or from the service. The chat is opened only after the connection and the
 * list of conversations are back.
 */
async function reloadAndOpen(page: Page, name: string): Promise<void> {
  await page.reload();
  await connected(page);
  await conversations(page).waitFor();
  await open(page, name);
}

test('a draft keeps its mention through a switch and a reload, and is gone once sent', async ({
  newProfile,
  service,
}) => {
  const sam = await start(await newProfile({ user: 'sam' }));
  await open(sam, 'Showcase');
  // Typed key by key, as the suggestions have to open at the `@` and narrow down to Tess.
  await field(sam).pressSequentially('half @Tess');
  await sam.getByRole('option', { name: /Tess Vale/ }).click();
  await open(sam, 'Packing list');
  await expect.poll(() => storedDraft(service)).toBe('half @[tess:Tess Vale] ');
  // Read once and not polled: as soon as the other chat is open, its field must be free of the
  // first chat's text.
  expect(await field(sam).innerText()).not.toContain('half');

  await open(sam, 'Showcase');
  // The mention has to come back as an element of its own and not as plain text. Waiting for it
  // also makes sure that the draft stands in the field before the typing goes on.
  await field(sam).locator('[data-type=mention]', { hasText: 'Tess Vale' }).waitFor();
  // Goes to whatever has the focus, without a click on the field. The text expected below comes
  // out only if opening the chat has put the caret behind the restored draft.
  await sam.keyboard.type('done');
  await reloadAndOpen(sam, 'Showcase');
  await expect.poll(() => field(sam).innerText()).toBe('half @Tess Vale done');
  await expect.poll(() => storedDraft(service)).toBe('half @[tess:Tess Vale] done');

  await field(sam).press('Enter');
  // Sending has to store an empty draft over the old one, or the next reload could bring the sent
  // text back.
  await expect.poll(() => storedDraft(service)).toBe('');
  await reloadAndOpen(sam, 'Showcase');
  expect((await field(sam).innerText()).trim()).toBe('');
});

test('what is typed right before a reload of the desktop window is kept', async ({ desktop, service }) => {
  const sam = await startSignedIn(desktop, 'sam');
  await sam.getByRole('tab', { name: /Recent/ }).click();
  await open(sam, 'Showcase');
  await field(sam).fill('last words');
  // Nothing is awaited between the typing and the reload, so a draft that is saved only after a
  // pause would be lost here.
  await reloadAndOpen(sam, 'Showcase');
  await expect.poll(() => field(sam).innerText()).toBe('last words');
  // Far from the service, the page may end before its draft has gone out.
  await open(sam, 'Packing list');
  await expect.poll(() => storedDraft(service)).toBe('last words');
});

// The typing alone takes about ten seconds, 98 characters at 100 ms each, and the program is
// started twice, hence the longer timeout.
test('a program that is killed while somebody types loses a second at most', { timeout: 120_000 }, async ({
  desktop,
  service,
}) => {
  const sam = await startSignedIn(desktop, 'sam');
  await sam.getByRole('tab', { name: /Recent/ }).click();
  await open(sam, 'Showcase');
  // A pause of the test machine must not help.
  const { channel_id } = SHOWCASE;
  // With each write of the draft refused, the text that is found after the restart must have been
  // kept on this machine.
  await service.fault({ path: `conversations/${channel_id}/2/extra`, status: 503, times: 1000 });
  const text = 'every word of this was typed in one go and without a pause, until at its very end the power failed';
  await field(sam).pressSequentially(text, { delay: 100 });
  await desktop.kill();

  // No sign-in follows the second start, so the session has to outlast the kill as well.
  const again = await desktop.start();
  await again.getByRole('tab', { name: /Recent/ }).click();
  await open(again, 'Showcase');
  // Of 98 characters, at least 84 have to be back. At 100 ms a key, a second is ten characters,
  // and the limit leaves room for four more.
  await expect.poll(async () => (await field(again).innerText()).trim().length).toBeGreaterThan(text.length - 15);
});

test('the desktop program asks before it quits over an attached file', async ({ desktop }) => {
  const ann = await startSignedIn(desktop, 'ann');
  await ann.getByRole('tab', { name: /Recent/ }).click();
  await open(ann, 'Launch');
  await attach(ann, PDF);
  // Opens the menu and takes its first entry.
  for (const key of ['Alt', 'ArrowDown', 'Enter']) await ann.keyboard.press(key);
  // The question stands in a page of its own and not in that of the chat, so it is looked up by
  // its host name.
  const question = await desktop.page(({ hostname }) => hostname === 'tools.invalid');
  await question.getByRole('button', { name: 'Quit anyway' }).waitFor();
});

test('a page that stays after all keeps its open chat, and a logout writes no draft', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Bo Berg');
  // Tells the page that it is about to go, though it stays, as when the user answers the browser's
  // question with a no. What the page winds down at this event has to work again afterwards.
  await ann.evaluate(() => window.dispatchEvent(new Event('beforeunload')));
  await writeToAnn(service, 'bo', 'still here');
  await message(ann, 'still here').waitFor();
  // The new message counts as read only if the page still takes Bo's chat for the open one.
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(0);
  expect(await row(ann, 'Bo Berg').getAttribute('aria-current')).toBe('true');

  const refused: string[] = [];
  // Listens before the logout starts and collects writes of drafts or read marks that carry no
  // token, which means that they went out after the session had been given up.
  ann.on('request', (request) => {
    if (/extra|clearUnread/.test(request.url()) && !request.headers().token) refused.push(request.url());
  });
  // Logs out right after the typing, while the draft may still be waiting to be written.
  await field(ann).fill('never mind');
  await logOut(ann);
  await loginForm(ann).waitFor();
  expect(refused).toEqual([]);
  // Whoever signs in next in this browser must not find the text in any of its storages.
  expect(JSON.stringify(await storages(ann))).not.toContain('never mind');
});

test('a draft that the service never got outlives a reload and an expired session, but yields to a newer one', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Launch');
  // Concerns Launch alone; the drafts for Bo Berg further down still reach the service.
  await service.fault({ path: 'conversations/launch/2/extra', status: 503, times: 1000 });
  await field(ann).fill('refused');
  await reloadAndOpen(ann, 'Launch');
  await expect.poll(() => field(ann).innerText()).toBe('refused');
  // As after a restart, nothing is left of the first window but what all share.
  const next = await start(await ann.context().newPage());
  await open(next, 'Launch');
  await expect.poll(() => field(next).innerText()).toBe('refused');
  await next.close();

  await open(ann, 'Bo Berg');
  await field(ann).fill('cut short');
  await attach(ann, PDF);
  // Ends the session from the service's side, with a text and a file still in the composer.
  await service.im('kick', 'ann');
  await signIn(ann, 'ann');
  await open(ann, 'Bo Berg');
  await expect.poll(() => field(ann).innerText()).toBe('cut short');
  // Finding the file in the list shows that it has come back with the text after the new sign-in.
  const attached = ann.getByRole('list', { name: 'Attachments' }).getByRole('listitem');
  await attached.filter({ hasText: PDF.name }).getByRole('button', { name: 'Remove' }).click();

  // From here on this page can't store a draft for Bo, while the call below goes to the service
  // without passing through the browser. So the service holds the phone's text and the browser its
  // older one, and the reload has to settle for the newer.
  await ann.route('**/conversations/bo/1/extra', (route) => route.abort());
  await open(ann, 'Design');
  await service.call(await service.signIn('ann'), 'POST', 'conversations/bo/1/extra', { draft: 'from the phone' });
  await reloadAndOpen(ann, 'Bo Berg');
  await expect.poll(() => field(ann).innerText()).toBe('from the phone');
});

test('an answer that was sent on the phone stays away', async ({ newProfile, service }) => {
  await writeToAnn(service, 'bo', 'when?');
  const ann = await start(await newProfile({ user: 'ann' }));
  // All drafts that were written for the chat so far, oldest first.
  const stored = async () => (await service.requests('conversations/bo/1/extra')).map(({ body }) => Object(body).draft);
  await open(ann, 'Bo Berg');
  // The reply is chosen before the text is typed, so the draft has two parts, and both have to go
  // once the phone clears it.
  await chooseInMenu(message(ann, 'when?'), 'Reply');
  await field(ann).fill('see you at five');
  await open(ann, 'Launch');
  await row(ann, 'Bo Berg').getByText('see you at five').waitFor();
  await service.call(await service.signIn('ann'), 'POST', 'conversations/bo/1/extra', { draft: '' });
  await row(ann, 'Bo Berg').getByText('[Draft]').waitFor({ state: 'detached' });
  // Taken after the phone's empty draft has arrived, so that only later writes are judged at the
  // end.
  const { length } = await stored();
  await open(ann, 'Bo Berg');
  expect(await replyBar(ann).count()).toBe(0);
  // Leaving and coming back gives the page an occasion to write its old text once more.
  await open(ann, 'Launch');
  await open(ann, 'Bo Berg');
  expect((await field(ann).innerText()).trim()).toBe('');
  // Holds if nothing was written since or only empty drafts: `['', '']` joins to an empty text,
  // `['', 'see you at five']` does not.
  expect((await stored()).slice(length).join('')).toBe('');
});

test('files that weren’t sent come back after an expired session, to the space they were meant for', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, '陈晨');
  // The first file fails at once and the second, below, hangs while it waits for its credentials.
  // So the session ends over one upload that has failed and one that is still under way.
  await service.fault({ path: 'file/store', status: 500 });
  await attach(ann, PDF);
  await field(ann).press('Enter');
  await log(ann).getByText('Not sent.').waitFor();
  await service.fault({ path: 'file/upload/credentials', delayMs: 30_000 });
  await attach(ann, { ...PDF, name: 'next.pdf' });
  await field(ann).press('Enter');
  await ann.getByRole('status', { name: 'Sending' }).waitFor();
  await chooseInSwitcher(ann, 'Blue Lab');
  // The row of Design belongs to the space that is being left, so its going shows that the switch
  // is through. The row of 陈晨 would show nothing, as both spaces have one.
  await row(ann, 'Design').waitFor({ state: 'detached' });
  await service.im('kick', 'ann');
  await signIn(ann, 'ann');

  // Opened first, this chat with the same person would take the file.
  await open(ann, '陈晨');
  await field(ann).waitFor();
  await chooseInSwitcher(ann, 'Acme');
  await open(ann, '陈晨');
  const attached = ann.getByRole('list', { name: 'Attachments' });
  for (const name of [PDF.name, 'next.pdf']) await attached.getByText(name).waitFor();
});

test.for(['attached', 'unfinished', 'unsent'])(
  'a window asks before it closes over an %s file',
  async (state, { newProfile, service }) => {
    const ann = await start(await newProfile({ user: 'ann' }));
    await open(ann, 'Launch');
    // The store refuses the file for `unsent` and keeps it waiting for the two other states.
    // `attached` never presses Enter, `unfinished` does and is caught while sending, and `unsent`
    // is caught after the failure.
    await service.fault({ path: 'file/store', ...(state === 'unsent' ? { status: 500 } : { delayMs: 30_000 }) });
    await attach(ann, PDF);
    if (state !== 'attached') {
      await field(ann).press('Enter');
      await log(ann)
        .getByText(state === 'unsent' ? 'Not sent.' : 'Sending')
        .waitFor();
    }
    // Waited for from before the close, because the dialog can come up while the close is still
    // being carried out.
    const question = ann.waitForEvent('dialog');
    // Without `runBeforeUnload` Playwright closes a page without asking its `beforeunload`
    // handlers, and no question would come.
    await ann.close({ runBeforeUnload: true });
    expect((await question).type()).toBe('beforeunload');
    await (await question).accept();
  },
);

test('a text for a person stands only in the space in which it was typed, and in no second window once sent', async ({
  newProfile,
  service,
}) => {
  // The same person writes in both spaces, so each space has a chat with the same id, and a draft
  // that was kept by that id alone would show up in both.
  await writeToAnn(service, 'chen', 'about the lab', SAMPLE_SPACES.blueLab);
  await writeToAnn(service, 'chen', 'which paper?');
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, '陈晨');
  await field(ann).fill('the yellow one');
  await open(ann, 'Bo Berg');
  await row(ann, '陈晨').getByText('the yellow one').waitFor();
  await expect.poll(() => storedDraft(service, 'chen/1')).toBe('the yellow one');

  await chooseInSwitcher(ann, 'Blue Lab');
  await row(ann, 'Design').waitFor({ state: 'detached' });
  // In this space the row shows the last message and not the draft that was typed in the other
  // one.
  await row(ann, '陈晨').getByText('about the lab').waitFor();
  await open(ann, '陈晨');
  expect((await field(ann).innerText()).trim()).toBe('');
  // Now both spaces hold a text for the same person, and each must get its own back.
  await field(ann).fill('for the lab');
  await chooseInSwitcher(ann, 'Acme');
  await open(ann, '陈晨');
  await expect.poll(() => field(ann).innerText()).toBe('the yellow one');

  // A page of the same context shares the browser's storage and session with the first, as a
  // second window does.
  const second = await start(await ann.context().newPage());
  await open(second, '陈晨');
  await expect.poll(() => field(second).innerText()).toBe('the yellow one');
  await field(ann).press('Enter');
  await expect.poll(async () => (await field(second).innerText()).trim()).toBe('');
  await chooseInSwitcher(ann, 'Blue Lab');
  await open(ann, '陈晨');
  // Sending in one space must not clear the text that waits in the other.
  await expect.poll(() => field(ann).innerText()).toBe('for the lab');
});

test('each of two windows keeps its own text for a chat, and none that the other has sent', async ({
  newProfile,
  service,
}) => {
  const first = await start(await newProfile({ user: 'ann' }));
  const second = await start(await first.context().newPage());
  const shown = async (page: Page) => (await field(page).innerText()).trim();
  // Leaves the chat and comes back, so that the composer is filled anew from what was kept for it.
  const lookElsewhere = async (page: Page) => {
    await open(page, 'Launch');
    await open(page, 'Bo Berg');
  };
  for (const page of [first, second]) await open(page, 'Bo Berg');
  await field(first).fill('a long letter to Bo');
  // Waits until the first text is stored before the second window types, so that the second text
  // is surely the newer one. The first window has to keep its own all the same.
  await expect.poll(() => storedDraft(service, 'bo/1')).toBe('a long letter to Bo');
  await field(second).fill('quick answer');
  await reloadAndOpen(second, 'Bo Berg');
  await expect.poll(() => shown(second)).toBe('quick answer');
  await lookElsewhere(first);
  await expect.poll(() => shown(first)).toBe('a long letter to Bo');
  await field(second).press('Enter');
  // Only after the sent message has reached the first window can it have drawn a wrong conclusion
  // about its own text.
  await message(first, 'quick answer').waitFor();
  await lookElsewhere(first);
  await expect.poll(() => shown(first)).toBe('a long letter to Bo');
  await reloadAndOpen(first, 'Bo Berg');
  await expect.poll(() => shown(first)).toBe('a long letter to Bo');

  await chooseInMenu(message(first, 'quick answer'), 'Reply');
  await field(first).press('End');
  await first.keyboard.type(', at last');
  await open(second, 'Launch');
  // The second window has sent its text and has none of its own left, so it now shows and takes
  // over that of the first.
  await row(second, 'Bo Berg').getByText('[Draft] a long letter to Bo, at last').waitFor();
  await open(second, 'Bo Berg');
  await expect.poll(() => shown(second)).toBe('a long letter to Bo, at last');
  await field(second).press('Enter');
  // This time the very text of the first window was sent, by the other one, so both the text and
  // the quoted message have to leave its composer.
  await expect.poll(() => shown(first)).toBe('');
  await replyBar(first).waitFor({ state: 'detached' });
  await open(first, 'Launch');
  await row(first, 'Bo Berg').getByText('[Draft]').waitFor({ state: 'detached' });
});

test('a chat’s row follows what another window writes into its composer and takes out again', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const second = await start(await ann.context().newPage());
  // So the service can't announce it.
  await service.fault({ path: 'conversations/bo/1/extra', status: 503, times: 1000 });
  await open(ann, 'Bo Berg');
  await field(ann).fill('on my way');
  // `second` hasn't opened the chat; its row has to learn of the draft from the other window of
  // the same browser.
  await row(second, 'Bo Berg').getByText('[Draft] on my way').waitFor();
  await field(ann).fill('');
  await row(second, 'Bo Berg').getByText('[Draft]').waitFor({ state: 'detached' });
});

test('a reply waits in its chat, and not in the chat with that person in another space', async ({
  newProfile,
  service,
}) => {
  await writeToAnn(service, 'chen', 'about the lab', SAMPLE_SPACES.blueLab);
  await writeToAnn(service, 'chen', 'which paper?');
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, '陈晨');
  await chooseInMenu(message(ann, 'which paper?'), 'Reply');
  await replyBar(ann).getByText('which paper?').waitFor();
  await open(ann, 'Bo Berg');
  // The reply belongs to the chat in which it was chosen and mustn't follow the user into the next
  // one.
  expect(await replyBar(ann).count()).toBe(0);
  await open(ann, '陈晨');
  await field(ann).fill('the yellow one');
  // The quoted message has to come back with the text, though the page has forgotten both.
  await reloadAndOpen(ann, '陈晨');
  await replyBar(ann).getByText('which paper?').waitFor();

  await chooseInSwitcher(ann, 'Blue Lab');
  await row(ann, 'Design').waitFor({ state: 'detached' });
  await open(ann, '陈晨');
  // Same person and same id, but another space: the waiting reply must not show here.
  expect(await replyBar(ann).count()).toBe(0);
});
