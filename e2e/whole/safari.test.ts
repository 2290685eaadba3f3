/*
 * Drives a page in another browser under conditions that Safari would bring about. One test hides
 * a CSS feature and measures how the text field follows its content; the other reads the computed
 * styles of what the browser positions by itself and expects no animation there.
 */
import { expect } from 'vitest';
import { front, setting, startInSettings } from '../channelSettings/steps';
import { start } from '../chat/steps';
import { test } from '../support/journey';
import { menu } from '../support/steps';

// What Safari does in its own way, as far as another browser can show it.

test('a field of several lines grows in a browser that doesn’t know `field-sizing`', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  // The patch runs before the page's own scripts, so a feature check made at load already gets the
  // altered answer.
  await page.addInitScript(() => {
    const { supports } = CSS;
    CSS.supports = (...words: [string]) => words[0] !== 'field-sizing' && supports.apply(CSS, words);
  });
  await startInSettings(page, 'Design');
  // The browser itself still knows the property, so a style has to switch it off too.
  await page.addStyleTag({ content: 'textarea { field-sizing: fixed !important }' });
  await setting(page, 'Group announcement').click();
  const field = front(page).getByRole('textbox');
  const lines = () =>
    field.evaluate((area) => area.clientHeight / Number.parseFloat(getComputedStyle(area).lineHeight));

  // Nine lines stop at six, and three after nine shows that the field shrinks again.
  for (const count of [4, 9, 3]) {
    await field.fill(Array(count).fill('word').join('\n'));
    await expect.poll(lines).toBe(Math.min(count, 6));
  }
});

test('nothing that the browser places is animated itself: in Safari it would never show', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  const animated = () =>
    page.evaluate(() => {
      const styles = [...document.querySelectorAll('*')].map((element) => getComputedStyle(element));
      const placed = styles.filter((style) => style.getPropertyValue('position-try-fallbacks') !== 'none');
      return placed.map(({ animationName }) => animationName);
    });
  await menu(page, 'Settings').hover();
  await page.getByRole('tooltip').waitFor();
  // A single entry: the tooltip alone is placed with fallbacks, and it has no animation.
  expect(await animated()).toEqual(['none']);
  await page.getByRole('button', { name: /^My profile/ }).click();
  await page.getByRole('dialog').getByText('Profile', { exact: true }).first().waitFor();
  expect(await animated()).toEqual([]);
});
