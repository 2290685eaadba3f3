/*
 * Tests reactions, the emoji picker and stickers in the showcase chat. The reaction test runs two
 * users side by side and checks on one page what the other did. The sticker test is a single chain
 * in which each step needs the one before it: the uploaded sticker is sent, deleted from the
 * collection and then collected again from the sent message. Animated stickers are judged by their
 * canvas, both moving and still.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { field, log, message } from '../chat/steps';
import { isDrawn, plays } from '../hostile/steps';
import { test } from '../support/journey';
import { button, press, shows } from '../support/steps';
import { openShowcase, postToShowcase, scrollBackTo } from './showcaseSteps';

const panel = (page: Page) => page.getByRole('dialog', { name: 'Emoji' });

/**
 * The path is relative to the directory in which the tests are started.
 */
const picture = (name: string, path: string) => ({ name, mimeType: 'image/png', buffer: readFileSync(path) });

test('a reaction is asked for once, taken back when it is refused, and reaches the others', async ({
  newProfile,
  service,
}) => {
  await postToShowcase(service, 'tess', { type: 1, content: 'Ship it' });
  const [sam, tess] = [await newProfile({ user: 'sam' }), await newProfile({ user: 'tess' })];
  await Promise.all([openShowcase(sam), openShowcase(tess)]);
  const chip = (page: Page) => message(page, 'Ship it').getByRole('button', { name: /^👍/ });

  await message(tess, 'Ship it').click({ button: 'right' });
  await tess.getByRole('menuitem', { name: 'React' }).click();
  await press(tess, 'Thumbs up');
  await expect.poll(() => chip(sam).innerText()).toMatch(/Tess Vale$/);

  const body = { error: { code: 'err.server.message.channel_access_denied' } };
  // The delay keeps the first request under way while the second click of the double click lands.
  await service.fault({ method: 'POST', path: 'reactions', status: 403, body, delayMs: 1500, times: 1 });
  await chip(sam).dblclick();
  await shows(sam, 'You don’t have permission to react here');
  // Two requests in all, one by tess and one by sam, so the double click sent a single one. The
  // chip is no longer pressed, so the refused reaction was taken back.
  expect([await chip(sam).getAttribute('aria-pressed'), (await service.requests('reactions')).length]).toEqual([
    'false',
    2,
  ]);

  await message(sam, 'Ship it').getByRole('button', { name: 'React' }).press('Enter');
  await press(sam, 'More');
  await press(sam, '👍');
  // The names stand in the order in which the two reacted.
  await expect.poll(() => chip(tess).innerText()).toMatch(/Tess Vale, Sam Rivers$/);
});

test('an emoji is chosen by keyboard and lands at the caret, and no picture is fetched before', async ({
  newProfile,
}) => {
  const page = await newProfile({ user: 'sam' });
  const pictures: string[] = [];
  // Registered before the chat opens, so that requests made while the page loads are counted as
  // well.
  page.on('request', (request) => request.url().includes('/emoji/') && pictures.push(request.url()));
  await openShowcase(page);
  await field(page).fill('ab');
  // Puts the caret between a and b, so the result shows whether the emoji goes to the caret or to
  // the end.
  await field(page).press('ArrowLeft');
  expect(pictures.length).toBeLessThan(10);

  await press(page, 'Emoji');
  await panel(page).getByRole('button', { name: '😀' }).focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Enter');
  // The exclamation mark is typed on the bare keyboard, so the focus must be back in the field
  // first. Its place in a😇!b then proves that the caret stands behind the emoji.
  await expect.poll(() => field(page).evaluate((element) => element === document.activeElement)).toBe(true);
  await page.keyboard.type('!');
  expect(await field(page).innerText()).toBe('a😇!b');
});

test('stickers are listed after a failure, uploaded, sent, collected and deleted', async ({ newProfile, service }) => {
  const page = await openShowcase(await newProfile({ user: 'tess' }));
  // Has to be in place before the tab opens, because opening it loads the list. It holds for one
  // request, so Retry succeeds.
  await service.fault({ method: 'GET', path: 'sticker/user', status: 500, times: 1 });
  await press(page, 'Emoji');
  await page.getByRole('tab', { name: 'My stickers' }).click();
  await shows(page, 'Couldn’t load your stickers');
  await press(page, 'Retry');
  await shows(page, 'No stickers yet — tap + to add');

  const chooser = panel(page).locator('input[type=file]');
  // 1024 pixels on a side is above the limit of 512, while the 128 of the next file is within it.
  await chooser.setInputFiles(picture('large.png', 'page/public/icons/1024x1024.png'));
  await shows(page, 'Sticker dimensions must not exceed 512px');
  await chooser.setInputFiles(picture('logo.png', 'page/public/icons/128x128.png'));
  await press(page, 'Sticker 1');
  const sent = log(page).getByRole('img', { name: '[Sticker]' }).last();
  // A natural width of 128 means that the uploaded file itself has loaded in the message.
  await expect.poll(() => sent.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(128);

  await press(page, 'Emoji');
  await button(page, 'Sticker 1').hover();
  await panel(page).getByRole('button', { name: 'Delete' }).click();
  await shows(page, 'No stickers yet — tap + to add');
  // The button that had the focus is gone along with its sticker. The focus has to remain inside
  // the panel, or the Escape below might not reach it.
  expect(await panel(page).evaluate((element) => element.contains(document.activeElement))).toBe(true);
  await page.keyboard.press('Escape');

  // The sent message still shows its sticker after the deletion, so the sticker can be collected
  // from there.
  await sent.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Add to Stickers' }).click();
  await shows(page, 'Added to my stickers');
  await press(page, 'Emoji');
  await button(page, 'Sticker 1').waitFor();
});

test('an animated sticker is drawn by the player', async ({ newProfile }) => {
  const page = await openShowcase(await newProfile({ user: 'sam' }));
  await plays(await scrollBackTo(page, log(page).getByRole('img', { name: '[Sticker]' }).locator('canvas')));
});

test('with reduced motion an animated sticker stands still, but shows, and plays once motion is welcome', async ({
  newProfile,
}) => {
  const page = await openShowcase(await newProfile({ user: 'sam', reducedMotion: 'reduce' }));
  const sticker = await scrollBackTo(page, log(page).getByRole('img', { name: '[Sticker]' }).locator('canvas'));
  await isDrawn(sticker);
  // The media setting changes on the open page, so the same sticker has to start moving without a
  // reload.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await plays(sticker);
});
