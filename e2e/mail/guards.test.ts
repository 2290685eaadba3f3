/*
 * Checks that unsent text survives other clicks, a reload, an expired session and a change of
 * space, and that text the user has saved or given up stays away. Each test types into the
 * composer, tries to leave it in some way and answers the question that comes up. Requests seen by
 * the service tell a saved mail from one that was only closed.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, chooseInSwitcher, loginForm, logOut, menu, press, shows, signIn, switcher } from '../support/steps';
import { composer, write, writing } from './composeSteps';
import { folder, GATEWAY, list, mails, openMail, reader, seen } from './mailSteps';

test('no click elsewhere takes a typed mail away', async ({ newProfile, service }) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await write(ann, { To: 'pat@example.test', Message: 'Hello' });
  const question = ann.getByRole('dialog', { name: 'Save this draft?' });
  await menu(ann, 'Chats').click();
  await question.waitFor();
  // A hasty Enter goes on writing.
  await ann.keyboard.press('Enter');
  await question.waitFor({ state: 'detached' });
  expect(await writing(ann, 'Message').inputValue()).toBe('Hello');
  await menu(ann, 'Chats').click();
  await question.waitFor();
  await ann.keyboard.press('Escape');
  // The first attempt to save is refused. The question must then stay open with an alert, and Mail
  // must stay the current page, so that nothing is lost and the same button can be pressed again.
  await service.fault({ method: 'POST', path: `${GATEWAY}drafts`, status: 503, times: 1 });
  await press(ann, 'Save draft');
  await question.getByRole('alert').waitFor();
  expect(await menu(ann, 'Mail').getAttribute('aria-current')).toBeTruthy();
  await press(ann, 'Save draft');
  await ann.getByRole('list', { name: 'Conversation list' }).waitFor();
  // One request is the refused save, the other its repetition.
  expect((await seen(service, 'POST', 'drafts')).length).toBe(2);

  await menu(ann, 'Mail').click();
  await folder(ann, 'Drafts').click();
  await list(ann, 'Drafts').getByText('4 messages').waitFor();
});

test('a typed mail holds a reload and a sign-out, and outlives a session that expires', async ({
  newProfile,
  service,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  const questions: string[] = [];
  // Dismissing a beforeunload question cancels the reload. The types are collected so that the end
  // of the test can tell whether the browser has asked again.
  ann.on('dialog', (dialog) => {
    questions.push(dialog.type());
    void dialog.dismiss();
  });
  await write(ann, { To: 'pat@example.test', Message: 'Half a thought' });
  // The reload is started from within the page, since page.reload would wait for a load that the
  // dismissed question prevents.
  await ann.evaluate(() => location.reload());
  await expect.poll(() => questions).toEqual(['beforeunload']);
  const file = { name: 'list.txt', mimeType: '', buffer: Buffer.from('1') };
  await ann.locator('input[type=file]').setInputFiles(file);
  await composer(ann).getByText('list.txt · 1 KB').waitFor();

  // The session ends on the very request that should send the mail, so the text has to outlive the
  // way through the login form.
  await service.fault({ method: 'POST', path: `${GATEWAY}messages`, status: 401, times: 1 });
  await press(ann, 'Send');
  await loginForm(ann).waitFor();
  await signIn(ann, 'ann');
  await menu(ann, 'Mail').click();
  await mails(ann).first().waitFor();
  await press(ann, 'Compose');
  expect(await writing(ann, 'Message').inputValue()).toBe('Half a thought');
  // It must not go out without the file, which is gone with the page.
  await composer(ann).getByText('list.txt · not loaded').waitFor();
  await shows(ann, 'Some attachments could not be loaded. Attach them again or delete them.');
  expect(await button(ann, 'Send').isDisabled()).toBe(true);
  // Attaching the file again takes the place of the entry that was not loaded, and Send becomes
  // available.
  await ann.locator('input[type=file]').setInputFiles(file);
  await expect.poll(() => button(ann, 'Send').isDisabled()).toBe(false);

  await logOut(ann);
  const losses = ann.getByRole('dialog').getByRole('listitem');
  // The dialog lists what would be lost. 'Stay' must leave everything as it was; only 'Log out
  // anyway' gives the mail up.
  await expect.poll(() => losses.allInnerTexts()).toEqual(['A mail that is not sent']);
  await press(ann, 'Stay');
  await press(ann, 'Log out');
  await press(ann, 'Log out anyway');
  await loginForm(ann).waitFor();
  await signIn(ann, 'ann');
  await menu(ann, 'Mail').click();
  await mails(ann).first().waitFor();
  await press(ann, 'Compose');
  // The mail that was given up must not return after the next sign-in. The count is still 1, from
  // the reload at the start, so signing out raised no question of the browser's own.
  expect([await writing(ann, 'Message').inputValue(), questions.length]).toEqual(['', 1]);
});

test('what was saved or given up does not come back with the next mail', async ({ newProfile, service }) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await write(ann, { Message: 'One' });
  // The first round saves 'One' and types 'Two'; the second drops 'Two' and types 'Three', which
  // is dropped at the end. One draft must therefore reach the service, with the text 'One'.
  for (const [answer, next] of [
    ['Save draft', 'Two'],
    ["Don't save", 'Three'],
  ] as const) {
    await press(ann, 'Compose');
    await press(ann, answer);
    await expect.poll(() => writing(ann, 'Message').inputValue()).toBe('');
    // Compose over an open mail has to end in an empty form with the focus in To, ready for the
    // next mail.
    await expect.poll(() => writing(ann, 'To').evaluate((field) => field === document.activeElement)).toBe(true);
    await writing(ann, 'Message').fill(next);
  }
  expect((await seen(service, 'POST', 'drafts')).map(({ body }) => body)).toMatchObject([{ text: 'One' }]);
  await folder(ann, 'Sent').click();
  await press(ann, "Don't save");
  await list(ann, 'Sent').waitFor();
  expect(await composer(ann).count()).toBe(0);
});

test('an answer keeps its text and its space for as long as the user wants to go on', async ({ newProfile }) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await press(ann, 'Reply all');
  await writing(ann, 'Message').fill('Dear Mara');
  // An answer belongs to the space of its mail, so a change of space has to ask first.
  await chooseInSwitcher(ann, 'Blue Lab');
  await shows(ann, 'Discard these changes?');
  await press(ann, 'Keep editing');
  // Going back in the history is held up in the same way: address, text and space must all be as
  // before.
  await ann.evaluate(() => history.back());
  await press(ann, 'Keep editing');
  expect(new URL(ann.url()).pathname).toBe('/mail');
  expect([await writing(ann, 'Message').inputValue(), await switcher(ann).innerText()]).toEqual(['Dear Mara', 'Acme']);

  await composer(ann, 'Reply all').getByRole('button', { name: 'Cancel' }).last().click();
  await press(ann, "Don't save");
  await reader(ann, 'Map tiles stay grey in the valley').waitFor();
  // The focus must return to the button that opened the composer, so that the keyboard goes on
  // from the same place.
  await expect.poll(() => button(ann, 'Reply all').evaluate((opener) => opener === document.activeElement)).toBe(true);
  expect(await mails(ann).count()).toBe(30);
});
