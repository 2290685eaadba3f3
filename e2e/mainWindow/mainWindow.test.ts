/*
 * Covers the main window from the first sign-in on: spaces, contacts, groups, the quick mute and
 * the settings. Each test starts from a fresh profile and compares the page with what the service
 * received or stored. Most values are polled, because the title, the lists and the stored settings
 * follow a press with some delay.
 */
import { getUser } from '@service/domain/users';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { chooseInSwitcher, mainWindow, menu, press, rail, signIn, storages } from '../support/steps';
import { boAsksAnn, contacts, currentMenu, openContactList, pathOf } from './steps';

test('the first sign-in leads through the onboarding into the first space', async ({ newProfile, service }) => {
  const page = await newProfile({ firstRun: true, reducedMotion: 'reduce' });
  await page.goto('/login');
  await signIn(page, 'bo');
  // The main window is already there beneath the onboarding, but `inert` keeps it from being used
  // until that is skipped.
  await page.locator('.vz-main[inert]').waitFor();
  await press(page, 'Skip onboarding and enter the main page');
  await rail(page).waitFor();
  await mainWindow(page).waitFor();

  expect([pathOf(page), await currentMenu(page)]).toEqual(['/', 'Chats']);
  await expect.poll(() => page.title()).toBe('Chats - 穗澜');
  const { acme } = SAMPLE_SPACES;
  // The space is remembered twice, as the current one and as the last one of this user.
  expect((await storages(page)).local).toMatchObject({ currentSpaceId: acme, 'zuno:last-space:bo': acme });
  await menu(page, 'Contacts').click();
  await contacts(page).getByRole('button', { name: 'Ann Lee' }).waitFor();
  expect((await service.requests(`space/${acme}/members`)).at(-1)?.headers['x-space-id']).toBe(acme);
});

test('title and contacts follow a switch of space, and a reload stays there', async ({ newProfile, service }) => {
  await boAsksAnn(service, 3);
  const page = await newProfile({ user: 'ann' });
  // A function rather than a value, so that each poll reads the list anew.
  const people = () => contacts(page).getByRole('listitem').getByRole('button').allInnerTexts();
  await page.goto('/contacts');
  // Bo's three, and the group "Design".
  await expect.poll(() => page.title()).toBe('(2) Contacts - 穗澜');
  await expect.poll(people).toHaveLength(4);

  await chooseInSwitcher(page, 'Blue Lab');
  await expect.poll(people).toEqual(['陈晨\nOwner']);
  // The number in the title belongs to the space: the two unread conversations are no longer
  // counted after the switch.
  await expect.poll(() => page.title()).toBe('Contacts - 穗澜');

  await page.reload();
  await rail(page).getByText('Blue Lab').waitFor();
  await expect.poll(people).toEqual(['陈晨\nOwner']);
});

test('of two groups pressed in one moment, the second opens', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await page.goto('/contacts');
  const groups = (await openContactList(page, 'Saved groups')).getByRole('button', { name: /Design|Launch/ });
  await expect.poll(() => groups.allInnerTexts()).toEqual(['Design', 'Launch']);
  // Both presses happen in one go inside the page. Two separate clicks from the test would leave
  // the first group time to open, and the race would not occur.
  await groups.evaluateAll((buttons: HTMLElement[]) => {
    for (const button of buttons) button.click();
  });

  await page.getByRole('main').getByRole('heading', { name: 'Launch' }).waitFor();
  expect([pathOf(page), await currentMenu(page)]).toEqual(['/', 'Chats']);
  // Only the end is compared, since an unread count may stand in front.
  await expect.poll(() => page.title()).toMatch(/Launch - 穗澜$/);
});

test('the quick mute pauses notifications, and changes nothing when that fails', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann', locale: 'zh-CN' });
  const path = 'user/notification-pause';
  const choose = (name: string) => page.getByRole('menuitem', { name }).click();
  const failure = page.getByRole('menu').getByRole('alert').getByText('保存失败，原状态未改变。');
  // Reading requests are dropped. A request without a body, such as the DELETE, is represented by
  // its method.
  const changes = async () =>
    (await service.requests(path)).filter(({ method }) => method !== 'GET').map(({ method, body }) => body ?? method);
  await page.goto('/');

  await press(page, '提醒开启');
  await choose('选择日期和时间');
  // A moment in the past is refused by the page itself: the message appears, yet no change reaches
  // the service.
  await page.getByLabel('自定义静音时间').fill('2020-01-01T09:00');
  await press(page, '静音到此时间');
  await failure.waitFor();
  await page.keyboard.press('Escape');
  await rail(page).locator('[aria-label=提醒开启]:focus').waitFor();
  expect(await changes()).toEqual([]);

  // Just the first attempt fails, and the retry sends the same choice again. That is why the list
  // at the end holds 30 minutes twice before the DELETE that resumes notifications.
  await service.fault({ method: 'PUT', path, status: 500, times: 1 });
  await press(page, '提醒开启');
  await choose('静音 30 分钟');
  await failure.waitFor();
  await press(page, '重试');
  await page.getByRole('menu').waitFor({ state: 'detached' });

  await press(page, '已静音');
  await choose('恢复提醒');
  await menu(page, '提醒开启').waitFor();
  expect(await changes()).toEqual([{ duration: '30m' }, { duration: '30m' }, 'DELETE']);
});

test('the settings change the language at once, and it lasts, as a stored theme does', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  await page.goto('/contacts');
  await press(page, 'Settings');
  // Written while the page is already drawn. It is examined after the reload, which session
  // storage survives.
  await page.evaluate(() => sessionStorage.setItem('theme-mode', '1'));
  await page.getByRole('radio', { name: '简体中文' }).click();
  // The dialog is still open and already carries its new name, so the change needs no reload.
  await page.getByRole('dialog', { name: '设置中心' }).waitFor();
  await page.keyboard.press('Escape');
  await rail(page).locator('[aria-label=设置]:focus').waitFor();
  expect([await currentMenu(page), await page.title()]).toEqual(['通讯录', expect.stringMatching(/通讯录 - 穗澜$/)]);
  // Looks straight into the service's data, because the page could show the new language without
  // having saved it.
  await expect.poll(() => getUser(service.service, 'ann').language).toBe('zh-CN');

  await page.reload();
  await menu(page, '会话').waitFor();
  expect(await page.locator('body').getAttribute('data-theme')).toBe('dark');
});
