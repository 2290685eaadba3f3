import type { Page, Request } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { asUser } from './detailSteps';
import { badge } from './listSteps';

interface Poll {
  window: Page;
  request: Request;
}

/** Answers the requests for the number since, other than right after an event. */
function recordPolls(...windows: Page[]): Poll[] {
  const polls: Poll[] = [];
  for (const window of windows) {
    window.on(
      'request',
      (request) => request.url().endsWith('/summaries/attention') && polls.push({ window, request }),
    );
  }
  return polls;
}

test('one of two windows asks for both, and the other takes over when it closes', async ({ newProfile, service }) => {
  const first = await newProfile({ user: 'ann' });
  const { clock } = first.context();
  let polls: Poll[] = [];
  /**
   * Second by second, since the clocks of the windows move one after the other. An answer takes real time, and a
   * request whose own time has run out would get none.
   */
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) {
      await clock.runFor(1000);
      await Promise.all(polls.map(({ request }) => request.response()));
    }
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

  polls = recordPolls(first, second);
  await asUser(service, 'ann', 'POST', 'summaries/3/respond', { action: 'reject' });
  // The polls are up to a minute apart.
  const isPolled = async () => {
    await pass(5);
    return [polls.length > 0, await badge(first), await badge(second)];
  };
  await expect.poll(isPolled).toEqual([true, '1', '1']);
  const [leader, ...others] = new Set(polls.map(({ window }) => window));
  expect(others).toEqual([]);

  await leader?.close();
  polls.length = 0;
  await pass(4);
  await expect.poll(() => polls.at(-1)?.window).toBe(leader === first ? second : first);
});
