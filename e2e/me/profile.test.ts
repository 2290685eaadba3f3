/*
 * Drives the Me panel as the user ann and checks both sides of each change: what the page shows
 * and what the service was asked. Faults are registered with the service before the click that
 * runs into them, and most last for one request, so the same click or key can then be repeated and
 * succeed. The first two tests read back the request bodies to prove that rejected input was never
 * sent. The last one plays the identity provider's part itself, by changing the user in the
 * service and then opening the return address.
 */
import { getUser } from '@service/domain/users';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { bodiesSent, button, dialog, openMePanel, panel, railAvatar, sees } from './steps';

const RED_GIF = Buffer.from('R0lGODlhAQABAIAAAP8AAAAAACwAAAAAAQABAAACAkQBADs=', 'base64');
const GREEN_PICTURE = Buffer.from(
  '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="400" height="300" fill="#008000"/></svg>',
);

/**
 * The wait for the chooser starts before the click, because the event may fire before the click
 * has resolved and would then be missed.
 */
async function pickAvatar(page: Page, name: string, mimeType: string, buffer: Buffer): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Change avatar').click();
  await (await chooser).setFiles({ name, mimeType, buffer });
}

/** The width of the picture in the rail and the colour in its middle. */
function railPicture(page: Page): Promise<string> {
  return railAvatar(page)
    .locator('img')
    .evaluate((image: HTMLImageElement) => {
      // Scaling the whole picture down to 3 by 3 makes pixel (1, 1) its middle. The four channel
      // bytes join with commas, so a red picture one pixel wide gives "1 px, 255,0,0,255".
      const canvas = new OffscreenCanvas(3, 3).getContext('2d');
      canvas?.drawImage(image, 0, 0, 3, 3);
      return `${image.naturalWidth} px, ${canvas?.getImageData(1, 1, 1, 1).data}`;
    });
}

test('a user edits name and gender, copies the e-mail address and switches lab mode on', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann', permissions: ['clipboard-read', 'clipboard-write'] });
  await openMePanel(page);
  const field = page.getByRole('textbox', { name: 'Name' });

  await button(page, 'Edit name').click();
  // Escape leaves the field without saving. Enter can bring it back only if the focus has returned
  // to a control that opens it, which the fill below depends on.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Enter');
  await field.fill('   ');
  await button(page, 'Save').click();
  await sees(page, 'Name is required.');

  // The fault covers one request, so the first Enter is refused and the second, with the same
  // text, goes through.
  await service.fault({ method: 'PUT', path: 'user/current', status: 400, body: { msg: 'Not now.' }, times: 1 });
  await field.fill(' Ann ');
  await page.keyboard.press('Enter');
  await sees(page, 'Not now.');
  // The second Enter is a bare key press, so it needs the focus to be still in the field after the
  // refusal.
  await field.and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Enter');
  await panel(page).getByRole('heading', { name: 'Ann', exact: true }).waitFor();
  await railAvatar(page).getByText('Ann', { exact: true }).waitFor({ state: 'attached' });

  await button(page, 'Gender Female').click();
  await dialog(page, 'Select gender').getByRole('button', { name: 'Male', exact: true }).click();
  await button(page, 'Gender Male').waitFor();
  // The name of spaces is missing here, so it was stopped in the page. The other name appears
  // twice, refused and then accepted, with its outer spaces as typed.
  expect(await bodiesSent(service, 'PUT', 'user/current')).toEqual([
    { name: ' Ann ' },
    { name: ' Ann ' },
    { sex: '1' },
  ]);

  // Alerts still open from the steps above are closed by a dispatched event, which works even
  // where a pointer could not reach their button.
  for (const alert of await page.getByRole('alert').all()) await alert.getByRole('button').dispatchEvent('click');
  await button(page, 'ann@acme.test').click();
  await sees(page, 'Copied');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('ann@acme.test');

  // count() does not wait, so this looks at the panel as it stands before the five clicks that
  // make the entry appear.
  expect(await button(page, /Experimental features/).count()).toBe(0);
  await button(page, / ID 10001$/).click({ clickCount: 5 });
  await sees(page, 'Experimental features enabled 🧪');
  await button(page, /Experimental features/).waitFor();

  await button(page, 'My QR code').click();
  await dialog(page, 'My QR code').getByRole('img', { name: 'My QR code' }).waitFor();
  // The first Escape closes the QR code and the second the panel, after which the focus has to be
  // back on the avatar that opened it.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await railAvatar(page).and(page.locator(':focus')).waitFor();
});

test('a new avatar shows in the rail; files that are too large or no pictures are refused', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  await openMePanel(page);
  const crop = dialog(page, 'Crop avatar');
  // The address of another user's picture. It is compared at the end to show that renewing ann's
  // picture leaves the others as they were.
  const addressOfBo = () => page.locator('img[src*="users/bo/avatar"]').first().getAttribute('src');
  const boBefore = await addressOfBo();

  // One byte above the limit, as 5 * 1024 * 1024 is 5,242,880.
  await pickAvatar(page, 'large.png', 'image/png', Buffer.alloc(5_242_881));
  await sees(page, 'Avatar file must be 5 MB or smaller.');
  await page.getByRole('alert').getByRole('button').click();
  await pickAvatar(page, 'broken.png', 'image/png', Buffer.from('no picture'));
  await sees(page, 'Failed to process image. Please try again.');
  await page.getByRole('alert').getByRole('button').click();
  expect(await bodiesSent(service, 'POST', 'users/ann/avatar')).toEqual([]);

  await pickAvatar(page, 'green.svg', 'image/svg+xml', GREEN_PICTURE);
  const zoomOut = crop.getByRole('button', { name: 'Zoom out' });
  // A click waits for its button to be enabled, so the button must stay usable up to the seventh
  // press and be disabled after it.
  for (let press = 0; press < 7; press++) await zoomOut.click();
  expect(await crop.getByRole('slider').getAttribute('aria-valuetext')).toBe('50%');
  expect(await zoomOut.isDisabled()).toBe(true);
  await crop.getByRole('slider').fill('1.5');

  // The dialog has to stay open after the failed upload, since the second Save below works on the
  // same crop without picking the file again.
  await service.fault({ method: 'POST', path: 'users/ann/avatar', status: 500, times: 1 });
  await crop.getByRole('button', { name: 'Save' }).click();
  await sees(page, 'Failed to upload avatar. Please try again.');
  await page.getByRole('alert').getByRole('button').click();
  // Without the service's word, the page has to renew the picture itself.
  await service.im('stop');
  await crop.getByRole('button', { name: 'Save' }).click();
  await sees(page, 'Avatar updated.');
  // 0,128,0,255 is the opaque #008000 of the drawing. Polling is needed because the rail may
  // change later than the message appears.
  await expect.poll(() => railPicture(page)).toBe('262 px, 0,128,0,255');

  // A GIF opens a preview instead of the crop dialog, and the width of 1 px expected below shows
  // that it was not scaled.
  await pickAvatar(page, 'red.gif', 'image/gif', RED_GIF);
  await dialog(page, 'Preview avatar').getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => railPicture(page)).toBe('1 px, 255,0,0,255');
  expect(await addressOfBo()).toBe(boBefore);
});

test('real-name verification leads to the identity provider and back', async ({ newProfile, service }) => {
  const provider = { id: 'corp', name: 'Corp', authorize_path: '/v1/corp', account_url: `${service.origin}/admin/` };
  await service.appconfig({ oidc_providers: [provider] });
  const page = await newProfile({ user: 'ann', storage: { login_providere2e001: 'corp' } });
  await openMePanel(page, '/?lang=en-US');

  const opening = page.waitForEvent('popup');
  await button(page, 'Real-name verification Verify').click();
  const tab = await opening;
  await tab.waitForURL('**/admin/profile/info?anchor=verification&*');
  // The new tab must have no handle on the page that opened it.
  expect(await tab.evaluate(() => window.opener)).toBeNull();

  // Months count from 0 in Date.UTC, so 2 is March, which the panel later shows as 2026-03. The
  // division turns milliseconds into seconds.
  getUser(service.service, 'ann').realName = { name: 'Annabel Lee', verifiedAt: Date.UTC(2026, 2, 15) / 1000 };
  // Without a return_to parameter the inner text is empty and new URL throws, so the test ends
  // here and not at some later step.
  const returnTo = new URL(new URL(tab.url()).searchParams.get('return_to') ?? '');
  // The second is where a user of the desktop program comes back to.
  for (const address of [returnTo.href, `/me${returnTo.search}`]) {
    await tab.goto(address);
    await sees(tab, 'Real-name verification completed');
    expect(tab.url()).not.toContain('verified');
  }
  await railAvatar(tab).click();
  await panel(tab).getByRole('heading', { name: 'Annabel Lee' }).waitFor();
  await sees(tab, 'Verified · 2026-03');
  expect(await button(tab, /^Real-name/).count()).toBe(0);
});
