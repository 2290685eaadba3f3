import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { asUser } from './detailSteps';
import { badge } from './listSteps';

/** Answers which windows have asked for the number since, other than right after an event. */
function recordPolls(...windows: Page[]): Page[] {
  const asking: Page[] = [];
  for (const window of windows) {
    window.on('request', (request) => request.url().endsWith('/summaries/attention') && asking.push(window));
  }
  return asking;
}

test('one of two windows asks for both, and the other takes over when it closes', async ({ newProfile, service }) => {
  const first = await newProfile({ user: 'ann' });
  const { clock } = first.context();
  /** Second by second, since the clocks of the windows move one after the other. */
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) await clock.runFor(1000);
  };
  await clock.install();
  const second = await first.context().newPage();
  for (const window of [first, second]) {
    await window.goto('/');
    await expect.poll(() => badge(window)).toBe('2');
  }
  // From here on only this journey moves the time.
  await clock.pauseAt((await second.evaluate(() => Date.now())) + 10_000);
  await pass(4);

  const asking = recordPolls(first, second);
  await asUser(service, 'ann', 'POST', 'summaries/3/respond', { action: 'reject' });
  await pass(36);
  for (const window of [first, second]) await expect.poll(() => badge(window)).toBe('1');
  const [leader, ...others] = new Set(asking);
  expect([leader !== undefined, others]).toEqual([true, []]);

  await leader?.close();
  await pass(4);
  await expect.poll(() => asking.at(-1)).toBe(leader === first ? second : first);
});
