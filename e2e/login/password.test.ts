/*
 * Takes the login page through sign-in by user name and e-mail address, refusals, a missing
 * configuration, registration, password reset and a change of language. The tests act on labelled
 * fields and buttons as a user would, then compare stored values and the requests the service has
 * recorded. Failures are staged with service.fault, which has to come before the step that sends
 * the request concerned.
 */
import { SAMPLE_PASSWORD } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { test } from '../support/journey';
import {
  button,
  field,
  heading,
  loginForm,
  mainWindow,
  press,
  recordPageLoads,
  shows,
  signIn,
  stored,
} from '../support/steps';

test('a user name signs in from the keyboard alone', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/login');
  await loginForm(page).waitFor();
  // Nothing is clicked first, so the account field must have the focus on its own. The line break
  // after the password acts as Enter and submits.
  await page.keyboard.type('ann');
  await page.keyboard.press('Tab');
  await page.keyboard.type(`${SAMPLE_PASSWORD}\n`);
  await mainWindow(page).waitFor();

  expect((await service.requests('user/login')).map(({ body }) => body)).toEqual([
    {
      username: 'ann',
      password: SAMPLE_PASSWORD,
      flag: 1,
      device: { device_id: expect.any(String), device_name: expect.any(String), device_model: expect.any(String) },
    },
  ]);
  expect(new URL(page.url()).pathname).toBe('/');
  expect(await stored(page, 'login_provider')).toBe('local');
  // The very first request for the spaces must already carry the token that was stored; one sent
  // too early would fail here.
  expect((await service.requests('space/my'))[0]?.headers.token).toBe(await stored(page, 'token'));
});

test('an e-mail address that the browser filled in signs in as one, also with a blank behind it', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile();
  await page.goto('/');
  // Assigning the value fires no input event, so a page that only follows those events would take
  // the fields for empty. The void keeps the element from being returned out of the page.
  const fillSilently = (input: HTMLInputElement, text: string) => void Object.assign(input, { value: text });
  await field(page, 'Account').evaluate(fillSilently, 'bo@acme.test ');
  await loginForm(page).evaluate(fillSilently, SAMPLE_PASSWORD);
  await press(page, 'Log in');
  await mainWindow(page).waitFor();
  expect(await service.requests('user/emaillogin')).toMatchObject([{ body: { email: 'bo@acme.test' } }]);
});

for (const status of [400, 401]) {
  test(`a password refused with ${status} leaves page and input, also beside a session`, async ({
    newProfile,
    service,
  }) => {
    const page = await newProfile({ user: 'bo' });
    // The message is Chinese while the page shows English, so the text shown cannot simply be the
    // service's message.
    const error = { code: 'err.server.user.bad_credentials', message: '用户名或密码错误' };
    await service.fault({ path: 'user/login', status, body: { error } });
    await page.goto('/login');
    const loads = recordPageLoads(page);
    await signIn(page, 'ann');

    await shows(page, 'Incorrect username or password');
    expect([await field(page, 'Account').inputValue(), await loginForm(page).inputValue()]).toEqual([
      'ann',
      SAMPLE_PASSWORD,
    ]);
    expect(await button(page, 'Log in').isEnabled()).toBe(true);
    // No page load has happened, and bo's login is still the stored one although ann's was tried.
    expect([loads, await stored(page, 'uid')]).toEqual([[], 'bo']);
  });
}

test('without a configuration the password form comes at last, and yields to a late one', async ({
  newProfile,
  service,
}) => {
  await service.fault({ path: 'common/appconfig', status: 500, times: 6 });
  const page = await newProfile();
  // The clock is replaced before the page loads, so that the page's timers run on it from the
  // start.
  await page.clock.install();
  await page.goto('/');
  await shows(page, 'Loading login configuration');
  expect(await page.getByRole('button').count()).toBe(0);

  const fallback = page.getByRole('alert').getByText('Login configuration is temporarily unavailable');
  // Each poll moves the page's clock on by 50 seconds, so three polls cover 150 seconds of waiting
  // in a moment. It goes on until the notice shows.
  await expect.poll(() => page.clock.fastForward(50_000).then(() => fallback.isVisible())).toBe(true);
  await loginForm(page).waitFor();

  await service.sso();
  // The focus event makes the page ask for the configuration again; the provider's button then
  // replaces both the password form and the notice.
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await button(page, 'Login').waitFor();
  expect([await loginForm(page).count(), await fallback.count()]).toEqual([0, 0]);
});

test('a new user registers with a mailed code and is asked to join a space', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/');
  await press(page, 'Register account');
  await heading(page, 'Create account').waitFor();
  await field(page, 'Email').fill('kim@');
  await press(page, 'Send code');
  await shows(page, 'Enter a valid email address first');

  await field(page, 'Email').fill('kim@acme.test');
  await press(page, 'Send code');
  // While the next code is barred, the button's label is a countdown such as "59s", which is what
  // the pattern matches.
  expect(await button(page, /^\d+s$/).isDisabled()).toBe(true);
  await page.locator('input[name=reg-code]:focus').fill(await service.sentCode('kim@acme.test'));
  await field(page, 'Nickname').fill('Kim');
  // Five characters, one short of the minimum of six.
  await field(page, 'Password').fill('12345');
  await shows(page, 'Password strength: Very weak');
  await press(page, 'Register');
  await page.getByRole('alert').getByText('Password must be at least 6 characters').waitFor();

  // Going to the login and back must keep address, code and nickname, since only the passwords are
  // typed again. The earlier alert must be gone as well, as the count of 0 at the end shows.
  await press(page, 'Already have an account? Log in');
  await press(page, 'Register account');
  await field(page, 'Password').fill('123456');
  await field(page, 'Confirm password').fill('123456');
  await press(page, 'Register');
  await heading(page, 'Welcome to').waitFor();
  expect([await stored(page, 'name'), await page.getByRole('alert').count()]).toEqual(['Kim', 0]);
});

test('a reset signs nobody in, leaves no password behind, and the new one works', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/');
  // Typed before the reset so that the check for empty fields further down has something to find.
  await loginForm(page).fill('forgotten-1');
  await press(page, 'Forgot password');
  await field(page, 'Registered email').fill('bo@acme.test');
  await press(page, 'Send code');
  await button(page, /^\d+s$/).waitFor();
  expect((await service.requests('user/email/sendcode'))[0]?.body).toEqual({ email: 'bo@acme.test', code_type: 2 });

  await field(page, 'Code').fill('wrong');
  await field(page, 'New password').fill('rainy-night-2');
  await field(page, 'Confirm new password').fill('rainy-night-2');
  await press(page, 'Reset password');
  await shows(page, 'Incorrect verification code');

  // Only the code is entered anew; the two new passwords have to survive the refused attempt.
  await field(page, 'Code').fill(await service.sentCode('bo@acme.test'));
  await press(page, 'Reset password');
  await shows(page, 'Password reset. Please log in.');
  await field(page, 'Account').fill('bo');
  expect(await stored(page, 'token')).toBeUndefined();
  // Reads the inputs of the reset form and the login password straight from the document, hidden
  // ones included. There must be five, and none may still hold a value.
  expect(
    await page
      .locator('input[name^=forget], input[name=password]')
      .evaluateAll((all) => all.map((one) => Reflect.get(one, 'value'))),
  ).toEqual(['', '', '', '', '']);

  await field(page, 'Password').fill('rainy-night-2');
  await press(page, 'Log in');
  await mainWindow(page).waitFor();
});

test('the language changes around the typed text and an invitation', async ({ newProfile }) => {
  const page = await newProfile();
  await page.goto('/?invite=acme-open&action=login');
  await shows(page, 'You were invited to join Acme');
  await field(page, 'Account').fill('ann');
  await page.getByRole('radio', { name: '中文' }).click();

  // The member count belongs to the invitation, so it has to change language along with the form.
  await shows(page, '5 位成员');
  expect(await field(page, '账号').inputValue()).toBe('ann');
  await page.getByRole('radiogroup', { name: '切换到 English' }).waitFor();
});
