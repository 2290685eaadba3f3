import { createRequire } from 'node:module';
import type { AxeResults, RunOptions } from 'axe-core';
import type { Page } from 'playwright-core';

declare const axe: { run(options: RunOptions): Promise<AxeResults> };

const AXE = createRequire(import.meta.url).resolve('axe-core/axe.min.js');

/** Puts the checker into every document that the page loads from now on, past the page's own policy. */
export async function withAxe(page: Page): Promise<Page> {
  await page.addInitScript({ path: AXE });
  return page;
}

/** What is serious or critical in the page as it stands, and in the dark theme which texts are hard to read. */
export function seriousFaults(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    /** A text that fades in or changes its colour would count as too pale. */
    const settle = () => {
      const passing = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity);
      return Promise.allSettled(passing.map(({ finished }) => finished));
    };
    const check = async (theme: string, options: RunOptions) => {
      document.body.dataset.theme = theme;
      await settle();
      const { violations } = await axe.run({ ...options, resultTypes: ['violations'], iframes: false });
      return violations
        .filter(({ impact }) => impact === 'serious' || impact === 'critical')
        .flatMap(({ id, nodes }) =>
          nodes.map(({ html, any, all, none }) => {
            const [reason] = [...any, ...all, ...none];
            return `${id} (${theme}): ${html.slice(0, 200)} ${reason?.message}`;
          }),
        );
    };
    const { theme = 'light' } = document.body.dataset;
    const faults = await check('light', {});
    faults.push(...(await check('dark', { runOnly: ['color-contrast'] })));
    document.body.dataset.theme = theme;
    await settle();
    return faults;
  });
}
