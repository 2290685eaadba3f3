/*
 * Takes a custom template and a preset through saving, rewording, resetting and deletion, then
 * checks what is offered when the service fails. The first journey is one chain, in which later
 * steps find templates by the names that earlier steps gave them.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, field, heading, press, shows } from '../support/steps';
import { openCreation, topic } from './createSteps';

const TEMPLATES = 'summary/api/v1/summary-templates';

test('templates are made, reworded, given back and deleted', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openCreation(page, service);
  await press(page, 'New template');
  await field(page, 'Template name').fill('Risks');
  await field(page, 'Summary content').fill('What could go wrong');
  // Only one POST fails: the first Save brings the alert, and the second sends the text that is
  // still in the form.
  await service.fault({ method: 'POST', path: TEMPLATES, status: 500, times: 1 });
  await press(page, 'Save');
  await page.getByRole('alert').waitFor();
  expect(await field(page, 'Summary content').inputValue()).toBe('What could go wrong');
  await press(page, 'Save');
  await heading(page, 'My templates 1/30').waitFor();

  await press(page, 'Risks');
  expect(await topic(page).inputValue()).toBe('Summary topic: Risks\nContent focus: What could go wrong');
  await press(page, 'Choose another template');

  // The Edit buttons share one name, so the entry is found by the template's own button in it.
  const edit = (name: string) =>
    page
      .getByRole('listitem')
      .filter({ has: button(page, name) })
      .getByRole('button', { name: 'Edit' });
  await edit('Track task progress').click();
  await field(page, 'Template name').fill('Who does what');
  await press(page, 'Save');
  await shows(page, 'Template saved');
  await edit('Who does what').click();
  await press(page, 'Reset to default');
  await shows(page, 'Default template restored');
  await button(page, 'Track task progress').waitFor();

  await edit('Risks').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete template' }).click();
  // The question's button has the same name as the one that led to it, so the dialog's title tells
  // them apart.
  await page
    .getByRole('dialog', { name: 'Delete custom template?' })
    .getByRole('button', { name: 'Delete template' })
    .click();
  await heading(page, 'My templates 0/30').waitFor();
});

test('without the service the client’s own presets show', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  // Set before the form opens, so that its own request for templates already fails.
  await service.fault({ path: TEMPLATES, status: 500 });
  await openCreation(page, service);
  const presets = page.getByRole('region', { name: 'Try these templates' }).getByRole('listitem');
  await expect.poll(() => presets.count()).toBe(8);
});
