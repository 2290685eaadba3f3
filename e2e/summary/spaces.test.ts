/*
 * Leaves a space twice by the switcher, first from a summary opened out of a chat and then from
 * the refining assistant, and checks in Blue Lab that nothing of it is left. The way back to Acme
 * in between is needed, because the second task is chosen there.
 */
import { expect } from 'vitest';
import { log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { button, chooseInSwitcher, heading, press } from '../support/steps';
import { chooseTask } from './detailSteps';

test('what the window shows of a summary stays in its space', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, '全员');
  const card = log(ann).getByRole('article').filter({ hasText: 'Interview notes' });
  await card.getByRole('button', { name: 'View summary details' }).click();
  await heading(ann, 'Interview notes').waitFor();
  await chooseInSwitcher(ann, 'Blue Lab');
  // Blue Lab's own page has to show first: a count does not wait, and could be taken before the
  // switch is done.
  await heading(ann, 'Invite teammates to summarize together').waitFor();
  // Not the shared summary's own address any more, to which a reload would lead back.
  expect([await heading(ann, 'Interview notes').count(), new URL(ann.url()).pathname]).toEqual([0, '/summary']);

  await chooseInSwitcher(ann, 'Acme');
  await chooseTask(ann, 'Route card decisions');
  await press(ann, 'Continue refining');
  await button(ann, 'Reference summary: Route card decisions').waitFor();
  await chooseInSwitcher(ann, 'Blue Lab');
  await button(ann, 'Reference summary').waitFor();
  expect(await ann.getByText('Route card decisions').count()).toBe(0);
});
