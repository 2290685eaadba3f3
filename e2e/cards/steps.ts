/*
 * Finds cards in the chat log, lets the pilot write them, and reads back what was sent from them.
 * A chat has to be opened with openChat before the log is searched, while pilotWrites and
 * submissions talk to the service and need no page.
 */
import { SAMPLE_SPACES, WORKSHOP } from '@service/sample/sampleIds';
import type { Locator, Page } from 'playwright-core';
import type { JsonObject } from '@/imClient/frames';
import { field, log, open, start } from '../chat/steps';
import type { Service } from '../support/profile';

export const OPS = { channel_id: WORKSHOP.ops, channel_type: 2 };
export const IVY = { channel_id: 'ivy', channel_type: 1 };

const cards = (page: Page) => log(page).locator('.vz-interactive-card');

/**
 * The last match is the newest card. The text is looked up at each use, so choose words that an
 * edit leaves in place.
 */
export const cardWith = (page: Page, text: string) => cards(page).filter({ hasText: text }).last();

export const buttonIn = (card: Locator, name: string) => card.getByRole('button', { name, exact: true });

export async function openChat(page: Page, name: 'Ops' | 'Pilot'): Promise<Page> {
  await open(await start(page), name);
  return page;
}

/** Answers the card that the command brings. The word behind it makes Enter send instead of choosing a command. */
export async function askPilot(page: Page, command: string): Promise<Locator> {
  await field(page).fill(`${command} please`);
  await field(page).press('Enter');
  const answer = log(page).locator(`.vz-flow__row:has-text("${command} please") + .vz-flow__row`).last();
  await answer.locator('.ac-adaptiveCard').waitFor();
  // Fixes the answer by its message number, so later rows with the same command can't move the
  // locator.
  const seq = await answer.locator('[data-message-seq]').getAttribute('data-message-seq');
  return log(page).locator(`[data-message-seq="${seq}"]`);
}

export function pilotWrites(service: Service, payload: JsonObject) {
  return service.message({ from: WORKSHOP.pilot, ...IVY, payload: { ...payload, space_id: SAMPLE_SPACES.workshop } });
}

export async function submissions(service: Service): Promise<JsonObject[]> {
  return (await service.requests('message/card/action')).map(({ body }) => body as JsonObject);
}
