/*
 * Plays out how mails, answers and drafts are written, saved and sent, also when requests fail on
 * the way. The tests come in through openMail, work in the composer, and read the outcome from the
 * folders, the reading pane and the requests that the service has seen. Failures are made in two
 * places: service.fault has the service answer with an error, while page.route catches a request
 * in the browser. Handlers and faults are set before the step that is to meet them.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { press, shows } from '../support/steps';
import { composer, write, writing } from './composeSteps';
import { folder, GATEWAY, list, mail, mails, openMail, reader, SUPPORT, seen, sidebar } from './mailSteps';

test('a mail goes out with its file, and its way to each recipient shows by itself', async ({ newProfile }) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await press(ann, 'Compose');
  // Send is pressed on an empty form first and again once there are recipients, so each refusal is
  // seen for its own reason.
  await press(ann, 'Send');
  await shows(ann, 'Add at least one recipient');
  await writing(ann, 'To').fill('pat@example.test; reject@example.test');
  await press(ann, 'Send');
  await shows(ann, 'Write a message');
  await writing(ann, 'Subject').fill('The new list');
  await writing(ann, 'Message').fill('Here it is.');

  // The bytes run from 0 to 250 and begin again. As 251 divides no power of two, a block lost or
  // swapped at a usual block size changes the content. 70,000 / 1024 is about 68.4, shown as 68
  // KB.
  const buffer = Buffer.from(Array.from({ length: 70_000 }, (_, index) => index % 251));
  const file = { name: 'list.bin', mimeType: '', buffer };
  // Choosing the same file twice must attach it twice; nth(1) waits for the second entry. One is
  // then deleted, so that the mail goes out with a single file.
  for (const _ of [1, 2]) await ann.locator('input[type=file]').setInputFiles(file);
  await composer(ann).getByText('list.bin · 68 KB').nth(1).waitFor();
  await composer(ann).getByRole('button', { name: 'Delete' }).first().click();
  await press(ann, 'Send');

  await list(ann, 'Sent').waitFor();
  const sent = reader(ann, 'The new list');
  await sent.getByText('Delivered to 1 of 2 recipients').waitFor();
  await sent.getByText('Not delivered · The recipient mail server rejected the message').waitFor();
  // The wait begins before the click, because a download that starts at once would otherwise be
  // missed.
  const download = ann.waitForEvent('download');
  await sent.getByRole('button', { name: /^list\.bin/ }).click();
  expect(buffer.equals(await readFile(await (await download).path()))).toBe(true);
});

test('what is shown and written outlives a failed refresh, and a mail is sent from its own mailbox', async ({
  newProfile,
  service,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await write(ann, { To: 'pat@example.test', Subject: 'Half', Message: 'Half a thought' });
  const shown = await mails(ann).count();
  await service.fault({ method: 'GET', path: `${GATEWAY}agent-mailboxes`, status: 503, times: 1 });
  // The list is also renewed by itself, and only what the user has asked for may complain.
  const lists = '**/messages?*';
  // Each list request fails until unroute. A fault for one request only could be used up by an
  // automatic renewal, and the user's Refresh would then succeed without an alert.
  await ann.route(lists, (route) => route.fulfill({ status: 503 }));
  await sidebar(ann).getByRole('button', { name: 'Refresh' }).click();
  await sidebar(ann).getByRole('alert').waitFor();
  await folder(ann, 'Inbox').waitFor();
  await list(ann, 'Inbox').getByRole('alert').waitFor();
  await ann.unroute(lists);
  // The failed refresh must leave the old rows in place, and the composer keeps its text beside
  // them.
  expect(await mails(ann).count()).toBe(shown);
  expect(await writing(ann, 'Message').inputValue()).toBe('Half a thought');
  await press(ann, 'Send');
  await mail(ann, 'Half').waitFor();
  // An array in toMatchObject must also agree in length, so this proves that exactly one mail was
  // sent.
  expect(await seen(service, 'POST', 'messages')).toMatchObject([{ body: { text: 'Half a thought' } }]);
});

test('a draft whose sending may have worked is never changed or sent twice', async ({ newProfile, service }) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await folder(ann, 'Sent').click();
  // The rows are counted only after the total has appeared; an earlier count could be too low and
  // spoil the comparison at the end.
  await list(ann, 'Sent')
    .getByText(/^\d+ messages$/)
    .waitFor();
  const sentBefore = await mails(ann).count();
  await folder(ann, 'Drafts').click();
  await mails(ann).filter({ hasText: 'Invoice' }).click();
  await shows(ann, 'This email has not been sent and needs your approval');
  await press(ann, 'Edit draft');

  const form = composer(ann, 'Edit draft');
  await writing(ann, 'Subject').fill('Your invoice');
  // A 504 leaves open whether the mail went out. The fields must therefore be locked, since a
  // changed text could reach the recipient as a second mail.
  await service.fault({ method: 'POST', path: `${GATEWAY}drafts/`, status: 504, times: 1 });
  await form.getByRole('button', { name: 'Approve and send' }).click();
  await form.getByRole('alert').waitFor();
  expect(
    await form.getByRole('textbox').evaluateAll((fields) => fields.every((field) => field.matches(':disabled'))),
  ).toBe(true);
  await form.getByRole('button', { name: 'Approve and send' }).click();
  await mail(ann, 'Your invoice').waitFor();
  // The same draftVersion in both requests marks the second as a repeat of the first, not as a new
  // sending. The single PATCH shows that the draft was not saved again in between.
  await expect
    .poll(async () => (await seen(service, 'POST', 'drafts/')).map(({ body }) => body))
    .toEqual([{ draftVersion: 2 }, { draftVersion: 2 }]);
  expect((await seen(service, 'PATCH', 'drafts/')).length).toBe(1);
  // Two requests, but only one more mail in Sent.
  await expect.poll(() => mails(ann).count()).toBe(sentBefore + 1);
});

test('an answer that may have gone out says so at once and after a reload, however large the mail is', async ({
  newProfile,
  service,
}) => {
  // Six million characters exceed the roughly five million that browsers commonly let a site keep
  // in web storage, so what is kept of the answer cannot rest on storing the whole mail there.
  const html = `<p>Hello</p><img src="data:image/png;base64,${'A'.repeat(6e6)}">`;
  await service.mail({ to: SUPPORT, from: 'pat@example.test', subject: 'The map', html });
  const ann = await openMail(await newProfile({ user: 'ann' }));
  // Reloading with typed text makes the browser ask first; accepting the question lets the reload
  // happen.
  ann.on('dialog', (dialog) => void dialog.accept());
  const answer = async () => {
    await reader(ann, 'The map').waitFor();
    await press(ann, 'Reply');
    return writing(ann, 'Message');
  };
  await (await answer()).fill('Dear Pat');
  // fetch passes the answer on to the service, and abort then withholds the response. The mail is
  // out, yet the page sees only a network error.
  await ann.route('**/reply', async (route) => {
    await route.fetch();
    await route.abort();
  });
  await press(ann, 'Send');
  await shows(ann, 'Network error. Please check your network and retry.');
  await shows(ann, 'This email may have been sent already. Look in Sent first.');
  await ann.reload();
  // After the reload both the text and the warning must be back without another attempt to send.
  expect(await (await answer()).inputValue()).toBe('Dear Pat');
  await shows(ann, 'This email may have been sent already. Look in Sent first.');
});

test('a draft that was saved again can be edited once more, and shows its new text and all who will get it', async ({
  newProfile,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await folder(ann, 'Drafts').click();
  const draft = reader(ann, 'Re: Is there a dark theme?');
  // The second round edits what the first one saved, so it works only if the page has taken over
  // the new state of the draft.
  for (const text of ['First', 'Second']) {
    await mails(ann).filter({ hasText: 'dark theme' }).click();
    await press(ann, 'Edit draft');
    await writing(ann, 'Message').fill(text);
    await press(ann, 'Save');
    await composer(ann, 'Edit draft').waitFor({ state: 'detached' });
    await draft.locator('.vz-mail-card').getByText(text, { exact: true }).waitFor();
  }
  await press(ann, 'Edit draft');
  // The comma within the quotes must not split the name into two addresses. With one address in To
  // and one in Bcc, the total below is 2.
  await writing(ann, 'To').fill('"Lee, Pat" <pat@example.test>');
  await press(ann, 'Add Cc/Bcc');
  await writing(ann, 'Bcc').fill('ida@example.test');
  await press(ann, 'Save');
  await draft.getByText('Bcc: ida@example.test').waitFor();
  await press(ann, 'Send draft');
  await draft.getByText('Accepted by the mail servers for all 2 recipients').waitFor();
  // The Bcc line belongs to the draft; once the mail is sent, the pane must no longer show it.
  expect(await draft.getByText(/^Bcc/).count()).toBe(0);
});

test('a draft loads a file again that has failed, and tells before it replaces what another window has saved', async ({
  newProfile,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  const attach = (page: Page, content: string) =>
    page.locator('input[type=file]').setInputFiles({ name: 'list.txt', mimeType: '', buffer: Buffer.from(content) });
  const edit = async (page: Page) => {
    await folder(page, 'Drafts').click();
    await mail(page, 'The list').click();
    await press(page, 'Edit draft');
    return composer(page, 'Edit draft');
  };
  await write(ann, { To: 'pat@example.test', Subject: 'The list', Message: 'Here it is.' });
  await attach(ann, 'old');
  await composer(ann).getByText('list.txt').waitFor();
  // Leaving for another folder with a typed mail raises the question that 'Save draft' answers.
  await folder(ann, 'Drafts').click();
  await press(ann, 'Save draft');

  // Only the first loading of the file fails, so Retry gets through. The route must be there
  // before the draft is opened, because opening it loads the file.
  await ann.route('**/attachments/*', (route) => route.fulfill({ status: 503 }), { times: 1 });
  const form = await edit(ann);
  await writing(ann, 'Message').fill('Here it is, Pat.');
  await form.getByRole('alert').waitFor();
  await form.getByRole('button', { name: 'Retry' }).click();
  await form.getByText('list.txt · 1 KB').waitFor();

  // A second page of the same context shares cookies and local storage with the first, like
  // another window of the same user.
  const second = await openMail(await ann.context().newPage());
  const other = await edit(second);
  await other.getByRole('button', { name: 'Delete' }).click();
  await attach(second, 'new');
  await other.getByRole('button', { name: 'Save', exact: true }).click();
  await other.waitFor({ state: 'detached' });
  // The first Send meets the version saved by the other window and only tells about it. The second
  // one goes ahead, and the text of this window is what was sent.
  await press(ann, 'Send');
  await form.getByText(/changed in another window/).waitFor();
  await press(ann, 'Send');
  await reader(ann, 'The list').getByText('Here it is, Pat.').waitFor();
});
