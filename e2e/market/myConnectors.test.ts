/*
 * Checks the actions on one's own connectors, from the row and from the dialog of a single one.
 * What a row offers depends on its state, and the deletion is tried against a service that refuses
 * it once.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { press, shows } from '../support/steps';
import { actionsOf, MARKET, openMine, row } from './steps';

test('a connector under review can only be withdrawn or deleted', async ({ newProfile }) => {
  const chen = await openMine(await newProfile({ user: 'chen' }), 'mcp');
  await row(chen, 'Ferry Times').getByText('The address answers only inside your network.').waitFor();
  // The whole list is compared, so an additional action such as editing would fail here.
  expect(await actionsOf(chen, 'Hut Finder')).toEqual([
    'Cancel the review request for Hut Finder',
    'Delete Hut Finder',
  ]);
  await press(chen, 'Cancel the review request for Hut Finder');
  await shows(chen, 'Review request withdrawn');
  // Publishing is offered again as soon as the request is withdrawn.
  await chen.getByRole('button', { name: 'Publish Hut Finder' }).waitFor();
});

test('a connector is deleted from its own dialog, also at the second try', async ({ newProfile, service }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'mcp');
  await ann.getByRole('button', { name: 'Pack List', exact: true }).click();
  const detail = ann.getByRole('dialog', { name: 'Pack List' });
  // This press just asks for confirmation. The fault is set after it and is met by the next press,
  // which has the same label.
  await detail.getByRole('button', { name: 'Delete' }).click();
  await service.fault({
    path: `${MARKET}plugins/delete`,
    status: 409,
    body: { error: { code: 'CONFLICT', message: 'Somebody is using it' } },
    times: 1,
  });
  await detail.getByRole('button', { name: 'Delete' }).click();
  await shows(ann, 'Somebody is using it');
  // After the refusal the question is still open, so the same button tries again.
  await detail.getByRole('button', { name: 'Delete' }).click();
  await shows(ann, 'Deleted');
  await expect.poll(() => row(ann, 'Pack List').count()).toBe(0);
  expect(await row(ann, 'Scratch Pad').isVisible()).toBe(true);
});
