/*
 * Schedules are set from the page of a summary, and what the user sees is checked against the
 * requests the service received. The first test takes one schedule through creation, switching off
 * and switching on again, and counts requests to show that it stays the same schedule. The second
 * begins with an agent's summary, which needs a prompt and a time range before the schedule form
 * opens. Both reach the form through the menu in the page's header.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, field, press, shows } from '../support/steps';
import { openTask, orderSummary, sentTo } from './detailSteps';

const SCHEDULES = 'summary-schedules';

/**
 * The entry's name depends on the state: "Set schedule" without an active schedule, "Edit
 * schedule" with one. Asking for the right one thus checks the state too.
 */
async function openSchedule(page: Page, name: string): Promise<void> {
  await page.locator('main header').getByRole('button', { name: 'more' }).click();
  await page.getByRole('menuitem', { name }).click();
}

test('a summary is put on a schedule, taken off it and put on it again', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  const task_id = await orderSummary(service, 'Trail talk');
  await openTask(ann, 'Trail talk');
  await button(ann, 'Copy').waitFor();

  await openSchedule(ann, 'Set schedule');
  // The unit is weeks: 522 × 7 = 3654 days, just over the limit of 3650, while 521 weeks would
  // make 3647.
  await ann.getByRole('spinbutton', { name: 'Every' }).fill('522');
  await press(ann, 'Save');
  await shows(ann, 'Interval too large; cannot exceed 3650 days');
  // The interval is refused in the form itself, before a request goes out.
  expect(await sentTo(service, 'POST', SCHEDULES)).toEqual([]);
  await ann.getByRole('spinbutton', { name: 'Every' }).fill('2');
  await ann.getByRole('combobox', { name: 'Day of week' }).selectOption('Wednesday');
  await ann.getByRole('combobox', { name: 'Time' }).selectOption('08:30');
  // The second click of the pair must not create a second schedule; `others` below has to be
  // empty.
  await button(ann, 'Save').dblclick();
  const line = ann.getByText(/^Schedule: Every 2 weeks Wednesday 08:30 · next /);
  await line.waitFor();
  // At both widths the schedule's line has to end before the button to its right begins, so a long
  // text can't run under it.
  for (const width of [960, 1280]) {
    await ann.setViewportSize({ width, height: 800 });
    const [own, next] = [await line.boundingBox(), await button(ann, 'Continue refining').boundingBox()];
    expect((own?.x ?? 0) + (own?.width ?? 0)).toBeLessThanOrEqual(next?.x ?? 0);
  }
  const [created, ...others] = await sentTo(service, 'POST', SCHEDULES);
  // The form's choices as the service gets them: 2 weeks become 14 days, and Wednesday becomes 3.
  expect(created).toMatchObject({
    task_id,
    interval_days: 14,
    day_of_week: 3,
    time_range_type: 2,
    generation_instruction: 'Trail talk',
  });
  // `expect.anything()` matches all but null and undefined, so this demands that no policy is sent
  // with a value.
  expect([created, others]).toEqual([expect.not.objectContaining({ confirm_policy: expect.anything() }), []]);

  await openSchedule(ann, 'Edit schedule');
  await press(ann, 'Turn off schedule');
  await shows(ann, 'Schedule is off');
  await openSchedule(ann, 'Set schedule');
  await press(ann, 'Save');
  await ann.getByText(/^Schedule: Every 2 weeks/).waitFor();
  // Still the one POST from before: setting the schedule again revives the existing one.
  expect(await sentTo(service, 'POST', SCHEDULES)).toHaveLength(1);
  // `sentTo` doesn't fit here, as it wants paths that end with the collection, and these go on
  // with an id or `toggle`.
  const changes = (await service.requests(`summary/api/v1/${SCHEDULES}`)).filter(({ method }) => method === 'PUT');
  // Off, then the save of the form, then on again.
  expect(changes.map(({ path }) => path.split('/').at(-1))).toEqual([
    'toggle',
    expect.stringMatching(/^\d+$/),
    'toggle',
  ]);
});

test('an agent’s summary tells what its schedule needs first', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await openTask(ann, 'Beta numbers');
  await openSchedule(ann, 'Set schedule');
  const settings = ann.getByRole('dialog', { name: 'Complete summary settings' });
  await settings.getByRole('textbox', { name: 'New summary prompt' }).fill('Growth of the beta');
  // A prompt alone isn't enough; the button waits for the dates as well.
  expect(await button(ann, 'Save and configure scheduled updates').isDisabled()).toBe(true);
  const days = settings.locator('input[type=date]');
  for (const day of await days.all()) await day.fill('2025-01-06');
  await press(ann, 'Save and configure scheduled updates');
  const instruction = field(ann, 'Scheduled generation requirements');
  // The prompt just given is carried over into the schedule's form, which may fill in a moment
  // later.
  await expect.poll(() => instruction.inputValue()).toBe('Growth of the beta');
  expect(await sentTo(service, 'PUT', 'summaries/8/generation-config')).toEqual([
    { topic: 'Growth of the beta', time_range: { start: expect.any(String), end: expect.any(String) } },
  ]);

  // Opened afresh, the summary has its settings, so the same menu entry now leads straight to the
  // schedule's form.
  await openTask(ann, 'Beta numbers');
  await openSchedule(ann, 'Set schedule');
  await expect.poll(() => instruction.inputValue()).toBe('Growth of the beta');
});
