/*
 * Journeys through what can be done with messages in an open conversation: folding, replying,
 * recalling, selecting several, sending early, and leaving with unsent files. Most prepare
 * messages through the service, act in the browser as one member, and let another member or a
 * fault interfere at a chosen moment. Since messages reach the page asynchronously, steps wait for
 * a visible sign or a sequence number before going on. Typing often goes to the page and not to a
 * field, which makes the focus part of what is checked.
 */
import { expect } from 'vitest';
import { distanceToEnd, field, holdRequests, log, message, open, row, send, seqOf, start } from '../chat/steps';
import { test } from '../support/journey';
import { chooseInSwitcher, mainWindow, press } from '../support/steps';
import { chooseInMenu, dropFile, highlighted, quote, quoting, replyBar, SHOWCASE, sayInShowcase } from './viewSteps';

test('a burst of bot replies folds into one card, which opens for a quote of one of them', async ({
  newProfile,
  service,
}) => {
  const sam = await start(await newProfile({ user: 'sam' }));
  await open(sam, 'Showcase');
  await send(sam, 'here I am');
  await message(sam, 'here I am').waitFor();
  const asked = await sayInShowcase(service, 'sam', '@Helper count these', { mention: { uids: ['helper'] } });

  const card = log(sam).locator('.vz-fold').last();
  // Waits for the drawn formula before measuring, because it can change the height of the card.
  // The list has to be at its end after that too.
  await card.locator('.katex').waitFor();
  expect(await card.getByRole('article').count()).toBe(1);
  await expect.poll(() => distanceToEnd(sam)).toBeLessThan(2);

  await card.getByRole('button', { name: 'Expand 3 discussions' }).click();
  const second = message(sam, 'Counting words…').last();
  await chooseInMenu(second, 'React');
  await sam.getByRole('dialog', { name: 'React' }).getByRole('button').first().click();
  await second.getByRole('button', { pressed: true }).waitFor();
  // Folded again on purpose: the reply is no longer drawn, so the click on its quote has to open
  // the card by itself before it can highlight anything.
  await card.getByRole('button', { name: 'Collapse 3 discussions' }).click();
  await second.waitFor({ state: 'detached' });

  // The replies follow the question directly, so with the question at 10 they are 11, 12 and 13,
  // and adding 2 gives the second. Only the sequence number differs from the question.
  const quoted = { ...asked, message_seq: asked.message_seq + 2 };
  await sayInShowcase(service, 'sam', 'what was that?', quoting(quoted, 'Counting words…'));
  await quote(sam, 'Counting words…').click();
  await highlighted(sam).getByText('Counting words…').waitFor();
  await card.getByRole('button', { name: 'Collapse 3 discussions' }).waitFor();
});

test('replying mentions the sender until one thinks better of it, and a recalled message comes back with its mention', async ({
  newProfile,
  service,
}) => {
  await sayInShowcase(service, 'helper', 'up to here');
  await sayInShowcase(service, 'tess', 'who has the key?');
  const sam = await start(await newProfile({ user: 'sam' }));
  await open(sam, 'Showcase');

  const mentions = field(sam).locator('[data-type=mention]');
  await chooseInMenu(message(sam, 'up to here'), 'Reply');
  await mentions.waitFor();
  // Leaves the conversation and returns. The reply must survive this, or there would be no Cancel
  // to press; cancelling then takes the mention out of the field as well.
  await open(sam, 'Packing list');
  await open(sam, 'Showcase');
  await replyBar(sam).getByRole('button', { name: 'Cancel' }).click();
  await mentions.waitFor({ state: 'detached' });
  await chooseInMenu(message(sam, 'up to here'), 'Reply');

  // A reply to Helper is still under way here. Choosing another message has to replace both the
  // target and the mention, for the text restored further down names Tess Vale alone.
  await message(sam, 'who has the key?').getByRole('group').first().press('Shift+F10');
  // Enter acts on the focused item, so the menu opened by the keyboard must have put the focus on
  // Reply first.
  await sam.getByRole('menuitem', { name: 'Reply' }).and(sam.locator(':focus')).waitFor();
  await sam.keyboard.press('Enter');
  await replyBar(sam).getByText('who has the key?').waitFor();
  await sam.keyboard.type('I do');
  await sam.keyboard.press('Enter');
  const answer = log(sam).getByRole('article').filter({ hasText: 'I do' }).last();
  await answer.getByText('who has the key?').waitFor();
  await replyBar(sam).waitFor({ state: 'detached' });

  // The sequence number shows that the service has accepted the message; before that there is
  // nothing to recall.
  await expect.poll(() => seqOf(answer)).not.toBeNull();
  await chooseInMenu(answer, 'Recall');
  await field(sam).and(sam.locator(':focus')).waitFor();
  await log(sam).getByRole('button', { name: 'Re-edit' }).last().click();
  await mentions.filter({ hasText: 'Tess Vale' }).waitFor();
  expect(await field(sam).innerText()).toBe('@Tess Vale I do');
  await replyBar(sam).getByText('who has the key?').waitFor();

  // Beside what the field holds by then, it answers nothing.
  await replyBar(sam).getByRole('button', { name: 'Cancel' }).click();
  // The field still holds the restored text, since this Cancel removed only the reply bar. The
  // second Re-edit adds its text behind it, with nothing in between, and doesn't bring the reply
  // back.
  await log(sam).getByRole('button', { name: 'Re-edit' }).last().click();
  await expect.poll(() => field(sam).innerText()).toBe('@Tess Vale I do@Tess Vale I do');
  expect(await replyBar(sam).count()).toBe(0);
});

test('an answer to a message that was recalled meanwhile says so', async ({ newProfile, service }) => {
  const { message_id } = await sayInShowcase(service, 'tess', 'forget it');
  const sam = await start(await newProfile({ user: 'sam' }));
  await open(sam, 'Showcase');
  await chooseInMenu(message(sam, 'forget it'), 'Reply');
  await replyBar(sam).getByText('forget it').waitFor();
  // The parameters go into the address, where every value is a string, hence the conversion of the
  // id.
  const recall = new URLSearchParams({
    message_id: String(message_id),
    channel_id: SHOWCASE.channel_id,
    channel_type: '2',
  });
  await service.call(await service.signIn('tess'), 'POST', `message/revoke?${recall}`);
  // Sam's page must know of the recall before the answer is written. The reply stays open all the
  // same, and the sent answer quotes a placeholder in place of the text.
  await log(sam).getByText('Tess Vale recalled a message').waitFor();
  await sam.keyboard.type('I will');
  await sam.keyboard.press('Enter');
  await log(sam).getByRole('button', { name: 'Tess Vale [Recalled message]' }).waitFor();
});

test('ticked messages are deleted after a question, and stay ticked when that fails', async ({
  newProfile,
  service,
}) => {
  for (const text of ['first', 'second', 'third']) await sayInShowcase(service, 'sam', text);
  const sam = await start(await newProfile({ user: 'sam' }));
  // A page in the same browser context shares sam's session, so it shows whether the deletion
  // reaches his other tab.
  const secondTab = await start(await sam.context().newPage());
  for (const tab of [secondTab, sam]) await open(tab, 'Showcase');
  // A draft from before the selection. The field disappears while messages are being ticked and
  // has to come back with this text and the focus.
  await field(sam).fill('kept meanwhile');
  await chooseInMenu(message(sam, 'first'), 'Multi-select');
  await message(sam, 'third').getByRole('checkbox').click();
  await sam.getByText('2 messages selected').waitFor();
  expect(await field(sam).count()).toBe(0);

  await service.fault({ method: 'DELETE', path: 'message', status: 503, times: 1 });
  await press(sam, 'Delete');
  await press(sam, 'Confirm');
  await sam.getByText('Failed to delete. Please try again.').waitFor();
  // Pressed without Delete before it: after the failure the question is still open and the two
  // messages are still ticked.
  await press(sam, 'Confirm');
  for (const tab of [sam, secondTab]) {
    await message(tab, 'third').waitFor({ state: 'detached' });
    // With the third message gone, the preview in the list of conversations falls back to the
    // second, in both tabs.
    await row(tab, 'Showcase').getByText('second').waitFor();
  }
  expect([await message(sam, 'first').count(), await message(sam, 'second').count()]).toEqual([0, 1]);
  await expect.poll(() => field(sam).innerText()).toBe('kept meanwhile');
  await field(sam).and(sam.locator(':focus')).waitFor();
});

test('the keyboard stays in multi-select mode, and Escape ends it', async ({ newProfile, service }) => {
  await sayInShowcase(service, 'sam', 'tick me');
  const sam = await start(await newProfile({ user: 'sam' }));
  await open(sam, 'Showcase');
  await chooseInMenu(message(sam, 'tick me'), 'Multi-select');
  // Entering the mode moves the focus to the checkbox of the message, from where Escape leads back
  // to the field.
  await message(sam, 'tick me').locator('[role=checkbox]:focus').waitFor();
  await sam.keyboard.press('Escape');
  await field(sam).and(sam.locator(':focus')).waitFor();
});

test('what is sent before the unread messages have loaded stays in view', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  // Held before the conversation opens, so that the message is sent while the earlier ones are
  // still loading.
  const release = await holdRequests(ann, '**/message/channel/sync');
  await row(ann, 'Design').click();
  await send(ann, 'early');
  await expect.poll(() => seqOf(message(ann, 'early'))).not.toBeNull();
  // Proves that loading is still going on although the message already has its number.
  await ann.getByRole('status', { name: 'Messages' }).waitFor();
  release();
  // The list is no longer busy once the held messages are in. They are added around the sent one,
  // which must not push it out of view.
  await log(ann).and(ann.locator('[aria-busy=false]')).waitFor();
  await expect.poll(() => distanceToEnd(ann)).toBeLessThan(2);
  await message(ann, 'early').waitFor();
});

test('another menu or space takes no unsent attachment unasked', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const question = ann.getByRole('dialog', { name: 'Unsent attachments' });
  await open(ann, 'Launch');
  await dropFile(log(ann), 'plan.pdf');
  await ann.getByText('plan.pdf').waitFor();
  await press(ann, 'Contacts');
  await question.getByRole('button', { name: 'Cancel' }).click();
  // The question comes up again here, which shows that Cancel kept the attachment and the place.
  // Only the explicit answer lets the switch happen.
  await chooseInSwitcher(ann, 'Blue Lab');
  await question.getByRole('button', { name: 'Switch anyway' }).click();
  await mainWindow(ann).waitFor();
});

test('a disbanded group offers nothing that would write, and refuses a dropped file aloud', async ({
  newProfile,
  service,
}) => {
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  await send(tess, 'oops');
  await expect.poll(() => seqOf(message(tess, 'oops'))).not.toBeNull();
  await chooseInMenu(message(tess, 'oops'), 'Recall');
  const reedit = log(tess).getByRole('button', { name: 'Re-edit' });
  // Has to be seen first, or the count of zero after the disbanding could mean that it was never
  // drawn.
  await reedit.waitFor();
  // Done by sam through the service while tess has the group open, so her page has to learn of it
  // by itself.
  await service.call(await service.signIn('sam'), 'DELETE', `groups/${SHOWCASE.channel_id}/disband`);
  const notice = 'This group has been disbanded. You can no longer send messages.';
  await tess.getByRole('status').getByText(notice).waitFor();
  expect([await field(tess).count(), await reedit.count()]).toEqual([0, 0]);

  await dropFile(log(tess), 'late.pdf');
  // The same words as in the standing notice, but now as an alert: the dropped file is answered
  // and not silently ignored.
  await tess.getByRole('alert').getByText(notice).waitFor();
});
