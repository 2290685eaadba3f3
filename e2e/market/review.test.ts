/*
 * Drives the reviewers' side of the market in a browser: the switch for automatic approval,
 * approving and delisting, a queue that loads in pages, and a decision that comes back late. The
 * tests act through the page and, where the page alone can't prove the point, read the requests
 * that the service recorded. In two of them one user decides and another looks at the result in a
 * second profile, so the order of steps across the two pages matters. Failures are planted with
 * service.fault before the step that has to meet them.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { topOf } from '../chat/steps';
import { test } from '../support/journey';
import type { Service } from '../support/profile';
import { chooseInSwitcher, press, shows } from '../support/steps';
import { card, MARKET, marketEntry, openMarkets, openMine, openReviews, row } from './steps';

const tab = (page: Page, name: string) => page.getByRole('tab', { name });

/**
 * Only changes count. Reads of the same path are dropped, so the test can compare bodies and
 * lengths without knowing how often the page loaded the policy.
 */
const policyRequests = async (service: Service) =>
  (await service.requests(`${MARKET}plugin_review_policies`)).filter(({ method }) => method === 'PATCH');

test('automatic review lists at once what is published, and is switched off only after a question', async ({
  newProfile,
  service,
}) => {
  const ann = await openReviews(await newProfile({ user: 'ann' }));
  const automatic = ann.getByRole('switch');
  await ann.getByRole('switch', { name: 'Disabled' }).click();
  await ann.getByRole('switch', { name: 'Enabled' }).waitFor();
  expect((await policyRequests(service)).map(({ body }) => body)).toEqual([{ is_auto_approve_enabled: true }]);

  const chen = await openMine(await newProfile({ user: 'chen' }), 'skills');
  await press(chen, 'Publish web-scraper');
  await row(chen, 'web-scraper').getByText('Published').waitFor();
  // count() doesn't wait, so the check relies on the row above having shown that the page is
  // loaded. In this space chen has no review entry; in Blue Lab, at the end of the test, he does.
  expect(await marketEntry(chen, 'Publication management').count()).toBe(0);

  await automatic.click();
  const question = ann.getByRole('dialog', { name: 'Disable automatic review' });
  await service.fault({
    method: 'PATCH',
    path: `${MARKET}plugin_review_policies`,
    status: 500,
    body: { error: { message: 'Not now' } },
    times: 1,
  });
  await question.getByRole('button', { name: 'Disable' }).click();
  await question.getByText('Not now').waitFor();
  await ann.keyboard.press('Escape');
  expect(await automatic.isChecked()).toBe(true);
  // Two in all: the one that switched it on and the refused one. A switch that sent its change
  // before the question was answered would make it three.
  expect(await policyRequests(service)).toHaveLength(2);

  await chooseInSwitcher(chen, 'Blue Lab');
  await marketEntry(chen, 'Publication management').waitFor();
});

test('what was approved can be taken off the market again', async ({ newProfile, service }) => {
  const bo = await openReviews(await newProfile({ user: 'bo' }));
  const entry = marketEntry(bo, 'Publication management');
  await entry.getByText('3').waitFor();
  await press(bo, 'Approve SQL explain');
  await entry.getByText('2').waitFor();
  await tab(bo, 'Processed').click();
  // The tab counts down with the menu entry: 3 pending less the approved one leaves 2.
  await tab(bo, 'Pending').getByText('2').waitFor();
  await press(bo, 'Delist SQL explain');
  const question = bo.getByRole('dialog', { name: 'Delist plugin' });
  await question.getByRole('button', { name: 'Delist' }).click();
  await question.waitFor({ state: 'detached' });
  // Delisting leaves the reviewer's record at Approved and takes away its button. The delisted
  // state shows up in the owner's own list, which chen opens below.
  await row(bo, 'SQL explain').getByText('Approved').waitFor();
  expect(await bo.getByRole('button', { name: 'Delist SQL explain' }).count()).toBe(0);
  expect((await service.requests(`${MARKET}plugins/delist`)).map(({ body }) => body)).toEqual([
    { plugin_id: 'sql-explain' },
  ]);

  const chen = await openMarkets(await newProfile({ user: 'chen' }));
  await chen.getByRole('searchbox', { name: 'Search name or description...' }).fill('SQL explain');
  await shows(chen, 'No data');
  await openMine(chen, 'skills');
  await row(chen, 'sql-explain').getByText('Delisted').waitFor();
});

test('a long queue comes page by page, and tells in view what failed', async ({ newProfile, service }) => {
  await service.fillMarket({ type: 'skill', count: 27, owner: 'chen', state: 'pending' });
  const bo = await openReviews(await newProfile({ user: 'bo' }));
  const rows = bo.getByRole('row');
  // The header is a row too, so 20 entries are 21 rows.
  const hasRows = (count: number) => expect.poll(() => rows.count()).toBe(count + 1);
  await hasRows(20);
  const path = `${MARKET}plugins/review_requests`;
  // Planted after the first page has arrived, so it hits the second one. The 27 filled entries and
  // the 3 that are there from the start make 30: a page of 20, then 10.
  await service.fault({ path, status: 500, body: { error: { message: 'Closed for lunch' } }, times: 1 });
  await rows.last().scrollIntoViewIfNeeded();
  await shows(bo, 'Closed for lunch');
  await hasRows(20);
  await press(bo, 'Retry');
  await hasRows(30);

  const body = { error: { message: 'Too late' } };
  // The slash at the end and the method aim the fault at a decision on a single request and spare
  // the list itself.
  await service.fault({ method: 'POST', path: `${path}/`, status: 409, body, times: 1 });
  await rows.last().getByRole('button', { name: 'Approve' }).click();
  // Being in the document isn't enough: the queue is scrolled to its end, and a message above the
  // visible part would have a negative top.
  await expect.poll(() => topOf(bo.getByText('Too late'))).toBeGreaterThan(0);
});

test('a decision that comes back after a change of space shows nothing there', async ({ newProfile, service }) => {
  const ann = await openReviews(await newProfile({ user: 'ann' }));
  const path = `${MARKET}plugins/review_requests/`;
  await service.fault({ method: 'POST', path, status: 409, body: { error: { message: 'Too late' } }, delayMs: 1500 });
  // Has to listen before the press, since a response that came earlier would be missed. It is
  // awaited after the new space has appeared, so the counts below are taken once the refusal is
  // in.
  const decided = ann.waitForResponse((response) => response.url().endsWith('/approve'));
  await press(ann, 'Approve SQL explain');
  await chooseInSwitcher(ann, 'Blue Lab');
  await card(ann, 'Style guide').waitFor();
  await decided;
  expect([await ann.getByText('Too late').count(), await ann.getByText('SQL explain').count()]).toEqual([0, 0]);
  // The service also returns requests for longer paths, such as the review requests, hence the
  // exact comparison. The last listing has to belong to the new space.
  const listed = (await service.requests(`${MARKET}plugins`)).filter(({ path }) => path === `${MARKET}plugins`);
  expect(listed.at(-1)?.headers['x-space-id']).toBe(SAMPLE_SPACES.blueLab);
});
