/*
 * Summaries with several participants are followed from invitation to report, with a browser for
 * each person whose view matters and plain service calls for the rest. In the first test the order
 * of answers counts: Bo hands in, Chen declines, and the team's text appears once Ann has handed
 * in too. The second test stays with one invited person who chooses the sources to share. What
 * they chose is compared with the body that reaches the service.
 */
import { SAMPLE_GROUPS } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, field, heading, press, shows } from '../support/steps';
import { asUser, openTask, sentTo } from './detailSteps';
import { list } from './listSteps';

test('a team writes, changes and hands in its reports', async ({ newProfile, service }) => {
  // The invited sample people are kept from answering, so that the answers come from the steps
  // below.
  await service.summary({ samplePeopleAnswer: false });
  // `orderSummary` won't do here: with participants it takes the Design chat, and this summary is
  // about the chat of everyone.
  const { task_id } = await asUser<{ task_id: number }>(service, 'ann', 'POST', 'summaries', {
    title: 'All hands',
    topic: 'All hands',
    summary_mode: 2,
    sources: [{ source_type: 1, source_id: SAMPLE_GROUPS.everyone }],
    participants: ['ann', 'bo', 'chen'].map((user_id) => ({ user_id })),
  });

  const bo = await newProfile({ user: 'bo' });
  await openTask(bo, 'All hands');
  await bo.locator('main').getByRole('status').getByRole('button', { name: 'Accept' }).click();
  await shows(bo, 'Accepted');
  const draft = bo.getByRole('article').filter({ hasText: 'Me (pending submission)' });
  await draft.getByRole('button', { name: 'Edit' }).click();
  // The first `[1]` is a marker, the second is part of code. Only the code's brackets are left in
  // the text Ann sees later.
  await field(bo, 'Edit summary content...').fill('All is well [1]. See `notes[1]`.');
  // Counts how often the summary itself was fetched; paths that go on after the id don't count.
  const loads = async () => (await sentTo(service, 'GET', `summaries/${task_id}`)).length;
  const loadsBefore = await loads();
  // A broken stream makes the page fetch the summary again. Waiting for the count to rise ensures
  // that the field is read after a new load was asked for, when a careless refresh could have
  // replaced the unsaved text.
  await service.summary({ errorOnStreams: { task_id, scope: 'team' } });
  await expect.poll(loads).toBeGreaterThan(loadsBefore);
  expect(await field(bo, 'Edit summary content...').inputValue()).toBe('All is well [1]. See `notes[1]`.');
  await press(bo, 'Save');
  await shows(bo, 'Saved');
  await draft.getByRole('button', { name: 'Submit my summary' }).click();
  await shows(bo, 'Submitted');

  // Nothing of Chen's own page is tested, so the refusal needs no browser.
  await asUser(service, 'chen', 'POST', `summaries/${task_id}/respond`, { action: 'reject' });
  const ann = await newProfile({ user: 'ann' });
  await openTask(ann, 'All hands');
  await button(ann, 'Submit my summary').first().waitFor();
  // The team's text waits for Ann, who is told so, and so does Bo.
  expect(await ann.getByText(/^(Generating|Waiting for) team summary/).count()).toBe(0);
  await openTask(bo, 'All hands');
  await shows(bo, 'Waiting for team summary');
  // The last report outstanding: with Chen out, Bo's and Ann's make the two submitted.
  await button(ann, 'Submit my summary').first().click();
  await shows(ann, '2 submitted');
  await ann.getByText('陈晨 · Participation declined').waitFor();
  await shows(ann, 'All is well. See notes[1].');
  // The team's text cites people as well as messages; this marker leads to Bo's report.
  await button(ann, '[P2]').first().click();
  await ann.getByRole('dialog', { name: 'Member: Bo Berg' }).waitFor();
  await ann.keyboard.press('Escape');
  await press(ann, 'Add member');
  // The candidates load after the dialog opens. Once one is there, the absence of "Helper" on the
  // next line means something.
  await expect.poll(() => ann.getByRole('dialog').getByRole('checkbox').allTextContents()).toContain('李明');
  expect(await ann.getByRole('dialog').getByText('Helper').count()).toBe(0);
  await ann.getByRole('checkbox', { name: '李明' }).click();
  await press(ann, 'OK');
  await shows(ann, 'Member added');
  await ann.getByText('李明 · Waiting to submit...').waitFor();
});

test('an invited person says which chats they bring along', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await openTask(ann, 'Weekly report');
  await press(ann, 'View confirmation status');
  await press(ann, 'Back');
  await list(ann).waitFor();

  await press(ann, 'View confirmation status');
  await press(ann, 'Remove Design');
  // Design was the one source given, and a confirmation without sources isn't possible.
  expect(await button(ann, 'Confirm and submit').isDisabled()).toBe(true);
  await press(ann, 'Add source');
  await field(ann, 'Source ID').fill(SAMPLE_GROUPS.launch);
  await press(ann, 'Add');
  // A look elsewhere doesn't bring back what the user has taken away.
  await press(ann, 'Back');
  await press(ann, 'View confirmation status');
  await press(ann, 'Confirm and submit');
  await shows(ann, 'Participation confirmed');
  expect(await sentTo(service, 'POST', 'summaries/3/confirm')).toEqual([
    { sources: [{ source_type: 1, source_id: SAMPLE_GROUPS.launch }] },
  ]);
  await ann.getByText(/^You have been invited/).waitFor({ state: 'detached' });

  // Entered by its address and after the confirmation, the page still has a way back, to the
  // summary it belongs to.
  await ann.goto('/summary/confirm?taskId=3');
  await press(ann, 'Back');
  await heading(ann, 'Weekly report').waitFor();
});
