/*
 * Takes a new user from the first start to the main window: through the whole intro, by keyboard
 * with reduced motion, and with backdrops or downloads that fail. Being able to open the settings
 * serves as proof that the onboarding no longer covers the window.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, press, signIn, storages } from '../support/steps';
import { backdropsDrawn, firstChapter, goToNarrative, intro, narrativeCount, openSettings, SKIP } from './steps';

/** The smallest window: without a graphics card, every pixel of the backdrop costs processor time. */
const FIRST_RUN = { firstRun: true, viewport: { width: 960, height: 600 } };

/**
 * The label wins over the text, so a button is known by what a screen reader would call it.
 */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);

test('the first run leads through the intro and the chapters, once; the settings bring the chapters back', async ({
  newProfile,
}) => {
  const page = await newProfile(FIRST_RUN);
  // Installed before the page loads, so that its timers can be skipped below instead of waited
  // for.
  await page.clock.install();
  await page.goto('/');
  await signIn(page, 'ann');

  await intro(page).waitFor();
  // Stored while the intro is still open, not at its end.
  await expect.poll(async () => (await storages(page)).local['zuno:onboarding:seen']).toBe('seen');
  expect(await button(page, 'Settings').count()).toBe(0);

  await goToNarrative(page);
  // Nobody presses "Enter guide" a second time here: the narrative goes on to the chapters as time
  // passes.
  await page.clock.fastForward(7200);
  await firstChapter(page).waitFor();
  // The workers that draw the backdrops must have ended by now, or they would go on using the
  // processor.
  await expect.poll(() => page.workers().filter((worker) => /silk|strands/.test(worker.url()))).toEqual([]);

  await expect.poll(() => focused(page)).toBe('01 Organization');
  // Escape must not close the chapters: the next two steps still find the focus moving between
  // their buttons.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Shift+Tab');
  expect(await focused(page)).toBe('Close onboarding');
  await page.keyboard.press('Tab');
  expect(await focused(page)).toBe('01 Organization');

  await press(page, '08 Create your Bot');
  await press(page, 'Finish');
  await page.clock.fastForward(1180);
  await openSettings(page);
  expect(await page.locator('html').getAttribute('data-zuno-onboarding-vt')).toBeNull();

  // Settings can be opened right after the reload, so the intro hasn't come a second time.
  await page.reload();
  await openSettings(page);
  await press(page, 'Help and about');
  await press(page, 'User guide');
  await firstChapter(page).waitFor();
  await press(page, 'Close onboarding');
  await expect.poll(() => focused(page)).toBe('Settings');
});

test('with reduced motion nothing is animated, and Enter leads through the intro', async ({ newProfile }) => {
  const page = await newProfile({ ...FIRST_RUN, user: 'ann', reducedMotion: 'reduce' });
  const animations = () => page.getByRole('dialog').evaluate((layer) => layer.getAnimations({ subtree: true }).length);
  await page.goto('/');
  await button(page, 'Start exploring').focus();
  expect(await animations()).toBe(0);

  await page.keyboard.press('Enter');
  await expect.poll(() => focused(page)).toBe('Enter guide');
  // The strands have gone with the opening: the one picture that is left must never change.
  await page.locator('canvas.is-drawing').waitFor();
  const corner = () => page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 150 } });
  // It reaches the screen a while after it is drawn.
  await page.locator('[aria-pressed=true]', { hasText: 'Unity' }).waitFor();
  // The two pictures are taken at different steps of the narrative, one at "Unity" and one at
  // "Nimble". Equal bytes mean that the backdrop stood still while the text went on.
  const before = await corner();
  await page.locator('[aria-pressed=true]', { hasText: 'Nimble' }).waitFor();
  expect((await corner()).equals(before)).toBe(true);

  await page.keyboard.press('Enter');
  await narrativeCount(page).waitFor();
  // The button keeps the focus from one stage to the next, so Enter alone is enough.
  await expect.poll(() => focused(page)).toBe('Enter guide');
  await page.keyboard.press('Enter');
  await firstChapter(page).waitFor();
  expect(await animations()).toBe(0);
});

test('a backdrop that loses its context goes, and skipping reveals the main window', async ({ newProfile }) => {
  const page = await newProfile({ ...FIRST_RUN, user: 'ann' });
  await page.goto('/');
  await backdropsDrawn(page);
  const silk = page.workers().find((worker) => worker.url().includes('silk'));
  await silk?.evaluate(() => {
    // Replaced inside the worker, so the next frame it draws makes it lose its own context. If no
    // silk worker were found, both canvases would stay and the poll below would fail.
    WebGLRenderingContext.prototype.drawArrays = function () {
      this.getExtension('WEBGL_lose_context')?.loseContext();
    };
  });
  await expect.poll(() => page.locator('canvas').count()).toBe(1);

  await press(page, SKIP);
  await openSettings(page);
});

test('without WebGL the intro works on a plain ground', async ({ newProfile }) => {
  const page = await newProfile({ ...FIRST_RUN, user: 'ann' });
  await page.route(/(silk|strands)\.worker/, async (route) => {
    const response = await route.fetch();
    await route.fulfill({
      response,
      body: `OffscreenCanvas.prototype.getContext = () => null;${await response.text()}`,
    });
  });
  await page.goto('/');
  await intro(page).waitFor();
  await expect.poll(() => page.locator('canvas').count()).toBe(0);
  await goToNarrative(page);
  await press(page, 'Enter guide');
  await firstChapter(page).waitFor();
});

test('an onboarding that cannot be downloaded leaves the main window usable', async ({ newProfile }) => {
  const page = await newProfile({ ...FIRST_RUN, user: 'ann' });
  await page.route(/\/Onboarding-.*\.js$/, (route) => route.abort());
  await page.goto('/');
  await openSettings(page);
  // The mark is missing because the intro was never shown, so a failed download doesn't use up the
  // first run.
  expect((await storages(page)).local).not.toHaveProperty(['zuno:onboarding:seen']);

  // The guide needs the same download, which is still blocked, but here the user asked for it and
  // is told.
  await press(page, 'Help and about');
  await press(page, 'User guide');
  await page.getByRole('alert').getByText('The guide couldn’t be loaded').waitFor();
});
