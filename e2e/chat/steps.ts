import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Locator, Page } from 'playwright-core';
import type { Service } from '../support/profile';

export const conversations = (page: Page) => page.getByRole('list', { name: 'Conversation list' });

/** A thread's row names its group too, so only the row's own name counts. */
export const rowIn = (list: Locator, name: string) =>
  list.getByRole('button').filter({ has: list.page().getByTitle(name, { exact: true }) });

export const row = (page: Page, name: string) => rowIn(conversations(page), name);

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
    .filter({ has: page.locator('.vz-msg-text').getByText(text, { exact: true }) });

/** Null until the server has stored it. */
export const seqOf = (message: Locator) => message.locator('..').getAttribute('data-message-seq');

/** Of the rows that are drawn: those in view and a few to either side. */
export const texts = (page: Page) => log(page).locator('.vz-msg-text').allInnerTexts();

/** Of all loaded rows, which it scrolls through from the end. */
export function loadedTexts(page: Page): Promise<string[]> {
  return log(page).evaluate(async (list) => {
    const bySeq: string[] = [];
    const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    list.scrollTop = list.scrollHeight;
    for (let isAtTop = false; !isAtTop; list.scrollTop -= list.clientHeight) {
      await frame();
      isAtTop = list.scrollTop === 0;
      for (const row of list.querySelectorAll<HTMLElement>('[data-message-seq]')) {
        const text = row.querySelector('.vz-msg-text');
        if (text) bySeq[Number(row.dataset.messageSeq)] = text.textContent;
      }
    }
    return Object.values(bySeq);
  });
}

export const distanceToEnd = (page: Page) =>
  log(page).evaluate((list) => list.scrollHeight - list.scrollTop - list.clientHeight);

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
