/*
 * Tests the member tiles, the full member list, and the adding and removing of members in a
 * group's settings. The first two tests act as mia, the third as omar, who has fewer rights.
 * Results are read from the drawer and, where it matters, also from the requests that the service
 * recorded. A fault with times: 1 fails one request, so the next try of the same step goes
 * through.
 */
import { expect } from 'vitest';
import { bodiesSent } from '../me/steps';
import { test } from '../support/journey';
import { mainWindow, press, shows } from '../support/steps';
import { answer, choice, drawer, front, memberSearch, question, says, setting, startInSettings } from './steps';

test('a tile shows a new remark, and the full list pages to its end and asks again for a page that failed', async ({
  newProfile,
  service,
}) => {
  const page = await startInSettings(await newProfile({ user: 'mia' }));
  // A tile follows the person's information without asking for it.
  expect(await service.requests('channels/m00')).toEqual([]);
  await setting(page, 'Member 005').click();
  await press(page, 'Edit remark');
  await page.keyboard.type('Bosun');
  await page.keyboard.press('Enter');
  await shows(page, 'Remark updated');
  await page.keyboard.press('Escape');
  await setting(page, 'Bosun').waitFor();

  await setting(page, 'View all 126 members').click();
  const list = front(page).getByRole('list', { name: 'Members' });
  await list.getByRole('listitem').filter({ hasText: 'Olive Hart' }).getByText('@Full House').waitFor();
  // The key is pressed only once the search field has the focus. Tab then leads into the list,
  // where the arrow key moves between the rows.
  await memberSearch(page).and(page.locator(':focus')).press('Tab');
  await page.keyboard.press('ArrowDown');
  expect(await page.locator(':focus').textContent()).toBe('张三 Admin');

  // The first page is already there, so this fails the request for page 2.
  await service.fault({ path: 'groups/crew/members', status: 500, times: 1 });
  await expect
    .poll(async () => {
      // Setting scrollTop to the value it already has fires no event, so one is sent by hand. This
      // repeats until the last row says that it is number 126.
      await list.locator('..').evaluate((rows) => {
        rows.scrollTop = rows.scrollHeight;
        rows.dispatchEvent(new Event('scroll'));
      });
      return list.getByRole('listitem').last().getAttribute('aria-posinset');
    })
    .toBe('126');
  expect(await list.getByRole('listitem').last().textContent()).toContain('Member 120');
  const pages = (await service.requests('groups/crew/members')).flatMap(({ query }) => query.page ?? []);
  // Page 2 is asked for twice, since the first request failed, and no page after the last one is
  // asked for.
  expect(pages).toEqual(['1', '2', '2', '3']);

  // A Chinese name is also found by its Latin spelling, in capitals too.
  await memberSearch(page).fill('ZHANGSAN');
  await expect.poll(() => list.getByRole('listitem').allTextContents()).toEqual(['张三 Admin']);
});

test('members are removed together, and one of them can be added again at once', async ({ newProfile, service }) => {
  const page = await startInSettings(await newProfile({ user: 'mia' }));
  await press(page, 'Remove members');
  await choice(page, 'Member 001').click();
  await choice(page, 'Member 002').click();
  // Two members are chosen by now, so Escape asks before it drops them. "Stay" has to keep the
  // choice, as the next question names both.
  await memberSearch(page).press('Escape');
  await answer(page, 'Stay');
  await press(page, 'Done');
  await says(question(page), 'Remove the 2 selected members from this group? Members: Member 001, Member 002');
  // Only the removal fails, and only once. The question stays open with an alert, so it can be
  // answered a second time.
  await service.fault({ method: 'DELETE', path: 'groups/crew/members', status: 500, times: 1 });
  await answer(page, 'Remove');
  await page.getByRole('alert').waitFor();
  await answer(page, 'Remove');
  await shows(page, 'Member removed');
  // 126 less the two removed.
  await says(drawer(page), 'Chat info (124)');
  await drawer(page).locator(':focus').waitFor();

  await press(page, 'Add members');
  // Both of the removed have to be on offer at once, though only Member 001 is chosen. That makes
  // 124 + 1 = 125.
  await question(page).getByRole('checkbox', { name: 'Member 002' }).waitFor();
  await question(page).getByRole('checkbox', { name: 'Member 001' }).click();
  await answer(page, 'Confirm');
  await says(drawer(page), 'Chat info (125)');
  await setting(page, 'View all 125 members').click();
  await memberSearch(page).fill('Member 00');
  // Member 001 to Member 009 would be nine, and Member 002 is still gone.
  await expect.poll(() => front(page).getByRole('listitem').count()).toBe(8);
  expect(
    await front(page)
      .getByRole('listitem')
      .filter({ hasText: /00[12]/ })
      .allTextContents(),
  ).toEqual(['Member 001 ']);
});

test('a plain member can remove only their own bot, and once removed can be rid of the chat', async ({
  newProfile,
  service,
}) => {
  const page = await startInSettings(await newProfile({ user: 'omar' }));
  await press(page, 'Remove members');
  await says(front(page), 'My bots (1)');
  // The one checkbox is for their own bot. Other members are not offered at all.
  expect(await front(page).getByRole('checkbox').count()).toBe(1);
  await drawer(page).getByRole('button', { name: 'Back' }).click();

  await setting(page, 'View all').click();
  await press(page, 'Remove');
  await says(question(page), 'Remove the bot Ledger from this group?');
  await answer(page, 'Remove');
  await shows(page, 'Member removed');
  expect(await front(page).getByText('Ledger').count()).toBe(0);
  expect(await bodiesSent(service, 'DELETE', 'groups/crew/members')).toEqual([{ members: ['ledger'] }]);
  await says(drawer(page), 'Members (125)');
  // The button that was pressed is gone with the bot, so the focus has to be somewhere else within
  // the drawer.
  await drawer(page).locator(':focus').waitFor();

  // The removal comes from mia through the service, so the open page has to learn of it by itself.
  await service.call(await service.signIn('mia'), 'DELETE', 'groups/crew/members', { members: ['omar'] });
  await drawer(page).getByRole('button', { name: 'Back' }).click();
  await drawer(page).getByTestId('group-member-add-btn').waitFor({ state: 'detached' });
  expect(await front(page).getByText('Olive Hart').count()).toBe(0);
  // Someone who is no longer a member can still clear the chat away.
  await setting(page, 'Delete and leave').click();
  await answer(page, 'Delete and leave');
  await mainWindow(page).waitFor();
});
