/*
 * Runs the signed-in desktop window against the test service and checks what reaches beyond the
 * page: the window title, the tray count, addresses opened outside, and the updater. The tray
 * count is caught on its way through the bridge by `watchTrayCount`, which therefore has to be set
 * up before the messages or the kick that change it. The updater talks to a small server of its
 * own, whose routes the test fills in as it goes.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import { startSmallServer } from '../shell/smallServer';
import { startSignedIn, useUpdater } from '../shell/steps';
import { test } from '../support/desktop';
import { loginForm, menu, press, switcher } from '../support/steps';
import { boAsksAnn, contacts, currentMenu } from './steps';

/** Linux has no tray to look at, and the bridge is frozen: a breakpoint that never stops notes what it is given. */
async function watchTrayCount(page: Page): Promise<() => Promise<unknown>> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Debugger.enable');
  // The evaluation hands back a reference to the function, and its `objectId` is what the
  // breakpoint is attached to.
  const { result } = await devtools.send('Runtime.evaluate', { expression: 'zunoDesktop.conversation.setUnreadCount' });
  // The condition is evaluated at each call, inside the function, so it depends on a variable
  // named `values` being in scope there. `void` makes its result undefined, which never counts as
  // true, so the page runs on while the number is stored and logged.
  await devtools.send('Debugger.setBreakpointOnFunctionCall', {
    objectId: result.objectId ?? '',
    condition: 'void (typeof values[0] === "number" && console.log("tray", (window.trayCount = values[0])))',
  });
  return () => page.evaluate('window.trayCount');
}

test('the menus work, the title counts conversations and the tray messages', async ({ desktop, service }) => {
  const ann = await service.signIn('ann');
  // The muted group no longer counts in the title. Just Bo's conversation remains, so his three
  // messages give 3 in the tray but (1) in the title.
  await service.call(ann, 'PUT', 'groups/design/setting', { mute: 1 });
  const page = await startSignedIn(desktop, 'ann');
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  const address = page.url();

  await menu(page, 'Contacts').click();
  await contacts(page).getByRole('button', { name: 'Bo Berg' }).waitFor();
  await expect.poll(() => page.title()).toBe('Contacts - 穗澜');

  const trayCount = await watchTrayCount(page);
  await boAsksAnn(service, 3);
  await expect.poll(trayCount).toBe(3);
  expect(await page.title()).toBe('(1) Contacts - 穗澜');

  await menu(page, 'Chats').click();
  expect([await currentMenu(page), await page.title()]).toEqual(['Chats', '(1) Chats - 穗澜']);

  await switcher(page).click();
  await press(page, 'Organization management');
  await expect.poll(() => desktop.opened()).toEqual([`${service.origin}/admin/space?spaceId=${SAMPLE_SPACES.acme}`]);
  // The organization page was opened outside, so the window still has its first address, and no
  // script error occurred on the way.
  expect([page.url(), errors]).toEqual([address, []]);
});

test('the tray forgets the count of a user who is kicked', async ({ desktop, service }) => {
  const page = await startSignedIn(desktop, 'ann');
  await expect.poll(() => page.title()).toBe('(1) Chats - 穗澜');
  const counts: unknown[] = [];
  await watchTrayCount(page);
  // Console lines are collected in the test itself, so they would outlast a page that loads anew
  // and loses `window.trayCount`.
  page.on('console', (line) => line.text().startsWith('tray ') && counts.push(line.text()));
  await service.im('kick', 'ann');
  await loginForm(page).waitFor();
  expect(counts.at(-1)).toBe('tray 0');
});

test('a failed update check shows a toast, and a cancelled download none', async ({ desktop }) => {
  const updater = await startSmallServer();
  // Has to come before the start, because the program checks for updates by itself once it runs.
  useUpdater(desktop, `${updater.origin}/`);

  const page = await startSignedIn(desktop, 'bo');
  // The path of this first request is reused below for the offer. Until then the server has no
  // route for it, so the check by hand fails and shows the toast.
  const silentCheck = await vi.waitUntil(() => updater.requests[0], 10_000);
  await press(page, 'Settings');
  await page.getByRole('radio', { name: '简体中文' }).click();
  await press(page, '帮助与关于');
  await press(page, '检查更新');
  const failure = page.getByRole('alert');
  await failure.getByText('检查更新失败，请稍后重试').waitFor();
  await failure.getByRole('button').click();
  await failure.waitFor({ state: 'detached' });

  const offer = { version: '99.0.0', url: `${updater.origin}/zuno.deb`, sha256: '0'.repeat(64), notes: '更快了' };
  updater.routes[silentCheck.path] = (response) => response.end(JSON.stringify(offer));
  // 42 of 100 announced bytes are written and the response is never ended. The download thus
  // stands at 42% until it is cancelled.
  updater.routes['/zuno.deb'] = (response) => response.writeHead(200, { 'content-length': 100 }).write('x'.repeat(42));
  await press(page, '检查更新');
  const dialog = page.getByRole('dialog', { name: '检测更新' });
  await dialog.getByText('更快了').waitFor();
  await press(page, '更新');
  await dialog.getByText('42%').waitFor();
  await press(page, '取消');
  await dialog.waitFor({ state: 'detached' });
  expect(await failure.count()).toBe(0);
});
