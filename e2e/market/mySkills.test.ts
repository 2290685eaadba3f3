/*
 * Follows a person's own skill through its states, using the buttons of its row: a draft is
 * published, comes under review, is withdrawn and finally deleted. The set of actions changes with
 * the state, and the order of the steps matters, since each needs the state that the one before
 * has left.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, press, shows } from '../support/steps';
import { actionsOf, askedFor, MARKET, openMine, row } from './steps';

test('one’s own skills are published, withdrawn and deleted from their rows', async ({ newProfile, service }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'skills');
  await row(ann, 'meeting-notes').waitFor();
  // The last query is the one that filled this table.
  expect((await askedFor(service, 'plugins')).at(-1)?.toString()).toContain('mode=mine&sort=newest');
  expect(await actionsOf(ann, 'release-notes')).toEqual([
    'Publish a new version of release-notes',
    'Delete release-notes',
  ]);

  // Fails once, so the second press of the same button succeeds.
  const failure = { status: 500, body: { error: { message: 'Not now' } }, times: 1 };
  await service.fault({ path: `${MARKET}plugins/publish`, ...failure });
  await press(ann, 'Publish meeting-notes');
  await shows(ann, 'Not now');
  await press(ann, 'Publish meeting-notes');
  await row(ann, 'meeting-notes').getByText('In review').waitFor();
  expect(await actionsOf(ann, 'meeting-notes')).toEqual([
    'Cancel the review request for meeting-notes',
    'Delete meeting-notes',
  ]);
  // In the detail the button is there all the same, and says why it can't be.
  await button(ann, 'Meeting notes').click();
  await press(ann, 'Edit meeting-notes');
  await shows(ann, 'A review request is pending; edits are available after it is resolved');
  // Closes the detail, so that the row's buttons can be used again.
  await ann.keyboard.press('Escape');

  await press(ann, 'Cancel the review request for meeting-notes');
  // The withdrawn skill is a draft again; the deletion follows from that state.
  await row(ann, 'meeting-notes').getByText('Draft').waitFor();
  await press(ann, 'Delete meeting-notes');
  await ann.getByRole('dialog', { name: 'Delete Skill' }).getByRole('button', { name: 'Delete', exact: true }).click();
  await shows(ann, 'Deleted');
  await row(ann, 'meeting-notes').waitFor({ state: 'detached' });
});
