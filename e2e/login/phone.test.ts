/*
 * Covers what a phone is used for on the login page: signing in with a QR code and downloading the
 * app. The service plays the phone through qr, so each expire, scan or confirm has to come while
 * the code it is meant for is the current one.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, mainWindow, press, shows, stored } from '../support/steps';

test('the phone scans and confirms a QR code, also after one expired and one could not be redeemed', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile();
  const code = page.getByRole('img', { name: 'QR login' });
  await page.goto('/');
  await press(page, 'QR login');
  const first = await code.innerHTML();
  await service.qr('expire');
  // An expired code is replaced without a click, which shows in the changed markup of the image.
  await expect.poll(() => code.innerHTML()).not.toBe(first);

  await service.fault({ path: 'user/login_authcode', status: 500, times: 1 });
  await service.qr('confirm', 'bo');
  await press(page, 'QR code expired. Click to refresh.');
  // Three codes by now: the first, the one after the expiry, and the one fetched by the click.
  await expect.poll(() => service.requests('user/loginuuid')).toHaveLength(3);
  await code.waitFor();

  await service.qr('scan', 'ann');
  await page.locator('img[src*="users/ann/avatar"]').waitFor();
  await service.qr('confirm', 'ann');
  await mainWindow(page).waitFor();
  expect(await stored(page, 'uid')).toBe('ann');
});

test('a download popover opens under the pointer, can be pinned, and recovers from a failure', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile();
  const popover = page.getByRole('dialog', { name: 'Scan to download' });
  const android = button(page, /Android/);
  // An address that is no web link counts as a failed download link. The fault holds for one
  // request, so the retry gets the real one.
  await service.fault({ path: 'common/updater/android', body: { url: 'javascript:alert(1)' }, times: 1 });
  await page.goto('/');

  await android.click();
  // The click has pinned the popover, so it stays when the pointer leaves; the one opened by
  // hovering further down closes.
  await page.mouse.move(0, 0);
  await shows(page, 'Could not load download link');
  await press(page, 'Retry');
  expect(await popover.getByRole('link').getAttribute('href')).toBe(`${service.origin}/apps/android`);
  await page.keyboard.press('Escape');
  await popover.waitFor({ state: 'detached' });

  await button(page, /iOS/).hover();
  await popover.getByRole('img', { name: 'TestFlight installation QR code' }).waitFor();
  await page.mouse.move(0, 0);
  await popover.waitFor({ state: 'detached' });
});
