import { readFile } from 'node:fs/promises';
import type { Browser, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { open } from '../chat/steps';

/** An idle machine takes a tenth of a second, and the faults that these tests are for took half a minute. */
const LONGEST_ANSWER_MS = 8000;
const MAX_MEMORY = 1024 ** 3;
export const LONG_JOURNEY_MS = 180_000;
/** Enough for the list of chats beside a preview. */
export const WIDE = { width: 1800, height: 900 };

export async function isAtEase(page: Page, chat = 'Bo Berg'): Promise<void> {
  const before = performance.now();
  await open(page, chat);
  expect(performance.now() - before).toBeLessThan(LONGEST_ANSWER_MS);
  expect(await memoryOf(page.context().browser())).toBeLessThan(MAX_MEMORY);
}

/** Of the largest process that draws a page or a frame. */
async function memoryOf(browser: Browser | null): Promise<number> {
  const session = await browser?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send('SystemInfo.getProcessInfo')) ?? {};
  await session?.detach();
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(async ({ id }) => {
      const status = await readFile(`/proc/${id}/status`, 'utf8').catch(() => '');
      return 1024 * Number(/VmRSS:\s+(\d+)/.exec(status)?.[1] ?? 0);
    });
  return Math.max(0, ...(await Promise.all(sizes)));
}

export const boSends = (payload: object) => ({
  from: 'bo',
  channel_id: 'reference',
  channel_type: 2,
  payload: payload as JsonObject,
});
