/*
 * Steps and lookups for the list of summaries, shared by the tests. Locators are built from the
 * page at each call and find what is there at the time of use. The list keeps only part of its
 * cards in the document, which is why titles are gathered by scrolling, while the queries it sent
 * are read from the service's record.
 */
import type { Page } from 'playwright-core';
import type { Service } from '../support/profile';
import { menu } from '../support/steps';

const SUMMARIES = 'summary/api/v1/summaries';

export const list = (page: Page) => page.getByRole('region', { name: 'AI Summary', exact: true });

/**
 * The title must match exactly, so that a card isn't found by a longer title or by its other text.
 */
export const card = (page: Page, title: string) =>
  list(page)
    .getByRole('article')
    .filter({ has: page.getByText(title, { exact: true }) });

export async function openList(page: Page): Promise<Page> {
  await page.goto('/');
  await menu(page, 'AI Summary').click();
  await list(page).waitFor();
  return page;
}

/** The number on the menu; nothing for none. */
export async function badge(page: Page): Promise<string | undefined> {
  return /\d+/.exec(await menu(page, 'AI Summary').innerText())?.[0];
}

export async function chooseInMenu(page: Page, title: string, action: string): Promise<void> {
  await card(page, title).getByRole('button', { name: 'more' }).click();
  await page.getByRole('menuitem', { name: action, exact: true }).click();
}

/** The queries of the lists that were asked for, oldest first. */
export async function askedLists(service: Service): Promise<Record<string, string>[]> {
  const requests = await service.requests(SUMMARIES);
  // The exact path leaves out single summaries and calls such as `batch-status`, which lie below
  // it.
  return requests.filter(({ method, path }) => method === 'GET' && path === SUMMARIES).map(({ query }) => query);
}

/** The titles of all loaded cards, which it scrolls through from the end. */
export function loadedTitles(page: Page): Promise<string[]> {
  return list(page)
    .locator('.vz-summary-list')
    .evaluate(async (scroller) => {
      // Neighbouring views overlap, and the set keeps a title once, in the order first seen. Two
      // cards with the same title therefore count as one.
      const titles = new Set<string>();
      // Two frames, so that the cards for the new position have been drawn before they are read.
      const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
      scroller.scrollTop = scroller.scrollHeight;
      // Moves up one view at a time. With 2500 pixels of content in a view of 1000 it stops at
      // 1500, 500 and 0, as the browser doesn't go below 0. `isAtTop` is set before the titles are
      // read, so the topmost view is still included.
      for (let isAtTop = false; !isAtTop; scroller.scrollTop -= scroller.clientHeight) {
        await frame();
        isAtTop = scroller.scrollTop === 0;
        for (const title of scroller.querySelectorAll('.vz-summary-task__title')) titles.add(title.textContent);
      }
      return [...titles];
    });
}
