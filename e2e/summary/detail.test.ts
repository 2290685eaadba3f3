/*
 * Watches the page of one summary while its task runs, ends or is read. Most of the timing is in
 * the tests' hands: the service is told to hold the work, then to take single steps or run on, and
 * the page has to follow. Answers are also delayed or refused, to show that the page doesn't
 * depend on one way of getting news. The last test is about the layout and uses a finished sample.
 */
import { setTimeout } from 'node:timers/promises';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { shows } from '../support/steps';
import { asUser, openTask, orderSummary } from './detailSteps';

test('a summary is followed while it is written, and stands once when it is finished', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  // Held before the order is placed, so the task can't run ahead of the page.
  await service.summary({ hold: true });
  await orderSummary(service, 'Trail talk');
  await openTask(page, 'Trail talk');
  await shows(page, 'AI is thinking...');
  const current = page.locator('[aria-current=step]');
  await expect.poll(() => current.textContent()).toBe('Understand the summary request');
  // Each call lets the held work go on by one step; ten bring it to the writing, with the task
  // still unfinished.
  for (let step = 0; step < 10; step++) await service.summary({ step: true });
  await expect.poll(() => current.textContent()).toBe('Generate summary');
  // This sentence is awaited while the task is held, so it can only come from the unfinished text.
  const quotation = page.getByRole('listitem').getByText(/Trail 2\.0 goes out on the 14th/);
  await quotation.waitFor();
  await service.summary({ hold: false });
  await page.getByRole('button', { name: '[1]', exact: true }).waitFor();
  // The finished result has to replace the text shown so far; both together would give two.
  expect(await quotation.count()).toBe(1);
  expect(await page.getByText('AI is thinking...').count()).toBe(0);
});

test('a slow answer about the task doesn’t hide a result that is there', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await service.summary({ hold: true });
  const id = await orderSummary(service, 'Trail talk');
  await openTask(page, 'Trail talk');
  await shows(page, 'AI is thinking...');
  // Set after the page has opened, so just the later questions about this task wait three seconds.
  // The pattern ends with the id and leaves addresses below it alone.
  await page.route(`**/summaries/${id}`, async (route) => {
    await setTimeout(3000);
    await route.continue();
  });
  await service.summary({ hold: false });
  await page.getByRole('button', { name: 'Forward to chat' }).waitFor();
  await page.getByRole('button', { name: '[1]', exact: true }).waitFor();
  // Once the result stands, no sign of loading may be left beside it.
  expect(await page.locator('main [aria-busy=true], .vz-summary-detail .vz-spinner').count()).toBe(0);
});

test('a page of its own sees a task end without a list and without streams', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  // With the streams refused, the page has to learn of changes by another way.
  await page.route('**/stream?*', (route) => route.fulfill({ status: 500 }));
  await page.goto(`/s/S1003?sp=${SAMPLE_SPACES.acme}`);
  await shows(page, 'You have been invited to participate in this summary task. Accept?');
  await page.getByRole('button', { name: 'Accept' }).first().click();
  await shows(page, 'Accepted');
  // Bo cancels through the service, so nothing done on Ann's page tells it that the task has
  // ended.
  await asUser(service, 'bo', 'POST', 'summaries/3/cancel');
  await shows(page, 'Task cancelled');
});

test('beside a wide text stand its sections, which lead to their places', async ({ newProfile }) => {
  // The width makes room for the sections, and the small height keeps the last heading out of view
  // until its section is pressed.
  const page = await newProfile({ user: 'ann', viewport: { width: 1700, height: 360 } });
  await openTask(page, 'Launch status');
  const sections = page.getByRole('navigation', { name: 'On this page' });
  // Number and title of a section are separate on the page but run together in the text.
  await expect
    .poll(() => sections.getByRole('listitem').allTextContents())
    .toEqual(['01Decisions', '02Tasks', '03Questions', '04Other points']);
  const last = page.getByRole('heading', { name: 'Other points' });
  const isInView = () => last.evaluate((heading) => heading.getBoundingClientRect().bottom < innerHeight);
  expect(await isInView()).toBe(false);
  await sections.getByRole('button', { name: 'Other points' }).click();
  await expect.poll(isInView).toBe(true);
  // At 1500 pixels the room beside the text no longer suffices, so the sections are hidden.
  await page.setViewportSize({ width: 1500, height: 360 });
  await sections.waitFor({ state: 'hidden' });
});
