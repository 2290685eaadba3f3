import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Locator, Page } from 'playwright-core';
import type { Service } from '../support/profile';

export const conversations = (page: Page) => page.getByRole('list', { name: 'Conversation list' });

export const row = (page: Page, name: string) =>
  conversations(page)
    .getByRole('button')
    .filter({ has: page.getByText(name, { exact: true }) });

export const unreadOf = async (page: Page, name: string) =>
  Number(
    (
      await row(page, name)
        .getByRole('img', { name: /unread/ })
        .allTextContents()
    )[0] ?? 0,
  );

export const log = (page: Page) => page.getByRole('log', { name: 'Messages' });

export const field = (page: Page) => page.getByRole('textbox', { name: /^Send / });

export const message = (page: Page, text: string) =>
  log(page)
    .getByRole('article')
    .filter({ has: page.getByText(new RegExp(`^${text}(Sending)?$`)) });

export const texts = (page: Page) => log(page).locator('.vz-message__text').allTextContents();

export const topOf = async (element: Locator) => (await element.boundingBox())?.y;

export const connected = (page: Page) => page.getByRole('img', { name: 'Connected', exact: true }).waitFor();

/** Loads the main window and waits for its list. */
export async function start(page: Page): Promise<Page> {
  await page.goto('/');
  await connected(page);
  await conversations(page).waitFor();
  return page;
}

export async function open(page: Page, name: string): Promise<void> {
  await row(page, name).click();
  await page
    .getByRole('region', { name, exact: true })
    .locator('[aria-busy=false] [data-message-seq]')
    .first()
    .waitFor();
}

export async function send(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
}

export function writeToAnn(service: Service, from: string, content: string, space_id: string = SAMPLE_SPACES.acme) {
  return service.message({ from, channel_id: 'ann', channel_type: 1, payload: { type: 1, content, space_id } });
}

/** Takes the IM server down for as long as the given steps last. */
export async function duringOutage(service: Service, pages: Page[], steps?: () => Promise<unknown>): Promise<void> {
  await service.im('stop');
  for (const page of pages)
    await page.getByRole('img', { name: 'Connected', exact: true }).waitFor({ state: 'hidden' });
  await steps?.();
  await service.im('start');
  for (const page of pages) await connected(page);
}

/** Keeps matching requests from the service until the answered function is called. */
export async function holdRequests(page: Page, pattern: string): Promise<() => void> {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(pattern, (route) => released.then(() => route.continue()));
  return release;
}
