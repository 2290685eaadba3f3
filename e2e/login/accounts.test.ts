// Several windows, and several people at one computer.
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { closeSettings, openSettings, toggle } from '../settings/steps';
import { startSignedIn, xdotool } from '../shell/steps';
import { test } from '../support/desktop';
import { loginForm, logOut, mainWindow, signIn } from '../support/steps';

/**
 * The new tab shares local storage with the given one but starts with empty session storage. It
 * may show the login form or the main window, so callers wait for the one they expect.
 */
async function openTab(beside: Page): Promise<Page> {
  const page = await beside.context().newPage();
  await page.goto('/');
  return page;
}

/** The user whose login the window keeps. */
const userOf = (page: Page) => page.evaluate(() => sessionStorage.getItem(`uid${sessionStorage['zuno.session.sid']}`));

async function reload(page: Page): Promise<void> {
  // The page takes over its user's profile, and stores it.
  const profile = page.waitForResponse(/\/channels\/(ann|bo)\/1$/);
  // The wait for the profile is set up before the reload, since an earlier response would be
  // missed. Its pattern matches only ann and bo; with another user it would time out.
  await page.reload();
  await Promise.all([mainWindow(page).waitFor(), profile]);
}

test('after a logout an open tab stays who it is, and a new one opens as whoever has signed in since', async ({
  newProfile,
}) => {
  const left = await newProfile();
  await left.goto('/');
  await signIn(left, 'ann');
  await mainWindow(left).waitFor();
  const open = await openTab(left);
  await mainWindow(open).waitFor();

  await logOut(left);
  await loginForm(left).waitFor();
  await reload(open);
  expect(await userOf(open)).toBe('ann');
  // Ann's other tab is still signed in, yet a new tab must not pick up her login after the logout.
  await loginForm(await openTab(left)).waitFor();

  await signIn(left, 'bo');
  await mainWindow(left).waitFor();
  // Ann's tab reloads before the new one opens. If that reload put her login back as the shared
  // one, the last value below would be "ann" instead of "bo".
  await reload(open);
  const next = await openTab(left);
  await mainWindow(next).waitFor();
  expect(await Promise.all([left, open, next].map(userOf))).toEqual(['bo', 'ann', 'bo']);
});

test('a page that comes back from the history of its tab has no login that has ended meanwhile', async ({
  newProfile,
}) => {
  const left = await newProfile({ user: 'ann' });
  await left.goto('/');
  const [living, last] = [await openTab(left), await openTab(left)];
  for (const page of [left, living, last]) await mainWindow(page).waitFor();
  // Leaves the app within the same tab, so that goBack has a page to return to after the logout
  // elsewhere.
  await left.goto('/v1/health');
  await logOut(last);
  await loginForm(last).waitFor();

  await left.goBack();
  await loginForm(left).waitFor();
  // Where the browser has kept the page alive, it only tells it.
  await living.evaluate(() => window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
  await loginForm(living).waitFor();
});

test('a login that the service has ended takes no other user along, nor becomes one', async ({
  newProfile,
  service,
}) => {
  const ann = await newProfile({ user: 'ann' });
  await ann.goto('/');
  await mainWindow(ann).waitFor();
  const bo = await ann.context().newPage();
  // The sid in the address lets bo sign in beside ann in the same browser.
  await bo.goto('/login?sid=beside');
  await signIn(bo, 'bo');
  await mainWindow(bo).waitFor();

  await service.im('kick', 'ann');
  await loginForm(ann).waitFor();
  // Ann's window must now be treated as a visitor's. Had it slipped into bo's login, it would
  // offer the join directly.
  await ann.goto('/?invite=blue-ask');
  await ann.getByRole('button', { name: 'Log in to join' }).waitFor();
  await reload(bo);
  await mainWindow(await openTab(bo)).waitFor();
});

test('the desktop program starts as the user of its main window, whoever has left another', {
  timeout: 120_000,
}, async ({ desktop }) => {
  const main = await startSignedIn(desktop, 'ann');
  // Opens a second window through the menu by keys alone, so the path depends on the order of the
  // menus and their entries.
  xdotool(desktop, 'key', 'F10', 'Down', 'Right', 'Right', 'Right', 'Return');
  const second = await desktop.page((url) => url.pathname === '/index.html' && url.href !== main.url());
  await signIn(second, 'bo');
  await mainWindow(second).waitFor();
  await logOut(second);
  await loginForm(second).waitFor();
  // Bo's logout was the last change of login before the end. The next start must still reach ann's
  // main window without a sign-in.
  await desktop.quit();
  await mainWindow(await desktop.start()).waitFor();
});

test('notifications stay off for the user who wants none, in every window', async ({ newProfile }) => {
  const first = await newProfile({ user: 'ann' });
  await first.goto('/');
  // This tab is open before the setting changes, so it has to learn of the change from the other
  // one.
  const second = await openTab(first);
  await openSettings(first, 'Notifications and sounds');
  await toggle(first, 'Show notifications').click();
  await closeSettings(first);
  await openSettings(second, 'Notifications and sounds');
  expect(await toggle(second, 'Show notifications').isChecked()).toBe(false);

  await logOut(first);
  await signIn(first, 'bo');
  await mainWindow(first).waitFor();
  // Same browser, other user: the choice belongs to ann, and bo still has notifications on.
  await openSettings(first, 'Notifications and sounds');
  expect(await toggle(first, 'Show notifications').isChecked()).toBe(true);
});
