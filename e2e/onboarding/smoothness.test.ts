import { expect } from 'vitest';
import { test } from '../support/journey';
import { press } from '../support/steps';
import { backdropsDrawn, firstChapter, goToNarrative } from './steps';

const LONGEST_SCRIPT_MS = 50;
const SCRIPT_EVENTS = new Set(['FunctionCall', 'EvaluateScript', 'v8.evaluateModule', 'RunMicrotasks']);

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** The thread's own processor time, in microseconds. */
  tdur?: number;
  args: { name?: string };
}

/** In processor time, not by the clock: on a busy machine even a short task can wait long for its turn. */
function scriptTimesOnPageThread(trace: Buffer): number[] {
  const events: TraceEvent[] = JSON.parse(trace.toString()).traceEvents;
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}:${tid}`;
  const pageThreads = new Set(events.filter(({ args }) => args?.name === 'CrRendererMain').map(threadOf));
  return events
    .filter((event) => SCRIPT_EVENTS.has(event.name) && pageThreads.has(threadOf(event)))
    .flatMap(({ tdur }) => (tdur === undefined ? [] : tdur / 1000));
}

test('no script task of the onboarding takes longer than 50 ms', async ({ newProfile, browserFor }) => {
  const browser = await browserFor({ windows: false });
  const page = await newProfile({ user: 'ann', firstRun: true, viewport: { width: 960, height: 600 } });
  // The download waits for the main window's chat list: their start is not what is measured here.
  await page.route(/\/Onboarding-.*\.js$/, async (route) => {
    await page.getByText('Design', { exact: true }).waitFor();
    await browser.startTracing(page, { categories: ['devtools.timeline', 'v8.execute'] });
    await route.continue();
  });
  // Nor is the chat's own code, which is fetched ahead the moment the onboarding has gone.
  await page.route(/\/conversationCode-.*\.js$/, (route) => route.abort());
  await page.goto('/');

  await backdropsDrawn(page);
  await goToNarrative(page);
  await page.mouse.move(200, 200, { steps: 5 });
  await press(page, 'Enter guide');
  await firstChapter(page).waitFor();
  for (const chapter of await page.getByRole('button', { name: /^0\d / }).all()) await chapter.click();
  await press(page, 'Finish');
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  const times = scriptTimesOnPageThread(await browser.stopTracing());
  expect(times.length).toBeGreaterThan(20);
  expect(Math.max(...times)).toBeLessThan(LONGEST_SCRIPT_MS);
});
