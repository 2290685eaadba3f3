/*
 * Tests how menus, pages and browser history work together, with a mailbox module supplied by the
 * test as an additional menu. `place` pairs the path with the marked menu, as the two have to
 * change together. `historyIndex` adds the position in the history, which reveals steps too many
 * or too few that the path alone would hide.
 */
import { getSpace } from '@service/domain/spaces';
import { createUser } from '@service/domain/users';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { journeyWithModule } from '../support/journeyWithModule';
import { heading, mainWindow, menu, press } from '../support/steps';
import { columnWidths, contacts, currentMenu, drag, pathOf } from './steps';

/**
 * The menu depends on `mail_on`, which is why the last test can take it away by setting it to 0.
 */
const test = journeyWithModule(new URL('./testMailbox.tsx', import.meta.url), 'testMailbox', { mail_on: 1 });

const place = async (page: Page) => [pathOf(page), await currentMenu(page)];
/**
 * The index falls when going back, whereas `history.length` would stay the same.
 */
const historyIndex = (page: Page) => page.evaluate<number>('navigation.currentEntry.index');

test('an unsaved mail holds the back button, and discarding it goes back exactly one step', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await page.goto('/');
  await menu(page, 'Contacts').click();
  await menu(page, 'Agent mailbox').click();
  await press(page, 'Write');
  await heading(page, 'Draft').waitFor();
  const index = await historyIndex(page);

  // Called inside the page, where it returns at once, so the test is free to answer the question
  // that holds the step.
  await page.evaluate(() => history.back());
  await press(page, 'Cancel');
  expect(await place(page)).toEqual(['/mail', 'Agent mailbox']);
  expect(await historyIndex(page)).toBe(index);

  await page.evaluate(() => history.back());
  await press(page, 'OK');
  await expect.poll(() => place(page)).toEqual(['/contacts', 'Contacts']);
  // One less than before: holding the step and asking twice left no extra entry behind.
  expect(await historyIndex(page)).toBe(index - 1);
});

test('visited pages stay mounted, and a long list comes back where it was', async ({ newProfile, service }) => {
  const { members } = getSpace(service.service, SAMPLE_SPACES.acme);
  // The people are put straight into the service's data before the page opens. Padding to four
  // digits keeps the names in the order of their numbers when sorted as text.
  for (let number = 1; number <= 2000; number++) {
    const { uid } = createUser(service.service, {
      uid: `u${number}`,
      name: `Member ${String(number).padStart(4, '0')}`,
    });
    members.push({ uid, role: 0 });
  }
  const page = await newProfile({ user: 'ann' });
  await page.goto('/');
  await menu(page, 'Contacts').click();
  // The wheel acts on whatever lies under the pointer, so the pointer has to be over the list
  // first.
  await contacts(page).getByRole('button', { name: 'Bo Berg' }).hover();
  await page.mouse.wheel(0, 44_000);
  const member = contacts(page).getByRole('button', { name: 'Member 1000' });
  await member.waitFor();
  const before = await member.boundingBox();
  // Of more than 2000 rows, just those near the visible part exist in the document.
  expect(await contacts(page).getByRole('listitem').count()).toBeLessThan(50);

  await menu(page, 'Agent mailbox').click();
  await menu(page, 'Chats').click();
  // The contacts page is still mounted, but a search by role passes over what is hidden.
  expect(await member.count()).toBe(0);
  await menu(page, 'Contacts').click();

  // The same box as before means the same scroll position. The three mounted pages are Contacts,
  // Agent mailbox and Chats.
  expect(await member.boundingBox()).toEqual(before);
  expect(await page.locator('[data-page-id]').count()).toBe(3);
  expect(await page.locator('[data-page-id]:visible').getAttribute('data-page-id')).toBe('/contacts');
});

test('a menu comes with the configuration, imposes its width, and goes with it', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann', storage: { 'vz-layout-left-width': '340' } });
  await page.goto('/mail');
  await expect.poll(() => currentMenu(page)).toBe('Agent mailbox');
  expect(await menu(page, 'Agent mailbox').innerText()).toBe('Agent mailbox\nMail\n99+');
  await menu(page, 'Agent mailbox').click();
  await heading(page, 'Inbox').waitFor();
  // The menu brings its own width of 250 in place of the stored 340.
  expect(await columnWidths(page)).toEqual([56, 250]);

  await drag(page, 'list', 30);
  await drag(page, 'navigation', 5);
  // The pull starts from the menu's own width: 250 + 30 = 280.
  expect(await columnWidths(page)).toEqual([180, 280]);
  expect(await menu(page, 'Agent mailbox').innerText()).toBe('Agent mailbox\n99+');

  await service.appconfig({ mail_on: 0 });
  // The page asks again when it gets the focus, but only once in five seconds.
  await page.clock.setSystemTime(Date.now() + 60_000);
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await menu(page, 'Agent mailbox').waitFor({ state: 'detached' });
  await mainWindow(page).waitFor();
  expect(await place(page)).toEqual(['/', 'Chats']);
  // The stored 340 is back, so the pull to 280 counted for that menu alone. The navigation keeps
  // its 180.
  expect(await columnWidths(page)).toEqual([180, 340]);
  expect(await page.locator('[data-page-id]').count()).toBe(1);
});
