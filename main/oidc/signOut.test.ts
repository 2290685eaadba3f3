/*
 * Checks sign-out at the provider in three parts: the rules for the end-session address, the
 * hidden window that follows it, and the clearing of cookies and cache. The window tests ask
 * through the page's channel, give the new hidden window its network answer and then await the
 * result. The clearing tests fill the session's cookie jar and compare what is left.
 */
import type { Reply } from '@platform/memory/MemoryContents';
import { IPC_OIDC_CLEAR_AUTH_SESSION, IPC_OIDC_OPEN_EXTERNAL } from '@shared/channels';
import { describe, expect, test, vi } from 'vitest';
import { API, PROVIDER, recordLog, settled, startTestShell, useFakeClock } from '../testing/testShell';
import { validateOpenExternalUrl } from './endSessionRules';

const LOGOUT = `${PROVIDER}/logout`;
const WITH_TARGET = `${LOGOUT}?post_logout_redirect_uri=${API}/bye`;

/** Asks for a sign-out whose address the provider answers with `reply`. */
async function signOut(address: string, reply: Reply) {
  const { page, newestWindow } = await startTestShell();
  // Not awaited, because the answer comes only after the hidden window has an outcome, and its
  // network must be set up first.
  const result = page.invoke(IPC_OIDC_OPEN_EXTERNAL, address);
  const hidden = newestWindow();
  hidden.contents.network = (asked) => (asked === address ? reply : { status: 200 });
  await settled();
  return { result, hidden };
}

// Only the provider's origin is trusted here. The first address passes although its path has a
// capital and a trailing slash, and its relative returnTo stays on the provider's origin.
test.each([
  [`${PROVIDER}/oauth/Logout/?id_token_hint=x&returnTo=/bye`, undefined],
  ['', 'not-string'],
  ['/logout', 'invalid-url'],
  ['http://id.example/logout', 'scheme'],
  ['https://evil.example/logout', 'origin'],
  ['https://user@id.example/logout', 'userinfo'],
  [`${LOGOUT}#x`, 'fragment'],
  [`${LOGOUT}/now`, 'path'],
  [`${LOGOUT}?action=delete`, 'query-unknown'],
  [`${LOGOUT}?returnTo=/a&returnTo=/b`, 'redirect-duplicate'],
  [`${LOGOUT}?return_url=https://[`, 'redirect-parse'],
  [`${LOGOUT}?redirect_uri=//evil.example`, 'redirect-origin'],
])('the end-session address %j: %s', (address, reason) => {
  expect(validateOpenExternalUrl(address, new Set([PROVIDER]))).toMatchObject(reason ? { reason } : { ok: true });
});

test('a refusal opens no window and logs no query', async () => {
  const log = recordLog();
  const { page, windows } = await startTestShell();
  const result = page.invoke(IPC_OIDC_OPEN_EXTERNAL, 'https://evil.example/logout?id_token_hint=secret');
  // The one window is the shell's own.
  expect([windows.all().length, await result]).toEqual([1, { ok: false }]);
  expect(log()).toMatch(/reason=origin; hint=.+; origin=https:\/\/evil.example; pathname=\/logout; type=string$/);
  expect(log()).not.toContain('secret');
});

// Without a target the status decides. With one, reaching the target counts even with an extra
// query, and a hop to an untrusted origin is cancelled and fails.
test.each([
  [LOGOUT, { status: 200 }, true],
  [LOGOUT, { status: 500 }, false],
  [LOGOUT, { errorCode: -105 }, false],
  [WITH_TARGET, { redirect: `${API}/bye?state=1` }, true],
  [WITH_TARGET, { redirect: 'https://evil.example/bye' }, false],
])('%s answered with %j gives %s, and the hidden window goes', async (address, reply, ok) => {
  const { result, hidden } = await signOut(address, reply);
  expect([await result, hidden.isDestroyed()]).toEqual([{ ok }, true]);
  expect(hidden.options).toEqual({ width: 1, height: 1, offscreen: true });
});

test("the provider's own pages get time to run, but no more than 15 seconds", async () => {
  useFakeClock();
  const finishing = await signOut(WITH_TARGET, { status: 200 });
  const stuck = await signOut(WITH_TARGET, { status: 200 });
  // One millisecond short of the limit. The first window then reaches its target, while the other
  // still shows a page with status 200, which settles nothing when a target is awaited.
  await vi.advanceTimersByTimeAsync(14_999);
  finishing.hidden.contents.navigate(`${API}/bye`);
  await vi.advanceTimersByTimeAsync(1);
  expect([await finishing.result, await stuck.result]).toEqual([{ ok: true }, { ok: false }]);
  expect(stuck.hidden.isDestroyed()).toBe(true);
});

describe('clearing the session', () => {
  const cookie = (name: string, domain: string, path = '/') => ({ name, domain, path, secure: true });
  const FOREIGN = cookie('keep', 'other.example');
  // The cookie b has a longer path than the bare origin and is found by domain only. The cookies
  // a, b and c belong to trusted origins, FOREIGN to none.
  const JAR = [cookie('a', '.id.example'), cookie('b', 'id.example', '/auth'), cookie('c', 'api.example'), FOREIGN];

  test('removes every cookie of the trusted origins once, and no other', async () => {
    const { page, session } = await startTestShell();
    session.jar = JAR;
    // The strict comparison also rules out a partial key.
    expect(await page.invoke(IPC_OIDC_CLEAR_AUTH_SESSION)).toStrictEqual({ ok: true, cleared: 3 });
    expect([session.jar, session.cleared]).toEqual([[FOREIGN], ['authCache']]);
  });

  // Only the first call fails. One lost removal leaves two of three cookies cleared; one lost
  // listing costs the first origin with both its cookies, leaving one; the cache comes after the
  // cookies, so all three are gone by then.
  test.each([
    ['removeCookie', 2],
    ['cookies', 1],
    ['clearAuthCache', 3],
  ] as const)('goes on after a failure of %s, and says so', async (step, cleared) => {
    const { page, session } = await startTestShell();
    session.jar = JAR;
    vi.spyOn(session, step).mockRejectedValueOnce(new Error('locked'));
    expect(await page.invoke(IPC_OIDC_CLEAR_AUTH_SESSION)).toEqual({ ok: true, cleared, partial: true });
  });
});
