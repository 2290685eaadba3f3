/*
 * Finds the parts of the sidebar and performs the gestures that its tests share. The locators
 * build on each other: tabs and sections are looked up inside the sidebar, and rows inside a
 * section or list, so equal names elsewhere on the page don't interfere. The helpers at the end
 * read from the service which changes the page has sent.
 */
import type { Locator, Page } from 'playwright-core';
import { connected, rowIn } from '../chat/steps';
import type { Profile, Service } from '../support/profile';

/** A profile that has never chosen a tab. */
export const newcomer = (user = 'ann'): Profile => ({ user, storage: { vz_sidebar_active_tab: '' } });

export const sidebar = (page: Page) => page.getByRole('region', { name: 'Chats', exact: true });

/**
 * The name is matched as a part, since a badge may add its count to the name of the tab.
 */
export const tab = (page: Page, name: 'Following' | 'Recent') => sidebar(page).getByRole('tab', { name });

export const activeTab = (page: Page) => sidebar(page).getByRole('tab', { selected: true });

export const section = (page: Page, name: string) => sidebar(page).getByRole('region', { name, exact: true });

/**
 * The head is itself a row, which bears the name of its section.
 */
export const sectionHead = (page: Page, name: string) => rowIn(section(page, name), name);

export const followedRow = (page: Page, name: string) => rowIn(sidebar(page).getByRole('list'), name);

/** The names of the rows in a list or a section, from the top. */
export const namesIn = (place: Locator) => place.locator('[data-object-id] .vz-row-name').allTextContents();

export const sectionNames = (page: Page) =>
  sidebar(page)
    .getByRole('region')
    .evaluateAll((sections) => sections.map(({ ariaLabel }) => ariaLabel));

/**
 * Reads at once without waiting, so callers poll while a count may still change. No badge gives 0,
 * and a shortened count such as "99+" would give NaN.
 */
export async function badgeOf(element: Locator): Promise<number> {
  const [count = 0] = await element.getByRole('img', { name: /unread/ }).allTextContents();
  return Number(count);
}

export async function startFollowing(page: Page): Promise<Page> {
  await page.goto('/');
  await connected(page);
  // Product is a section of the followed list, so the page has to open on that tab, as it does for
  // a newcomer.
  await section(page, 'Product').waitFor();
  return page;
}

/** Right-clicks, then follows the items through the menu and its submenu. */
export async function choose(row: Locator, ...items: string[]): Promise<void> {
  await row.click({ button: 'right' });
  for (const name of items) await row.page().getByRole('menuitem', { name, exact: true }).click();
}

export async function dragOnto(dragged: Locator, target: Locator): Promise<void> {
  const { mouse } = dragged.page();
  await dragged.hover();
  const box = await target.boundingBox();
  if (!box) throw new Error('The target is hidden');
  await mouse.down();
  // Moves in eight steps, so that the page sees a drag and not a single jump.
  await mouse.move(box.x + box.width / 2, box.y + box.height / 2, { steps: 8 });
  await dragged.page().locator('.vz-drag-ghost').waitFor();
  // One more pixel gives the target a move that happens after the drag has begun.
  await mouse.move(box.x + box.width / 2 + 1, box.y + box.height / 2);
  // The drop waits until the page has announced a place for it.
  await dragged
    .page()
    .getByText(/^At the place of/)
    .waitFor({ state: 'attached' });
  await mouse.up();
}

/** Method and path of the requests that change something, oldest first. */
export async function changes(service: Service, pattern: RegExp): Promise<string[]> {
  const requests = await service.requests();
  return requests
    .filter(({ method, path }) => method !== 'GET' && pattern.test(path))
    .map(({ method, path }) => `${method} ${path}`);
}

export async function bodiesOf(service: Service, path: string): Promise<unknown[]> {
  return (await service.requests(path)).filter(({ method }) => method !== 'GET').map(({ body }) => body);
}
