import { SAMPLE_GROUPS } from '@service/sample/sampleIds';
import type { Locator, Page } from 'playwright-core';
import type { Service } from '../support/profile';

/** In any language. */
export const flow = (page: Page) => page.getByRole('log');

/** The card inside a row; the row is an article too, but has no name. */
export const card = (page: Page, name: string) => flow(page).getByRole('article', { name, exact: true });

export async function openShowcase(page: Page): Promise<Page> {
  await page.goto('/');
  await page.getByTitle('Showcase', { exact: true }).first().click();
  await page.locator('[role=log][aria-busy=false] [data-message-seq]').first().waitFor();
  return page;
}

/** Scrolls back until the list draws the target, and brings it to the middle. */
export async function scrollBackTo(page: Page, target: Locator): Promise<Locator> {
  const deadline = Date.now() + 20_000;
  while (!(await bringToMiddle(target))) {
    if (Date.now() > deadline) throw new Error(`The list never drew ${target}`);
    await flow(page).evaluate((list) => {
      list.scrollTop -= list.clientHeight / 2;
      return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    });
  }
  return target.first();
}

/**
 * Rows above the target that get their real height only then push it away again, so that is repeated until it stays.
 * False when the list hasn't drawn it, or has taken it out of the document meanwhile.
 */
function bringToMiddle(target: Locator): Promise<boolean> {
  return target.evaluateAll(async ([element]) => {
    const list = element?.closest('[role=log]');
    if (!element || !list) return false;
    const place = () => element.getBoundingClientRect().top;
    for (let tries = 0; tries < 10 && element.isConnected; tries++) {
      // In small steps, or the push could take it out of the document.
      const distance = place() - list.getBoundingClientRect().top - (list.clientHeight - element.clientHeight) / 2;
      const before = list.scrollTop;
      list.scrollTop += Math.max(distance, -list.clientHeight / 4);
      if (Math.abs(list.scrollTop - before) < 2) break;
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    }
    return element.isConnected;
  });
}

export function postToShowcase(service: Service, from: string, payload: Record<string, unknown>) {
  return service.message({ from, channel_id: SAMPLE_GROUPS.showcase, channel_type: 2, payload });
}
