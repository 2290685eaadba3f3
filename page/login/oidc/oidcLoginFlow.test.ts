/*
 * Drives OidcLoginFlow through the ways a sign-on can go wrong: a return from the provider that
 * ends in an error, a stored record that cannot be used, and a shell that refuses to start. The
 * service is replaced by a stubbed fetch or a stubbed shell bridge, and fake timers let minutes of
 * polling pass at once. Where a sign-on was under way, the test also checks that no record or busy
 * flag stays behind.
 */
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { connectApp, resetApp } from '@/framework/testing/testApp';
import { recordNavigations, setPageAddress, stubShell } from '@/framework/testing/testWindow';
import { OidcLoginFlow } from './oidcLoginFlow';
import { getPendingOidcLogin, savePendingOidcLogin } from './pendingLogin';

let flow: OidcLoginFlow;

beforeEach(() => {
  vi.useFakeTimers();
  connectApp('https://service.test/v1/');
  ZERuv.remoteConfig.requestSuccess = true;
  // The id is what the pending record refers to; the name turns up in the expected error texts.
  ZERuv.remoteConfig.oidcProviders = [{ id: 'acme', name: 'Acme', authorizePath: '/authorize' }];
  flow = new OidcLoginFlow({ loginSuccess() {}, notify() {} });
});

afterEach(() => resetApp());

// The counts follow from the polling limits: 150 pending replies use up the attempts, and a
// success without user or token is a failure that ends after ten in a row. A record 300,000 ms
// old, five minutes, has expired before the first request. An error parameter in the address is
// enough even when empty.
it.each([
  { reply: { status: 0 }, requests: 150, error: 'Login timed out. Start again.' },
  { reply: { status: 0 }, age: 300_000, requests: 0, error: 'Login timed out. Start again.' },
  { reply: { status: 1, result: {} }, requests: 10, error: 'Network error. Check your connection and try again.' },
  { reply: { status: 2, msg: 'Not on the list' }, requests: 1, error: 'Not on the list' },
  { reply: { status: 2 }, requests: 1, error: 'Acme login failed. Please try again.' },
  { reply: {}, search: '?error=', requests: 0, error: 'Acme login failed. Please try again.' },
])('ends a return after $requests requests with $error', async ({ reply, age = 0, search = '', requests, error }) => {
  // Makes a new Response for each call, because a body can be read only once.
  const fetch = vi.fn(async () => Response.json(reply));
  vi.stubGlobal('fetch', fetch);
  savePendingOidcLogin({ providerId: 'acme', authcode: 'A', savedAt: Date.now() - age });

  // Not awaited yet: the polling waits for timers that only move further down. The second call
  // meets the first one still running and must leave the return to it.
  const outcome = flow.resumeOidcLoginIfPending(search);
  expect(await flow.resumeOidcLoginIfPending(search)).toEqual({ handled: false });
  await vi.runAllTimersAsync();
  expect(await outcome).toEqual({ handled: true, success: false, error });
  expect([fetch.mock.calls.length, getPendingOidcLogin(), flow.oidcResuming]).toEqual([requests, undefined, false]);
});

// Broken JSON, a wrong shape and a savedAt of the wrong type all count as no record, and then even
// an error in the address is not handled.
it.each(['{', '[]', '{"providerId":"acme","authcode":"A","savedAt":"1"}'])('ignores the record %s', async (record) => {
  sessionStorage.setItem('pending_oidc_login', record);
  expect(await flow.resumeOidcLoginIfPending('?oidc_error=1')).toEqual({ handled: false });
});

it('leaves no record behind when the shell refuses to watch the window', async () => {
  setPageAddress(SHELL_DOCUMENT_URL);
  stubShell({
    zunoDesktop: {
      oidc: {
        // The code request succeeds, so the refusal by authorizeStart is what stops the sign-on.
        httpRequest: async () => ({ __zunoOidcHttpResponse: true, ok: true, status: 200, body: { authcode: 'A' } }),
        authorizeStart: async () => ({ ok: false, code: 'invalid-origin' }),
        authorizeEnd: async () => ({ ok: true }),
      },
    },
  });
  const navigations = recordNavigations();
  await expect(flow.startOidcLogin('acme')).rejects.toThrow('Login failed');
  // The empty list shows that the page did not leave for the provider.
  expect([navigations, getPendingOidcLogin(), flow.oidcLoading]).toEqual([[], undefined, false]);
});
