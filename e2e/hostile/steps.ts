import { readFile } from 'node:fs/promises';
import type { Browser, Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { threadClock } from '../bench/mainThread';
import { log, open } from '../chat/steps';
import { postFile } from '../preview/steps';
import type { Service } from '../support/profile';
import { HONEST_STICKER, STICKERS } from './payloads';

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
  // What a worker held is given back some seconds after its end.
  await expect.poll(() => memoryOf(page.context().browser())).toBeLessThan(MAX_MEMORY);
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

/** The honest one comes last, where the chat opens. */
export async function postStickers(service: Service): Promise<void> {
  const files = [];
  for (const content of [...Object.values(STICKERS), HONEST_STICKER]) {
    files.push(await postFile(service, 'sticker.json', content));
  }
  for (const { path } of files) {
    await service.message(boSends({ type: 12, url: `${service.origin}/${path}`, format: 'json' }));
  }
}

/** Counts what each click costs the page's thread, since on a busy machine any may take long. */
export async function answersAtOnce(page: Page): Promise<void> {
  const clock = await threadClock(page, ['Task']);
  for (const chat of ['Bo Berg', 'Reference', 'Bo Berg', 'Reference']) {
    const before = await clock();
    await open(page, chat);
    expect((await clock()) - before).toBeLessThan(1000);
  }
}

const pictureOf = (sticker: Locator) => sticker.evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL());

export async function isDrawn(sticker: Locator): Promise<void> {
  const empty = await sticker.evaluate(() => document.createElement('canvas').toDataURL());
  await expect.poll(() => pictureOf(sticker)).not.toBe(empty);
}

export async function plays(sticker: Locator): Promise<void> {
  await isDrawn(sticker);
  const before = await pictureOf(sticker);
  await expect.poll(() => pictureOf(sticker)).not.toBe(before);
}

export const honestSticker = (page: Page) => log(page).locator('canvas').last();

/** Of stickers, which would fill the memory if they piled up while the page is busy. */
export const picturesAfterStall = (page: Page) =>
  page.evaluate(async () => {
    let count = 0;
    const { prototype } = ImageBitmapRenderingContext;
    const take = prototype.transferFromImageBitmap;
    prototype.transferFromImageBitmap = function (picture) {
      count++;
      take.call(this, picture);
    };
    const start = performance.now();
    while (performance.now() - start < 1000);
    await new Promise((resolve) => setTimeout(resolve, 50));
    return count;
  });
