import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { shows } from '../support/steps';
import { MARKET } from './steps';

const row = (page: Page, name: string) => page.getByRole('row', { name, exact: true });
const actions = (page: Page, name: string) => row(page, name).getByRole('cell').last().getByRole('button');

async function openMyConnectors(page: Page): Promise<Page> {
  await page.goto('/mcp-market/mine?type=mcp');
  return page;
}

test('a connector under review can only be withdrawn or deleted', async ({ newProfile }) => {
  const chen = await openMyConnectors(await newProfile({ user: 'chen' }));
  await row(chen, 'Ferry Times').getByText('The address answers only inside your network.').waitFor();
  expect(await actions(chen, 'Hut Finder').evaluateAll((all) => all.map((one) => one.ariaLabel))).toEqual([
    'Cancel the review request for Hut Finder',
    'Delete Hut Finder',
  ]);
  await actions(chen, 'Hut Finder').first().click();
  await shows(chen, 'Review request withdrawn');
  await chen.getByRole('button', { name: 'Publish Hut Finder' }).waitFor();
});

test('a connector is deleted from its own dialog, also at the second try', async ({ newProfile, service }) => {
  const ann = await openMyConnectors(await newProfile({ user: 'ann' }));
  await ann.getByRole('button', { name: 'Pack List', exact: true }).click();
  const detail = ann.getByRole('dialog', { name: 'Pack List' });
  await detail.getByRole('button', { name: 'Delete' }).click();
  await service.fault({
    path: `${MARKET}plugins/delete`,
    status: 409,
    body: { error: { code: 'CONFLICT', message: 'Somebody is using it' } },
    times: 1,
  });
  await detail.getByRole('button', { name: 'Delete' }).click();
  await shows(ann, 'Somebody is using it');
  await detail.getByRole('button', { name: 'Delete' }).click();
  await shows(ann, 'Deleted');
  await expect.poll(() => row(ann, 'Pack List').count()).toBe(0);
  expect(await row(ann, 'Scratch Pad').isVisible()).toBe(true);
});
