import { strToU8, zipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { start } from '../chat/steps';
import type { Service } from '../support/profile';
import { menu } from '../support/steps';

export const MARKET = 'market/api/v1/';

export const marketNav = (page: Page) => page.getByRole('navigation', { name: 'Markets' });

export const marketEntry = (page: Page, name: string) =>
  marketNav(page).getByRole('button', { name: new RegExp(`^${name}\\b`) });

/** The page of that title in the right pane. */
export const marketPage = (page: Page, title: string) => page.getByRole('region', { name: title, exact: true });

export const cards = (page: Page) => page.getByRole('article');

/** Known by the title that it shows. */
export const card = (page: Page, title: string) =>
  cards(page).filter({ has: page.getByRole('heading').getByText(title, { exact: true }) });

export async function openMarkets(page: Page): Promise<Page> {
  await start(page);
  await menu(page, 'Markets').click();
  await cards(page).first().waitFor();
  return page;
}

/** The queries with which that path of the market was asked, in their order. */
export const askedFor = async (service: Service, path: string) =>
  (await service.requests(MARKET + path))
    .filter((request) => request.path === MARKET + path)
    .map(({ search }) => new URLSearchParams(search));

export const scrollToEnd = (page: Page) =>
  cards(page)
    .last()
    .evaluate((card) => card.scrollIntoView());

/** One's own publications of that kind. */
export async function openMine(page: Page, type: 'skills' | 'mcp'): Promise<Page> {
  await page.goto(`/mcp-market/mine?type=${type}`);
  return page;
}

export const row = (page: Page, name: string) => page.getByRole('row', { name, exact: true });

/** What can be done with a publication, by the names of its buttons. */
export const actionsOf = (page: Page, name: string) =>
  row(page, name)
    .getByRole('cell')
    .last()
    .getByRole('button')
    .evaluateAll((all) => all.map((one) => one.ariaLabel));

/** The queue of the space's reviewers. */
export async function openReviews(page: Page): Promise<Page> {
  await page.goto('/mcp-market/review');
  await marketPage(page, 'Publication management').waitFor();
  return page;
}

interface PackageFields {
  version?: string;
  /** Stands in SKILL.md under its name. */
  text?: string;
  /** Further files, by path. */
  files?: Record<string, string>;
}

/** A package for a file field. Without a name it lacks its SKILL.md. */
export function skillPackage(name: string | undefined, { version, text = 'Does it.', files }: PackageFields = {}) {
  const lines = ['---', `name: ${name}`, 'description: A demo.', ...(version ? [`version: ${version}`] : []), '---'];
  const texts = { ...(name && { 'SKILL.md': [...lines, '', text].join('\n') }), 'notes.txt': 'Notes', ...files };
  const zip = zipSync(Object.fromEntries(Object.entries(texts).map(([path, content]) => [path, strToU8(content)])));
  return { name: `${name ?? 'nameless'}.zip`, mimeType: 'application/zip', buffer: Buffer.from(zip) };
}
