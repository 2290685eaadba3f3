/*
 * Tests the ways into an account over HTTP: QR codes, mailed codes, registration and single
 * sign-on. The calls are made without a session, as a visitor would make them, and most checks are
 * about refusals: codes that were used, guessed or sent twice, and identities without proof. The
 * code that a person would see by mail or on a phone is reached through the sample service.
 */
import { describe, expect, it } from 'vitest';
import { SAMPLE_PASSWORD } from '../sample/sampleIds';
import { PROVIDER } from '../sso/provider';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();
const get = (path: string) => service().call(null, 'GET', path);
const post = (path: string, body?: unknown) => service().call(null, 'POST', path, body);

describe('QR sign-in', () => {
  it('gives the auth code only to the window that holds the secret, for one use', async () => {
    const { uuid, poll_secret } = await get('user/loginuuid');
    // Not awaited on purpose: the request stays open until the code is confirmed.
    const waiting = get(`user/loginstatus?uuid=${uuid}&poll_secret=${poll_secret}`);
    // Waits until the service has received the request. Otherwise the confirmation could come
    // first, and the waiting would go untested.
    await expect.poll(() => service().requests('user/loginstatus')).toHaveLength(1);
    await service().qr('confirm', 'bo');

    const { auth_code } = await waiting;
    // Without the poll secret a window learns that the sign-in went through, but gets no auth
    // code.
    expect(await get(`user/loginstatus?uuid=${uuid}`)).toEqual({ status: 'authed' });
    // The uuid is no secret, so a code built from it must not work.
    await expect(post(`user/login_authcode/${uuid}-guess`)).rejects.toMatchObject({ status: 400 });
    expect(await post(`user/login_authcode/${auth_code}`)).toMatchObject({ uid: 'bo' });
    await expect(post(`user/login_authcode/${auth_code}`)).rejects.toMatchObject({ status: 400 });
  });
});

describe('mailed codes', () => {
  const email = 'bo@acme.test';
  const send = () => post('user/email/sendcode', { email, code_type: 2 });
  const reset = (code: string) => post('user/email/forgetpwd', { email, code, new_password: 'rainy-night' });

  it('serve once, are not sent again at once, and end the logins of the old password', async () => {
    // Signs in before the reset, so that the 401 at the end shows that this older login was ended.
    const bo = await as('bo');
    await send();
    await expect(send()).rejects.toThrow('发送过于频繁');
    const code = await service().sentCode(email);
    await reset(code);
    // The code was right a moment ago and is now refused as wrong, because the reset used it up.
    await expect(reset(code)).rejects.toThrow('验证码错误');
    await expect(bo.get('space/my')).rejects.toMatchObject({ status: 401 });
  });

  it('cannot be guessed', async () => {
    await send();
    // Five wrong guesses use up the code. After them even the right one is refused, with the
    // message for an expired code.
    for (let guess = 0; guess < 5; guess++) await expect(reset(String(guess))).rejects.toThrow('验证码错误');
    await expect(reset(await service().sentCode(email))).rejects.toThrow('验证码已过期');
  });
});

it('registers no name or address twice', async () => {
  const kim = { username: 'kim', name: 'Kim', password: 'rainy-night' };
  expect(await post('user/usernameregister', kim)).toMatchObject({ uid: 'kim' });
  await expect(post('user/usernameregister', kim)).rejects.toThrow('该用户名已存在');
  // Capital letters do not make a new address. Without a code_type the code is meant for
  // registering, so an address in use is refused, while the reset above needs one.
  await expect(post('user/email/sendcode', { email: 'ANN@acme.test' })).rejects.toThrow('该邮箱已注册');
});

describe('single sign-on', () => {
  // Switches single sign-on on, then opens the provider's page with a fresh authcode and the given
  // return address. The address is returned too, so that a test can post the login form to it.
  async function depart(returnTo: string) {
    await service().sso();
    const { authcode } = await get('user/thirdlogin/authcode');
    const address = `${service().origin}${PROVIDER.authorize_path}?authcode=${authcode}&return_to=${returnTo}`;
    return { address, status: (await fetch(address)).status };
  }

  it('is off by default, and sends nobody to a foreign site', async () => {
    // Must come before depart, which switches the feature on.
    await expect(get('user/thirdlogin/authcode')).rejects.toMatchObject({ status: 404 });
    // The first begins with a slash like a local path but names another host. The second is a blob
    // address, whose origin is that of the address inside it, so comparing origins alone would
    // accept it.
    for (const address of ['//evil.test/login', 'blob:https://app.local/x'])
      expect((await depart(address)).status).toBe(400);
  });

  it('links an identity to no account that was not proven', async () => {
    const { address } = await depart('/login');
    const body = new URLSearchParams({ subject: 'dana', password: SAMPLE_PASSWORD });
    // The redirect is not followed, because its location header holds the token for the next
    // steps.
    const { headers } = await fetch(address, { method: 'POST', body, redirect: 'manual' });
    const token = new URL(headers.get('location') ?? '').searchParams.get('token');
    const step = (name: string, fields?: object) => post(`auth/oidc/${PROVIDER.id}/bind/${name}`, { token, ...fields });

    // Empty proofs count as wrong ones, and confirming without an earlier proof is refused as
    // well.
    await expect(step('verify/password', { identifier: 'olive', password: '' })).rejects.toMatchObject({ status: 401 });
    await expect(step('verify/otp/check', { code: '' })).rejects.toMatchObject({ status: 401 });
    await expect(step('confirm')).rejects.toMatchObject({ status: 401 });
    // Creating an account needs no proof, as it touches no existing one. It uses up the token, so
    // the second attempt fails.
    await step('create');
    await expect(step('create')).rejects.toMatchObject({ status: 400 });
  });
});
