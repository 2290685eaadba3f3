/*
 * The page of all schedules is tested on two samples, one weekly and one with an older cron rule.
 * The first test pauses, edits and deletes, and compares each change with the PUT requests that
 * were sent, in their order. The second lets a save hang and moves the browser's clock forward, to
 * see that the form doesn't stay locked.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { press, shows } from '../support/steps';

/**
 * Used both to look up requests and, with a wildcard in front, to catch them in the browser.
 */
const PATH = 'summary/api/v1/summary-schedules';
const schedule = (page: Page, title: string) => page.getByRole('article', { name: title, exact: true });

test('schedules are paused, changed and deleted', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await ann.goto('/summary/schedules');
  await schedule(ann, 'Route card decisions').getByText('Every 1 week Monday 09:00').waitFor();
  const launch = schedule(ann, 'Launch status');
  await launch.getByText('Workdays 09:00').waitFor();

  const route = schedule(ann, 'Route card decisions');
  // A second click must neither send another change nor resume the schedule at once.
  await route.getByRole('button', { name: 'Pause scheduled updates' }).dblclick();
  await route.getByText('Paused', { exact: true }).waitFor();
  const changes = async () => (await service.requests(PATH)).filter(({ method }) => method === 'PUT');
  expect((await changes()).map(({ body }) => body)).toEqual([{ is_active: false }]);

  await launch.getByRole('button', { name: 'Edit scheduled summary' }).click();
  await ann.getByText(/This schedule uses a legacy custom cron/).waitFor();
  await ann.getByRole('combobox', { name: 'Frequency' }).selectOption('week');
  // 522 weeks are 3654 days, 4 more than allowed.
  await ann.getByRole('spinbutton', { name: 'Every' }).fill('522');
  await press(ann, 'Save');
  await shows(ann, 'Interval too large; cannot exceed 3650 days');
  await ann.getByRole('spinbutton', { name: 'Every' }).fill('1');
  await ann.getByRole('combobox', { name: 'Frequency' }).selectOption('day');
  await press(ann, 'Save');
  await shows(ann, 'Scheduled summary updated');
  // The first change was the pause and is skipped. One save is left, as the refused interval was
  // never sent. The cron rule is emptied in favour of the interval, and the time of day is kept.
  expect((await changes()).slice(1).map(({ body }) => body)).toEqual([
    expect.objectContaining({ cron_expr: '', interval_days: 1, run_time: '09:00' }),
  ]);
  await launch.getByText(/^By chat.*09:00/).waitFor();

  await launch.getByRole('button', { name: 'Delete' }).click();
  await ann.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => launch.count()).toBe(0);
});

test('the form of a schedule can be closed after its save went unanswered', async ({ newProfile }) => {
  const ann = await newProfile({ user: 'ann' });
  // Has to come before the page loads, so that the page's timers run on the clock the test
  // controls.
  await ann.clock.install();
  await ann.goto('/summary/schedules');
  await schedule(ann, 'Route card decisions').getByRole('button', { name: 'Edit scheduled summary' }).click();
  // The handler neither answers nor passes the request on, so the save stays open.
  await ann.route(`**/${PATH}/*`, () => {});
  // Set up before the click, or the request could be gone before anyone listens.
  const saving = ann.waitForRequest(`**/${PATH}/*`);
  await press(ann, 'Save');
  // The time jumps only after the request has left; earlier, its timeout might not be running yet.
  await saving;
  await ann.clock.fastForward(20_000);
  await shows(ann, 'Request timed out. Please check your network and retry.');
  await press(ann, 'Cancel');
  await expect.poll(() => ann.getByRole('dialog').count()).toBe(0);
});
