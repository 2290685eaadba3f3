/*
 * A chat and the panel of its summaries are used side by side. The first test follows a new
 * summary from its order to the notice in the chat, and reloads the page to see that the notice
 * isn't sent again. The second goes the other way, from a citation in the panel to the message it
 * cites, in a wide window and in a narrow one.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { log, message, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { button, press } from '../support/steps';
import { orderSummary } from './detailSteps';

const panel = (page: Page) => page.getByRole('region', { name: 'Summaries in this chat' });

test('a chat has its summaries beside it, in a panel as wide as the user wants', async ({ newProfile, service }) => {
  // Keeps the new summary unfinished until it has been opened from the panel.
  await service.summary({ hold: true });
  await orderSummary(service, 'Just begun');
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Launch');
  const star = ann.getByTestId('summary-chat-panel-header-btn');
  await star.click();
  // The one just ordered is among the four, though it isn't finished.
  await expect.poll(() => panel(ann).getByRole('article').count()).toBe(4);

  const splitter = ann.getByRole('separator', { name: 'Width of the summaries' });
  // Bounding boxes can have fractions of a pixel; without rounding the exact comparison below
  // could miss.
  const width = async () => Math.round((await panel(ann).boundingBox())?.width ?? 0);
  const before = await width();
  await splitter.press('ArrowLeft');
  // The panel lies to the right of the splitter, so the left arrow widens it, by 16 pixels a
  // press.
  await expect.poll(width).toBe(before + 16);

  await panel(ann).getByText('Just begun').click();
  await ann.getByRole('heading', { name: 'Just begun', level: 2 }).waitFor();
  await service.summary({ hold: false });
  // The group hears of it once.
  const notices = log(ann).getByText('总结了群聊内容');
  await notices.waitFor();
  await press(ann, 'Back');
  const card = panel(ann).getByRole('article').filter({ hasText: 'Just begun' });
  await card.getByText('Completed', { exact: true }).waitFor();
  await star.click();
  await expect.poll(() => panel(ann).count()).toBe(0);

  await ann.reload();
  await open(ann, 'Launch');
  await star.click();
  await card.click();
  await ann.getByRole('heading', { name: 'Decisions' }).waitFor();
  // Opening the finished summary again, on a newly loaded page, must not announce it a second
  // time.
  expect(await notices.count()).toBe(1);
});

test('a citation leads to its message in the chat beside it, and the summary stays', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Launch');
  await ann.getByTestId('summary-chat-panel-header-btn').click();
  await panel(ann).getByText('Launch status', { exact: true }).click();
  // Two steps: the marker opens the citation, and the citation offers the way to the message.
  const follow = async (badge: string) => {
    await press(ann, badge);
    await press(ann, 'Open original →');
  };

  // The second round needs the marker `[3]`, so it can succeed only if the first jump left the
  // summary open.
  for (const [badge, text] of [
    ['[4]', 'The store has approved the build. 🚀'],
    ['[3]', 'Deal. One thread for each, so this stays readable.'],
  ] as const) {
    await follow(badge);
    await message(ann, text).waitFor();
  }
  await button(ann, '[3]').waitFor();

  // In a narrow window the panel covers the chat, and makes way for the message.
  await ann.setViewportSize({ width: 960, height: 600 });
  // Makes sure that the chat is really covered; otherwise the message found afterwards would prove
  // nothing.
  await log(ann).waitFor({ state: 'hidden' });
  await follow('[4]');
  await message(ann, 'The store has approved the build. 🚀').waitFor();
});
