/*
 * Edits the result of a summary and checks which text survives. The first test goes through
 * versions: an edit makes a new one, an old one can be viewed, and restoring it adds another. The
 * second keeps one unsaved text alive through a change of task, a failed save and a lost session,
 * until a newer result on the service wins. Its steps build on each other, since each Save sends
 * the same text again.
 */
import { expect } from 'vitest';
import { holdRequests } from '../chat/steps';
import { test } from '../support/journey';
import { button, field, heading, menu, press, shows, signIn } from '../support/steps';
import { asUser, chooseTask, openTask, sentTo } from './detailSteps';

const editor = 'Edit summary content...';

test('a result is edited, looked at as it was, and brought back', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await openTask(ann, 'Launch status');
  await press(ann, 'Edit');
  await field(ann, editor).fill('## Ready\n\nAll is **done**.');
  await button(ann, 'Save').dblclick();
  await shows(ann, 'Saved');
  await shows(ann, 'Edited');
  await shows(ann, 'Version 2');
  // The double click on Save may send one edit; a second would also have made a third version.
  expect(await sentTo(service, 'PUT', 'summaries/2/edit')).toHaveLength(1);

  await press(ann, 'Version history 2');
  const history = ann.getByRole('complementary', { name: 'Version history' });
  await history.getByRole('button', { name: 'V1' }).click();
  await shows(ann, 'Viewing historical version V1');
  await heading(ann, 'Decisions').waitFor();
  // An old version can be looked at and restored, but not copied or forwarded.
  expect(await button(ann, 'Copy').count()).toBe(0);
  expect(await button(ann, 'Forward to chat').isDisabled()).toBe(true);
  await press(ann, 'Restore');
  await shows(ann, 'Restored to selected version');
  // Restoring V1 overwrites nothing: its content comes back as version 3, after V1 and the edited
  // V2.
  await shows(ann, 'Version 3');
  await heading(ann, 'Decisions').waitFor();
  await history.getByRole('button', { name: 'V3 Restored version' }).waitFor();
});

test('a text that is edited outlives the page, a refusal and the session, and gives way to a newer one', async ({
  newProfile,
  service,
}) => {
  const ann = await newProfile({ user: 'ann' });
  await openTask(ann, 'Launch status');
  await press(ann, 'Edit');
  await field(ann, editor).fill('My own words');
  // Cancel asks before it drops a changed text, and Stay keeps the editor open.
  await press(ann, 'Cancel');
  await press(ann, 'Stay');
  await chooseTask(ann, 'Old notes');
  // The editor belongs to its task: another task doesn't show it, and coming back finds the text
  // again.
  expect(await field(ann, editor).count()).toBe(0);
  await chooseTask(ann, 'Launch status');
  expect(await field(ann, editor).inputValue()).toBe('My own words');

  // The service refuses it only after the user has looked elsewhere.
  const edit = { method: 'PUT', path: '/summary/api/v1/summaries/2/edit', times: 1 };
  await service.fault({ ...edit, status: 500 });
  // The hold has to be in place before Save, or the refusal could arrive while the task is still
  // open.
  const release = await holdRequests(ann, '**/summaries/2/edit');
  await press(ann, 'Save');
  await chooseTask(ann, 'Old notes');
  await chooseTask(ann, 'Launch status');
  release();
  await ann.getByRole('alert').waitFor();
  expect(await field(ann, editor).inputValue({ timeout: 5000 })).toBe('My own words');

  // Replaces the used-up fault with a 401, which ends the session; the text has to be there after
  // signing in again.
  await service.fault({ ...edit, status: 401 });
  await press(ann, 'Save');
  await signIn(ann, 'ann');
  await menu(ann, 'AI Summary').click();
  await chooseTask(ann, 'Launch status');
  expect(await field(ann, editor).inputValue()).toBe('My own words');

  // This edit goes past the page and makes a newer result, so the text in the editor now builds on
  // an outdated one. The next Save is turned down, and the page shows the newer content.
  const { result_id } = await asUser<{ result_id: number }>(service, 'ann', 'GET', 'summaries/2');
  await asUser(service, 'ann', 'PUT', 'summaries/2/edit', { content: '## News', base_result_id: result_id });
  await press(ann, 'Save');
  await shows(ann, 'Content has changed; the page has been refreshed.');
  await heading(ann, 'News').waitFor();
});
