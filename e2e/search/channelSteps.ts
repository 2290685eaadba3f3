/*
 * Gives the search tests their ways to find and work the panel. Most steps look inside the search
 * region, so that equal names elsewhere on the page do not interfere; searchesOf asks the service
 * instead.
 */
import type { Page } from 'playwright-core';
import { open, start } from '../chat/steps';
import type { Service } from '../support/profile';
import { press } from '../support/steps';

export const searchPanel = (page: Page) => page.getByRole('search');

export const keywordField = (page: Page) => page.getByRole('searchbox', { name: 'Search keywords' });

/** Those that are drawn: the rows in view and a few to either side. */
export const hits = (page: Page) => searchPanel(page).getByRole('listitem');

export const chooseTab = (page: Page, name: string) => searchPanel(page).getByRole('tab', { name }).click();

/**
 * Since only some rows are drawn, the total is read from aria-setsize on the first one.
 */
export const loadedHits = async (page: Page) => Number(await hits(page).first().getAttribute('aria-setsize'));

/**
 * The scrolling element is the parent of the list; the browser caps the position at the real end.
 */
export const scrollToEnd = (page: Page) =>
  searchPanel(page)
    .getByRole('list')
    .evaluate(({ parentElement: list }) => void list?.scrollTo({ top: list.scrollHeight }));

export async function openSearchIn(page: Page, chat: string): Promise<Page> {
  await start(page);
  await open(page, chat);
  await press(page, 'Search chat history');
  await keywordField(page).waitFor();
  return page;
}

/** The bodies of the searches that the service has seen. */
export async function searchesOf(service: Service, path = 'messages/_search'): Promise<unknown[]> {
  return (await service.requests(path)).map(({ body }) => body);
}
