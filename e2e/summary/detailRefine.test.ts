/*
 * One summary goes through feedback, a broken refinement, a fresh generation and a failed one, in
 * that order. Each step starts from the version the last one left, so the version numbers 2 and 3
 * hold only if the failed attempts add none. The service is told beforehand how to behave, by
 * holding, cutting or failing its next work.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, field, press, shows } from '../support/steps';
import { openTask } from './detailSteps';

test('a result is changed by feedback as a whole or not at all, and then written anew', async ({
  newProfile,
  service,
}) => {
  const ann = await newProfile({ user: 'ann' });
  await openTask(ann, 'Launch status');
  // A locator is looked up anew at each use, so the arrays read from it are the snapshots to
  // compare.
  const texts = ann.locator('.summary-content-markdown').getByRole('listitem');
  const before = await texts.allTextContents();

  await press(ann, 'Regenerate');
  // Of 2500 characters typed, 2000 remain: the counter stands at the limit instead of passing it.
  await field(ann, 'Feedback').fill('x'.repeat(2500));
  await shows(ann, '2000/2000');
  await field(ann, 'Feedback').fill('shorter');
  // Held before the feedback is sent; otherwise the refinement could end before the progress text
  // and the locked editor are seen.
  await service.summary({ hold: true });
  await press(ann, 'Apply feedback');
  await ann.getByRole('dialog').waitFor({ state: 'detached' });
  await shows(ann, 'Adjusting the summary based on feedback...');
  await press(ann, 'Edit');
  await ann.getByText(/^Editing is unavailable/).waitFor();
  expect(await field(ann, 'Edit summary content...').count()).toBe(0);
  await service.summary({ hold: false });
  await shows(ann, 'Refinement successful, updated to version 2');
  await shows(ann, 'Version 2');
  const shorter = await texts.allTextContents();
  expect(shorter.length).toBeLessThan(before.length);

  // The stream now breaks off after it has begun, which could leave half a text on the page. The
  // list must still equal that of version 2.
  await service.summary({ cutStreamAfter: 3 });
  await press(ann, 'Regenerate');
  await field(ann, 'Feedback').fill('The store first');
  await press(ann, 'Apply feedback');
  await shows(ann, 'Operation failed');
  expect(await texts.allTextContents()).toEqual(shorter);
  expect(await ann.getByText(/^Adjusting/).count()).toBe(0);

  await press(ann, 'Regenerate');
  await ann.getByRole('radio', { name: 'Regenerate from scratch' }).click();
  // Searched for inside the dialog, because the button that opened it has the same name.
  await ann.getByRole('dialog').getByRole('button', { name: 'Regenerate', exact: true }).click();
  await shows(ann, 'Regeneration started');
  await shows(ann, 'Version 3');
  await button(ann, 'Version history 3').waitFor();

  await service.summary({ failNext: true });
  await press(ann, 'Regenerate');
  await ann.getByRole('radio', { name: 'Regenerate from scratch' }).click();
  await ann.getByRole('dialog').getByRole('button', { name: 'Regenerate', exact: true }).click();
  await shows(ann, 'Summary generation failed');
  // The failed run leaves version 3 in place, and the history still counts three.
  await shows(ann, 'Version 3');
  await press(ann, 'Version history 3');
  await button(ann, /^V2/).click();
  await shows(ann, 'Viewing historical version V2');
});
