import type { Locator, Page } from 'playwright-core';
import { open, start } from '../chat/steps';
import type { Service } from '../support/profile';
import { menu } from '../support/steps';
import { sentTo } from './detailSteps';

export const talk = (page: Page) => page.getByRole('log', { name: 'Summary conversation' });

/** The field's name says what a message would do now. */
export const composer = (page: Page) => page.locator('textarea');

/** The cards under the agent's answers, oldest first. */
export const cards = (page: Page, title: string | RegExp): Locator => talk(page).getByRole('article', { name: title });

export async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await composer(page).press('Enter');
}

/** In the right pane, without a chat. */
export async function openWorkbench(page: Page): Promise<void> {
  await page.goto('/');
  await menu(page, 'AI Summary').click();
  await composer(page).waitFor();
}

/** Beside a chat from which no summary was made yet. */
export async function openWorkbenchBeside(page: Page, chat: string): Promise<void> {
  await open(await start(page), chat);
  await page.getByRole('region', { name: chat, exact: true }).getByRole('button', { name: 'AI Summary' }).click();
  await composer(page).waitFor();
}

/** What was sent to the agent: as a stream, and once more in one piece. */
export async function turns(service: Service): Promise<Record<'streamed' | 'whole', Record<string, unknown>[]>> {
  const sent = async (path: string) => (await sentTo(service, 'POST', path)) as Record<string, unknown>[];
  return { streamed: await sent('agent/chat/stream'), whole: await sent('agent/chat') };
}
