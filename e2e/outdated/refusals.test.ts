// Two windows show the same thing, and one of them changes it. What the other one offers is refused then.
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { composer, writing } from '../mail/composeSteps';
import { folder, mails, openMail, readerBody } from '../mail/mailSteps';
import { openMine, openReviews, row } from '../market/steps';
import { openTask } from '../summary/detailSteps';
import { test } from '../support/journey';
import { button, field, press, shows } from '../support/steps';

/**
 * Without a text the field is left alone, and whatever it still holds is sent.
 */
const giveFeedback = async (page: Page, text?: string) => {
  await press(page, 'Regenerate');
  if (text) await field(page, 'Feedback').fill(text);
  await press(page, 'Apply feedback');
};

async function openDraft(page: Page, text: string): Promise<Page> {
  await openMail(page);
  await folder(page, 'Drafts').click();
  await mails(page).filter({ hasText: text }).click();
  await readerBody(page).waitFor();
  return page;
}

async function saveDraft(page: Page, text: string): Promise<void> {
  await press(page, 'Edit draft');
  await writing(page, 'Message').fill(text);
  await press(page, 'Save');
  // The composer closes only when the save went through, so the other window can count on the new
  // text from here on.
  await composer(page, 'Edit draft').waitFor({ state: 'detached' });
}

test('feedback on a summary that was renewed elsewhere is kept, and accepted with the next press', async ({
  newProfile,
}) => {
  const [ann, other] = [await newProfile({ user: 'ann' }), await newProfile({ user: 'ann' })];
  // Both windows must show the summary before either changes it, or ann would start from the
  // renewed one and nothing would be refused.
  await Promise.all([ann, other].map((page) => openTask(page, 'Launch status')));
  await giveFeedback(other, 'shorter');
  await shows(other, 'Version 2');

  await giveFeedback(ann, 'The store first');
  await shows(ann, 'The content has changed meanwhile. Please refresh.');
  // The refusal brings the new version into the window by itself, so the next press is based on
  // version 2 and makes version 3.
  await shows(ann, 'Version 2');
  await giveFeedback(ann);
  await shows(ann, 'Version 3');
});

test.for(['What is new', 'Invoice'])(
  'the draft “%s”, changed elsewhere, shows its new text, and nothing goes out unseen',
  async (draft, { newProfile }) => {
    // The profiles are made one after the other, and only the opening of the draft runs side by
    // side.
    const [ann, other] = await Promise.all(
      [await newProfile({ user: 'ann' }), await newProfile({ user: 'ann' })].map((page) => openDraft(page, draft)),
    );
    if (!ann || !other) throw new Error('No windows');
    await saveDraft(other, 'Second text');
    // This window still shows the old text, so sending is refused and the changed text appears
    // instead.
    await press(ann, 'Send draft');
    await ann.getByText(/This draft (has|was) changed/).waitFor();
    await expect.poll(() => readerBody(ann).textContent()).toBe('Second text');

    // The place is 0 and then 1: the second round presses the second Refresh button, so the one
    // from the first round is still there.
    for (const [place, text] of ['Third text', 'Fourth text'].entries()) {
      await saveDraft(other, text);
      await button(ann, 'Refresh').nth(place).click();
      await expect.poll(() => readerBody(ann).textContent()).toBe(text);
    }
  },
);

test('a draft that was changed elsewhere while it is edited is saved with the second press', async ({ newProfile }) => {
  const ann = await openDraft(await newProfile({ user: 'ann' }), 'Invoice');
  const other = await openDraft(await newProfile({ user: 'ann' }), 'Invoice');
  await press(ann, 'Edit draft');
  // Typed before the other window saves, so the form is based on a draft that is out of date by
  // the time it is saved.
  await writing(ann, 'Message').fill('My own text');
  await saveDraft(other, 'Another text');
  await press(ann, 'Save');
  await composer(ann, 'Edit draft').getByRole('alert').waitFor();
  // The refused save leaves the form open with its text. The second press then replaces what the
  // other window saved.
  expect(await writing(ann, 'Message').inputValue()).toBe('My own text');
  await press(ann, 'Save');
  await expect.poll(() => readerBody(ann).textContent()).toBe('My own text');
});

test('a request that was decided elsewhere says so, and so does its row', async ({ newProfile }) => {
  const ann = await openReviews(await newProfile({ user: 'ann' }));
  const bo = await openReviews(await newProfile({ user: 'bo' }));
  // The details are open and the reason is written before bo decides, so ann's window still offers
  // a request that is no longer open.
  await button(ann, 'SQL explain').click();
  const detail = ann.getByRole('dialog', { name: 'SQL explain' });
  await detail.getByRole('button', { name: 'Reject' }).click();
  const reason = ann.getByRole('dialog').getByRole('textbox');
  await reason.fill('Too slow');
  await press(bo, 'Approve SQL explain');
  await row(bo, 'SQL explain').waitFor({ state: 'detached' });

  // The reason is asked for in a dialog on top of the details, so the last dialog is the one to
  // confirm.
  await ann.getByRole('dialog').last().getByRole('button', { name: 'Reject' }).click();
  await ann.getByText('This request has already been decided.').first().waitFor();
  await row(ann, 'SQL explain').waitFor({ state: 'detached' });
  // The row goes, but the dialog stays, so the written reason isn't lost.
  expect(await reason.inputValue()).toBe('Too slow');
});

test('an edit of a skill that was deleted elsewhere takes its row away, and leaves the form', async ({
  newProfile,
}) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'skills');
  const other = await openMine(await newProfile({ user: 'ann' }), 'skills');
  await press(ann, 'Edit meeting-notes');
  const name = ann.getByRole('textbox', { name: 'Display Name' });
  await name.fill('Minutes');
  // Deleted while ann's form is open with a changed name, so that her save meets a skill that is
  // gone.
  await press(other, 'Delete meeting-notes');
  await other.getByRole('dialog').getByRole('button', { name: 'Delete', exact: true }).click();
  await row(other, 'meeting-notes').waitFor({ state: 'detached' });

  await ann.getByRole('dialog').getByRole('button', { name: 'Save draft', exact: true }).click();
  await row(ann, 'meeting-notes').waitFor({ state: 'detached' });
  // Read from the form after the row has gone: what was typed can still be copied out.
  expect(await name.inputValue()).toBe('Minutes');
});
