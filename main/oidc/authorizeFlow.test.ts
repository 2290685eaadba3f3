/*
 * Drives a sign-on through a test shell and checks where the window ends up after callbacks,
 * failures and timeouts. A flow for code "code" and provider "corp" is armed first, and the
 * returned helpers then navigate the page, let pending work settle and read the resulting address.
 * Tests that depend on the five-minute limit install the fake clock before the shell starts, so
 * that its timers and the expiry follow the same clock.
 */
import { IPC_OIDC_AUTHORIZE_END, IPC_OIDC_AUTHORIZE_START } from '@shared/channels';
import { isSameDocument, SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { describe, expect, test, vi } from 'vitest';
import { API, PROVIDER, recordLog, settled, startTestShell, useFakeClock } from '../testing/testShell';

const AUTHORIZE = `${API}/v1/auth/oidc/corp/authorize?authcode=code`;

async function startArmed() {
  const { page, desktop } = await startTestShell();
  const home = page.address();
  page.network = (address) => (address === AUTHORIZE ? { redirect: PROVIDER } : { status: 200 });
  // The start compares only the origin of the API address, so the path /v1/ makes no difference.
  const arm = (authcode: string) => page.invoke(IPC_OIDC_AUTHORIZE_START, `${API}/v1/`, authcode, 'corp', AUTHORIZE);
  expect(await arm('code')).toEqual({ ok: true });
  return {
    page,
    arm,
    /** Without a flow, the page can't leave for the service: the address opens in the browser, like a link. */
    async isOver() {
      // The probe address is itself a login callback. With a flow still armed it would be caught,
      // end the flow and open nothing, so this returns false but changes the state; call it last.
      const before = desktop.openedAddresses.length;
      page.navigate(`${API}/login`);
      await settled();
      return desktop.openedAddresses.length > before;
    },
    /** Where the window ends up: on the shell page its query with the session id written as SID, else its address. */
    async go(address: string) {
      page.navigate(address);
      await settled();
      if (!isSameDocument(page.address(), SHELL_DOCUMENT_URL)) return page.address();
      // The whole query of the first shell address, without its question mark, becomes SID, so
      // expectations need not know the generated id.
      return new URL(page.address()).search.replace(new URL(home).search.slice(1), 'SID');
    },
  };
}

test.each([
  [[PROVIDER, 'code', 'corp', AUTHORIZE], 'invalid-origin'],
  [[API, '', 'corp', AUTHORIZE], 'invalid-flow'],
  [[API, 'code', 5, AUTHORIZE], 'invalid-flow'],
  [[API, 'code', 'corp', PROVIDER], 'invalid-flow'],
])('the start %j is refused with "%s"', async (values, code) => {
  const { page } = await startTestShell();
  expect(await page.invoke(IPC_OIDC_AUTHORIZE_START, ...values)).toEqual({ ok: false, code });
});

// The missing origin is tested before any value from the page, hence invalid-origin and not
// invalid-flow.
test('a build without an API origin arms nothing', async () => {
  const { page } = await startTestShell({ config: { oidcApiOrigin: undefined } });
  expect(await page.invoke(IPC_OIDC_AUTHORIZE_START, '', 'code', 'corp', '')).toEqual({
    ok: false,
    code: 'invalid-origin',
  });
});

// In the first case the last authcode wins but keeps the place of the first, while sid and
// __zuno_route are dropped as keys that a login callback may not carry. In the second,
// oidc_error=1 excuses the different code.
test.each([
  ['/login?authcode=x&provider=corp&authcode=code&sid=evil&__zuno_route=/x', '?authcode=code&provider=corp&SID'],
  ['/login?oidc_error=1&authcode=other', '?oidc_error=1&authcode=other&SID'],
  [
    '/oidc/bind?token=t&authcode=code&provider=corp',
    '?token=t&authcode=code&provider=corp&SID&__zuno_route=%2Foidc%2Fbind',
  ],
  ['/login', '?SID'],
])('the callback %s ends the flow on the shell page with %s', async (callback, query) => {
  const { go, isOver } = await startArmed();
  expect(await go(AUTHORIZE)).toBe(PROVIDER);
  expect(await go(API + callback)).toBe(query);
  expect(await isOver()).toBe(true);
});

// An error excuses a wrong code but not a wrong provider, and a bind callback must name both, so
// the last case fails for its missing provider.
test.each(['/login?authcode=other', '/login?error=x&provider=other', '/oidc/bind?token=t&authcode=code'])(
  'the foreign callback %s brings back the bare shell page and leaves the flow armed',
  async (callback) => {
    const { go } = await startArmed();
    await go(AUTHORIZE);
    expect(await go(API + callback)).toBe('?SID');
    expect(await go(`${API}/login?authcode=code`)).toBe('?authcode=code&SID');
  },
);

test('look-alikes of the callback pass, and a callback is also caught as a redirect', async () => {
  const { page, go } = await startArmed();
  // The path must equal /login exactly and the origin must be the API's; each of these addresses
  // misses one of the two.
  for (const address of [`${API}/login/`, `${PROVIDER}/login`]) expect(await go(address)).toBe(address);
  page.network = (address) => (address === PROVIDER ? { redirect: `${API}/login?authcode=code` } : { status: 200 });
  expect(await go(PROVIDER)).toBe('?authcode=code&SID');
});

test('a second start replaces the flow, and its end stops the watch', async () => {
  const { page, arm, go, isOver } = await startArmed();
  await arm('newer');
  // The first code is foreign once "newer" is armed. The refusal leaves that flow armed, so the
  // explicit end below is what stops the watch.
  expect(await go(`${API}/login?authcode=code`)).toBe('?SID');
  expect(await page.invoke(IPC_OIDC_AUTHORIZE_END)).toEqual({ ok: true });
  expect(await isOver()).toBe(true);
});

test('a page on the way that fails brings back the shell page, once, even when that fails too', async () => {
  const { page, go } = await startArmed();
  page.network = () => ({ errorCode: -105 });
  await go(AUTHORIZE);
  // Exactly two loads of the same address: the start and one return. A third would mean that the
  // failing shell page reloads itself.
  expect(page.loads).toEqual([page.loads[0], page.loads[0]]);
});

test('the token of a callback stays out of the log', async () => {
  const log = recordLog();
  const { page, go } = await startArmed();
  // The error repeats the full address, token included, so the log stays free of it only if the
  // query is cut from the message.
  vi.spyOn(page, 'load').mockImplementation((address) => Promise.reject(new Error(`cannot load ${address}`)));
  await go(`${API}/oidc/bind?token=secret&authcode=code&provider=corp`);
  expect(log()).toBe(`[window] load failed: cannot load ${SHELL_DOCUMENT_URL}`);
});

describe('after five minutes', () => {
  test('a callback comes too late', async () => {
    useFakeClock();
    const { go } = await startArmed();
    await go(AUTHORIZE);
    // Moving the date runs no timers, so the callback itself meets the expired flow before the
    // watchdog does.
    vi.setSystemTime(Date.now() + 300_000);
    expect(await go(`${API}/login?authcode=code`)).toBe('?SID');
  });

  test.each([
    ["on the provider's page is fetched back", AUTHORIZE, 2],
    ['that never left is not reloaded', SHELL_DOCUMENT_URL, 1],
  ])('a window %s', async (_name, address, loads) => {
    useFakeClock();
    const { page, go } = await startArmed();
    await go(address);
    await vi.advanceTimersByTimeAsync(299_000);
    expect(page.loads).toHaveLength(1);
    // The watchdog ticks many times in this span, but the first tick after expiry disarms the
    // flow, so at most one load is added.
    await vi.advanceTimersByTimeAsync(600_000);
    expect(page.loads).toHaveLength(loads);
  });
});
