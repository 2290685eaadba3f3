/*
 * Takes Agent mailboxes through creation, connection to a bot, a change of what the bot may do,
 * disconnection and deletion. The tests reach the list through openMail and manageMailboxes and
 * then work on rows found by address. What the page shows is compared with the requests that the
 * service saw, so that a change made without the owner's consent would be noticed.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { field as chatField, open } from '../chat/steps';
import { test } from '../support/journey';
import { field, menu, press, shows } from '../support/steps';
import { mailboxRow, manageMailboxes } from './mailboxSteps';
import { GATEWAY, openMail, SUPPORT, seen, sidebar } from './mailSteps';

const ALERTS = 'alerts@agents.acme.test';

test('a new mailbox comes with the prompt that connects a bot', async ({ newProfile, service }) => {
  // The last check reads the clipboard from within the page, which needs these permissions.
  const profile = { user: 'ann', permissions: ['clipboard-read', 'clipboard-write'] };
  const ann = await manageMailboxes(await openMail(await newProfile(profile)));
  // 'abc' is too short with 3 characters; 'admin' has exactly 5, passes that rule and is refused
  // for the name itself.
  for (const [name, text] of [
    ['abc', 'Mailbox name must be at least 5 characters.'],
    ['admin', 'This mailbox name is unavailable. Check the format or choose another name.'],
  ] as const) {
    await field(ann, 'Mailbox name').fill(name);
    await shows(ann, text);
  }
  // The cursor moves between 'r' and 's', so typing 'DER' gives 'OrDERs', sent as 'orders'. If
  // lowering the case threw the cursor to the end after each key, the result would be 'ordser'.
  await field(ann, 'Mailbox name').fill('Ors');
  await ann.keyboard.press('ArrowLeft');
  await ann.keyboard.type('DER');
  await ann.keyboard.press('Enter');
  const dialog = ann.getByRole('dialog', { name: 'Connect an Agent' });
  await dialog.getByText('Mailbox address: orders@agents.acme.test').waitFor();
  // The page sends only the part before the @; the list also proves that Enter created one
  // mailbox, not two.
  expect((await seen(service, 'POST', 'agent-mailboxes')).map(({ body }) => body)).toEqual([{ localpart: 'orders' }]);
  await dialog.getByRole('radio', { name: 'zuno-cli' }).check();
  await dialog.getByRole('button', { name: 'Copy prompt' }).click();
  await dialog.getByRole('button', { name: 'Prompt copied' }).waitFor();
  expect(await ann.evaluate(() => navigator.clipboard.readText())).toContain(
    `zuno-cli --space ${SAMPLE_SPACES.acme} mail auth login --mailbox orders@agents.acme.test`,
  );
  await dialog.getByRole('button', { name: 'Close' }).click();
  await ann.getByText(/; 3 created\./).waitFor();
  // With the third mailbox created, no further name can be entered.
  expect(await field(ann, 'Mailbox name').isDisabled()).toBe(true);
});

test('the bot that gets the prompt is connected once its owner agrees', async ({ newProfile, service }) => {
  // The message gives ann a conversation with the bot, which is opened below to hand over the
  // prompt.
  const payload = { type: 1, content: 'Anything for me?' };
  await service.message({ from: 'helper', channel_id: 'ann', channel_type: 1, payload });
  const ann = await manageMailboxes(await openMail(await newProfile({ user: 'ann' })));
  await mailboxRow(ann, ALERTS).getByRole('button', { name: 'Connect Agent' }).click();
  const prompt = await ann.getByRole('dialog').locator('pre').innerText();
  await ann.keyboard.press('Escape');
  await menu(ann, 'Chats').click();
  await open(ann, 'Helper');
  await chatField(ann).fill(prompt);
  await ann.keyboard.press('Enter');

  // The wait for the new page begins before the click on the link that opens it.
  const opened = ann.context().waitForEvent('page');
  await ann.getByRole('link', { name: /mail\/authorize/ }).click();
  const approval = await opened;
  await approval.getByRole('radio', { name: 'Require confirmation before every send' }).check();
  // The prompt was made for one mailbox, so the approval page must offer that one alone.
  expect(await approval.getByRole('radiogroup', { name: 'Choose a mailbox' }).getByRole('radio').count()).toBe(1);
  // The code must be gone from the address once the page is shown, and the approval has to work
  // without it there.
  expect(new URL(approval.url()).searchParams.has('code')).toBe(false);
  await press(approval, 'Authorize');
  await shows(approval, 'Mailbox connected');
  await shows(approval, ALERTS);

  await menu(ann, 'Mail').click();
  await manageMailboxes(ann);
  await mailboxRow(ann, ALERTS).getByText('Connected to Helper').waitFor();
  const mode = mailboxRow(ann, ALERTS).getByRole('combobox', { name: 'Outbound mode' });
  // The choice made on the approval page must arrive here as the mode of the mailbox.
  expect(await mode.inputValue()).toBe('manual_confirmation');
});

test('what a bot may do changes only with the owner’s word, and the sidebar follows', async ({
  newProfile,
  service,
}) => {
  const ann = await manageMailboxes(await openMail(await newProfile({ user: 'ann' })));
  const support = mailboxRow(ann, SUPPORT);
  const mode = support.getByRole('combobox', { name: 'Outbound mode' });
  const question = ann.getByRole('dialog', { name: 'Enable automatic send?' });
  // Choosing the mode only raises the question. Enter must fall on the answer that changes
  // nothing: the old value returns and no PATCH is sent.
  await mode.selectOption('Automatic send');
  await question.waitFor();
  await ann.keyboard.press('Enter');
  await question.waitFor({ state: 'detached' });
  expect([await mode.inputValue(), await seen(service, 'PATCH', 'agent-mailboxes/')]).toEqual([
    'manual_confirmation',
    [],
  ]);
  await mode.selectOption('Automatic send');
  await question.getByRole('button', { name: 'Enable automatic send' }).click();
  await expect.poll(() => mode.inputValue()).toBe('automatic_send');

  await support.getByRole('button', { name: 'Disconnect' }).click();
  // The fault is met by the confirmation below. After the refusal the alert stands in the list,
  // and the row still offers 'Disconnect' for a second attempt.
  await service.fault({ method: 'DELETE', path: `${GATEWAY}agent-mailboxes/`, status: 503, times: 1 });
  await ann.getByRole('dialog').getByRole('button', { name: 'Disconnect' }).click();
  await ann.getByRole('region', { name: 'Agent mailboxes' }).getByRole('alert').waitFor();
  await support.getByRole('button', { name: 'Disconnect' }).click();
  await ann.getByRole('dialog').getByRole('button', { name: 'Disconnect' }).click();
  await support.getByRole('button', { name: 'Connect Agent' }).waitFor();
  // The sidebar must follow without a reload of the page.
  await sidebar(ann).getByText(`${SUPPORT} · Agent not connected`).waitFor();

  await mailboxRow(ann, ALERTS).getByRole('button', { name: 'Delete mailbox' }).click();
  await ann.getByRole('dialog').getByRole('button', { name: 'Delete mailbox' }).click();
  // Two mailboxes were there at the start, SUPPORT and ALERTS; with ALERTS deleted the count is 1.
  await shows(ann, '1 mailbox');
});
