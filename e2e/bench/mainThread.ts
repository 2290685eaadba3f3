// What the page's main thread spends on something.
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';

const KEYS = 5;

/** The browser reports only tasks of more than 50 ms, so 0 means that there was none. */
export async function longestTaskDuring(page: Page, steps: () => Promise<unknown>): Promise<number> {
  const durations = await page.evaluateHandle(() => {
    const seen: number[] = [];
    new PerformanceObserver((list) => seen.push(...list.getEntries().map(({ duration }) => duration))).observe({
      type: 'longtask',
    });
    return seen;
  });
  await steps();
  await pause(200);
  return Math.max(0, ...(await durations.jsonValue()));
}

/** All of it is "Task". */
type Work = 'Script' | 'RecalcStyle' | 'Layout' | 'Task';

/** Reads the processor time so far, in milliseconds. Little of it depends on what else the machine does. */
export async function threadClock(page: Page, kinds: Work[] = ['Script']): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    const wanted = metrics.filter(({ name }) => kinds.some((kind) => name === `${kind}Duration`));
    return wanted.reduce((sum, { value }) => sum + value * 1000, 0);
  };
}

/** For one more character in the field that has the focus. */
export async function keyMs(page: Page): Promise<number> {
  const clock = await threadClock(page, ['Script', 'RecalcStyle', 'Layout']);
  const before = await clock();
  for (let key = 0; key < KEYS; key++) await page.keyboard.press('x');
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  return ((await clock()) - before) / KEYS;
}

/** React gives an element new properties whenever it draws its component again. */
export async function countDrawnAgain(area: Locator, selector: string, steps: () => Promise<unknown>): Promise<number> {
  const countDrawn = await area.evaluateHandle((root, css) => {
    const propsOf = (element: Element) => Object.entries(element).find(([key]) => key.startsWith('__reactProps'))?.[1];
    const before = new Map([...root.querySelectorAll(css)].map((element) => [element, propsOf(element)]));
    if (before.size === 0 || [...before.values()].includes(undefined)) throw new Error(`No properties of ${css}`);
    return () => [...before].filter(([element, props]) => propsOf(element) !== props).length;
  }, selector);
  await steps();
  return countDrawn.evaluate((count) => count());
}
