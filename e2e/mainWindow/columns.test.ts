/*
 * Checks the widths of the navigation and of the list beside it, always read as a pair in that
 * order. They are changed by mouse, by key and by the size of the window, and compared in whole
 * pixels.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { mainWindow } from '../support/steps';
import { chatWith, columnWidths, currentMenu, drag, handle } from './steps';

test('the columns follow the mouse and the keyboard, and keep their widths over a reload', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await page.goto('/');
  await mainWindow(page).waitFor();
  expect(await columnWidths(page)).toEqual([56, 300]);

  await drag(page, 'list', 400);
  await drag(page, 'navigation', 1);
  // The list stops at 360 however far it is pulled, and a pull of one pixel is enough to take the
  // navigation from 56 to 180.
  expect(await columnWidths(page)).toEqual([180, 360]);
  await handle(page, 'list').press('ArrowLeft');
  await page.reload();
  await mainWindow(page).waitFor();
  // One press of the arrow key takes off 16, and 360 - 16 = 344 has survived the reload.
  expect(await columnWidths(page)).toEqual([180, 344]);

  await handle(page, 'list').dblclick();
  await handle(page, 'navigation').dblclick();
  expect(await columnWidths(page)).toEqual([56, 300]);
});

test('a drag draws while it lasts, and ends when the window loses the focus', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await page.goto('/');
  await handle(page, 'list').hover();
  await page.mouse.down();
  await page.mouse.move(306, 300);
  // The button is still down. The list ends at the pointer: 306 less the 56 of the navigation is
  // 250.
  expect(await columnWidths(page)).toEqual([56, 250]);

  await page.evaluate(() => window.dispatchEvent(new Event('blur')));
  await page.mouse.move(400, 300);
  expect(await columnWidths(page)).toEqual([56, 250]);
  // The width was stored when the focus went, although the mouse button was never released.
  expect(await page.evaluate(() => localStorage.getItem('vz-layout-left-width'))).toBe('250');
});

test('in a small window the conversation covers the list, until there is room for both', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann', viewport: { width: 787, height: 600 } });
  const list = page.locator('.vz-layout-content-left');
  await page.goto('/contacts');
  await chatWith(page, 'Bo Berg');
  await page.getByRole('main').getByRole('heading', { name: 'Bo Berg' }).waitFor();
  expect([await currentMenu(page), await list.getAttribute('inert')]).toEqual(['Chats', '']);
  // At 787 pixels, one too few for both columns, the remaining 787 - 56 = 731 go to a single one.
  expect(await columnWidths(page)).toEqual([56, 731]);

  await page.setViewportSize({ width: 788, height: 600 });
  await expect.poll(() => columnWidths(page)).toEqual([56, 300]);
  expect(await list.getAttribute('inert')).toBeNull();
});
