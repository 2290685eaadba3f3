/*
 * Signs in through an identity provider, in the browser and in the desktop window. The hook
 * switches the service to single sign-on before each test, so the login page offers a button
 * instead of the password form. signInAtProvider leads from that button through the provider and
 * back, and the chosen identity decides what follows. Ann is known and reaches the main window;
 * dana is new and lands on the bind page, to be linked by password or phone code or to get an
 * account of her own.
 */
import { PROVIDER } from '@service/sso/provider';
import { expect } from 'vitest';
import { test } from '../support/desktop';
import { button, field, heading, logOut, mainWindow, press, shows, storages, stored } from '../support/steps';
import { linkByPassword, signInAtProvider } from './steps';

test.beforeEach(({ service }) => service.sso());

test('a known identity signs in through the provider, and out again', async ({ newProfile, service }) => {
  const page = await newProfile();
  // While this is true, the status request is answered here with 0, which holds the page at
  // "Completing" long enough to be seen. Afterwards the next request goes through to the service.
  let undecided = true;
  await page.route('**/thirdlogin/authstatus?*', (route) =>
    undecided ? route.fulfill({ json: { status: 0 } }) : route.continue(),
  );
  await page.goto('/');
  await signInAtProvider(page, 'ann');
  await shows(page, 'Completing Acme ID login...');
  undecided = false;
  await mainWindow(page).waitFor();

  const [departure] = await service.requests(`auth/oidc/${PROVIDER.id}/authorize`);
  // Comparing the entries as a list fixes their order and number, so an additional parameter would
  // fail the test too.
  expect(Object.entries(departure?.query ?? {})).toEqual([
    ['authcode', expect.any(String)],
    ['return_to', `${service.origin}/login`],
    ['flag', '1'],
  ]);
  expect(await stored(page, 'login_provider')).toBe(PROVIDER.id);
  expect((await storages(page)).session).not.toHaveProperty('pending_oidc_login');

  // Read before the logout, because the token is needed afterwards to show that the service itself
  // has ended the session, not just the page.
  const token = (await stored(page, 'token')) ?? '';
  await logOut(page);
  await button(page, 'Login').waitFor();
  await expect(service.call({ token }, 'GET', 'space/my')).rejects.toMatchObject({ status: 401 });
});

test('an invitation outlasts the way to the provider, also one that leads back to the button', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile();
  await page.goto('/join/full-house');
  await press(page, 'Log in to join');
  await signInAtProvider(page, 'dana');
  await shows(page, 'Dana Reyes');
  await page.reload();
  await press(page, 'Back to login');

  // A cancelled attempt and another reload follow, and the invitation has to come through both.
  await press(page, 'Login');
  await press(page, 'Cancel');
  await shows(page, 'Acme ID login failed. Please try again.');
  await page.reload();
  await page.getByText('You were invited to join').waitFor();
  await signInAtProvider(page, 'ann');
  await mainWindow(page).waitFor();
  // The whole detour leads to a single join, sent after ann's sign-in; dana's unfinished one has
  // sent none.
  expect((await service.requests('space/join')).map(({ body }) => body)).toEqual([{ invite_code: 'full-house' }]);
});

test('a refusal at the provider and an abandoned sign-on both lead back to the button', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile();
  await page.goto('/');
  await press(page, 'Login');
  await page.getByLabel('Identity').waitFor();
  await press(page, 'Cancel');
  await shows(page, 'Acme ID login failed. Please try again.');
  expect(page.url()).toBe(`${service.origin}/login`);

  await press(page, 'Login');
  await page.getByLabel('Identity').waitFor();
  // Leaves the provider by address instead of by its button. The login page then finds a sign-on
  // still open, and the Cancel pressed next is its own.
  await page.goto('/login');
  await press(page, 'Cancel');
  await shows(page, 'Login canceled');
  expect(await button(page, 'Login').isEnabled()).toBe(true);
});

test('a new identity is linked by password and signs in directly from then on', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/');
  await signInAtProvider(page, 'dana');
  await shows(page, 'd***@acme.test');
  expect(page.url()).toBe(`${service.origin}/oidc/bind`);

  await press(page, 'Verify with Suilan password');
  // The wrong password must not use up the bind page: the second attempt runs on the same page
  // without a new sign-on.
  await linkByPassword(page, 'chen', 'wrong');
  await shows(page, 'Incorrect username or password');
  await linkByPassword(page, 'chen');
  await mainWindow(page).waitFor();
  expect([await stored(page, 'uid'), await stored(page, 'login_provider')]).toEqual(['chen', PROVIDER.id]);

  // A fresh profile knows nothing of the first one, so the link between dana and chen has to come
  // from the service.
  const later = await newProfile();
  await later.goto('/');
  await signInAtProvider(later, 'dana');
  await mainWindow(later).waitFor();
  expect(await stored(later, 'uid')).toBe('chen');
});

test('a new identity is linked by a code sent to its phone', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/');
  await signInAtProvider(page, 'dana');
  await press(page, 'Verify with SMS code');
  await shows(page, 'Verification code sent');
  await field(page, 'SMS code').fill(await service.sentCode('+12025550142'));
  await page.keyboard.press('Enter');
  await mainWindow(page).waitFor();
});

test('a new identity gets an account of its own', async ({ newProfile }) => {
  const page = await newProfile();
  await page.goto('/');
  await signInAtProvider(page, 'dana');
  await press(page, 'Create a Suilan account with SSO');
  await heading(page, 'Welcome to').waitFor();
  // The account takes its name from the identity at the provider; nobody typed one.
  expect(await stored(page, 'name')).toBe('Dana Reyes');
});

test('a bind link works neither in another window nor after a reload', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/');
  // The address with its parameters is visible only in the request, since the page drops them
  // afterwards. The wait therefore starts before the sign-on.
  const link = page.waitForRequest(/\/oidc\/bind\?/);
  await signInAtProvider(page, 'dana');
  await shows(page, 'Dana Reyes');

  const victim = await newProfile();
  await victim.goto((await link).url());
  await shows(victim, 'Invalid link. Start login again.');
  await page.reload();
  await shows(page, 'Invalid link. Start login again.');
  // Only the first opening has asked the service to bind. The other window and the reload were
  // turned away by the page itself.
  expect(await service.requests(`auth/oidc/${PROVIDER.id}/bind`)).toHaveLength(1);

  await press(page, 'Back to login');
  // A trial click waits until the button could be clicked but does not click it, so the page has
  // settled before the check that no status was asked for.
  await button(page, 'Login').click({ trial: true });
  expect(await service.requests('user/thirdlogin/authstatus')).toEqual([]);
});

test('the desktop window signs on, signs out, and links a new identity', async ({ desktop, service }) => {
  const page = await desktop.start();
  await page.getByRole('radio', { name: 'EN' }).click();
  // Marks the introduction as seen before the sign-in leads to the main window.
  await page.evaluate(() => localStorage.setItem('zuno:onboarding:seen', 'seen'));
  await signInAtProvider(page, 'ann');
  await mainWindow(page).waitFor();
  // The desktop window is stored with device flag 2, where the browser test above sends 1.
  expect([await stored(page, 'uid'), await stored(page, 'device_flag')]).toEqual(['ann', '2']);

  const token = (await stored(page, 'token')) ?? '';
  await logOut(page);
  await signInAtProvider(page, 'dana');
  await expect(service.call({ token }, 'GET', 'space/my')).rejects.toMatchObject({ status: 401 });
  await press(page, 'Verify with Suilan password');
  // The parameters of the bind link must be gone from the address here as well, before anything is
  // linked.
  expect(new URL(page.url()).search).toBe('');
  await linkByPassword(page, 'bo');
  await mainWindow(page).waitFor();
  expect([await stored(page, 'uid'), await stored(page, 'login_provider')]).toEqual(['bo', PROVIDER.id]);
});
