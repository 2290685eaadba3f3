/*
 * Follows one forwarding rule through its life: created in the dialog, switched off, and deleted
 * at the second attempt. Whether it worked is not read from the rule itself but from the target
 * mailbox at the end. One matching mail is sent while the rule is on and one while it is off, and
 * just the first may have arrived.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { press, shows } from '../support/steps';
import { mailboxRow, manageMailboxes } from './mailboxSteps';
import { GATEWAY, list, mail, openMail, SUPPORT, seen, sidebar } from './mailSteps';

test('a rule forwards what it matches for as long as it is on', async ({ newProfile, service }) => {
  const ann = await manageMailboxes(await openMail(await newProfile({ user: 'ann' })));
  await mailboxRow(ann, SUPPORT).getByRole('button', { name: 'Rules' }).click();
  await ann.getByText(/Sender Is “warnings@avalanche\.test”/).waitFor();
  await press(ann, 'New rule');
  const editor = ann.getByRole('dialog', { name: 'Create mail rule' });
  const save = editor.getByRole('button', { name: 'New rule' });
  const fill = (name: string, text: string) => editor.getByRole('textbox', { name, exact: true }).fill(text);
  // What was emptied again is nothing to ask about.
  for (const name of ['Lost things', '']) await fill('Name', name);
  await ann.mouse.click(5, 5);
  await editor.waitFor({ state: 'detached' });
  await press(ann, 'New rule');
  await fill('Name', 'Lost things');
  await fill('Sender 1', 'lost@');
  await fill('Forward to fixed addresses 1', 'a@x.test, b@x.test');
  // One field takes one address, so the form itself refuses two joined by a comma. A single wrong
  // word passes the form, and it is the service that turns it down below.
  expect(await save.isDisabled()).toBe(true);

  // A press beside the form asks first, and the service’s word stands in it.
  await ann.mouse.click(5, 5);
  await press(ann, 'Stay');
  await fill('Forward to fixed addresses 1', 'nonsense');
  await save.click();
  await editor.getByText('This is not an e-mail address: nonsense').waitFor();
  await fill('Forward to fixed addresses 1', 'alerts@agents.acme.test');
  await save.click();
  await editor.waitFor({ state: 'detached' });
  // Two rules were there before, and the count is back at two after the deletion.
  await shows(ann, '3 rules');

  const from = 'lost@example.test';
  await service.mail({ to: SUPPORT, from, subject: 'A red hat' });
  const rule = ann.getByRole('listitem').filter({ hasText: 'Lost things' });
  await rule.getByRole('switch', { name: 'Disable rule' }).click();
  // The switch is named after what a press would do, so this name shows that the rule is off. The
  // second mail must not be sent earlier, or it might still be forwarded.
  await rule.getByRole('switch', { name: 'Enable rule' }).waitFor();
  expect((await seen(service, 'PATCH', 'agent-mailboxes/')).map(({ body }) => body)).toEqual([{ enabled: false }]);
  await service.mail({ to: SUPPORT, from, subject: 'A blue hat' });

  await rule.getByRole('button', { name: 'Delete' }).click();
  // The first deletion fails and the rule has to stay in the list, since the next step presses its
  // button again.
  await service.fault({ method: 'DELETE', path: GATEWAY, status: 503, times: 1 });
  await ann.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await ann.getByRole('alert').waitFor();
  await rule.getByRole('button', { name: 'Delete' }).click();
  await ann.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await shows(ann, '2 rules');

  await press(ann, 'Back');
  await mailboxRow(ann, 'alerts@agents.acme.test').getByRole('button', { name: 'Switch to this mailbox' }).click();
  // Exactly one message: the red hat was forwarded, the blue one was not.
  await list(ann, 'Inbox').getByText('1 message').waitFor();
  await mail(ann, 'A red hat').waitFor();
  await sidebar(ann).getByText('alerts@agents.acme.test').first().waitFor();
});
