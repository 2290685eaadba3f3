/*
 * Opens a summary directly by its address and tries its source link, forwarding, refining and
 * deletion in one page, with Back returning from the side trips. Deletion comes last, as the other
 * steps need the summary.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { log } from '../chat/steps';
import { test } from '../support/journey';
import { heading, press, shows } from '../support/steps';
import { list } from './listSteps';

test('a summary that opens without the main window can do all that it offers', async ({ newProfile }) => {
  const ann = await newProfile({ user: 'ann' });
  await ann.goto(`/s/S1002?sp=${SAMPLE_SPACES.acme}`);
  await ann.getByText('[3]', { exact: true }).click();
  await ann.getByText('Open original →').click();
  await log(ann).getByText('Deal. One thread for each, so this stays readable.').waitFor();
  await press(ann, 'Back');
  await press(ann, 'Forward to chat');
  await ann.getByRole('dialog').getByText('Bo Berg').click();
  await ann.getByRole('button', { name: /^Confirm/ }).click();
  await shows(ann, 'Forwarded');

  await press(ann, 'Continue refining');
  await heading(ann, 'Summary assistant').waitFor();
  await press(ann, 'Back');
  await press(ann, 'Delete');
  await ann.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await list(ann).getByRole('article').first().waitFor();
  // The first article only shows that the list has begun to fill, so the count is polled until it
  // settles at 7.
  await expect.poll(() => list(ann).getByRole('article').count()).toBe(7);
});
