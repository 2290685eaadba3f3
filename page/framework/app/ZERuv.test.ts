/*
 * Runs the app object from start-up through changes of space to logout, with the service, the IM
 * client and the window's navigation replaced. `loadPage` plays a page load: called twice in one
 * test, it means a reload that finds what the first page stored. Tests then start the app, sign in
 * or log out, and judge the outcome by requests, connects, stored keys and the recorded
 * navigations. The order of set-up counts, since the shell and blocked storage must be in place
 * before the page loads.
 */
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { fireEvent, screen } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ImClient } from '@/imClient/ImClient';
import { ThemeMode } from '../config/VZConfig';
import { replaceImRuntime } from '../im/currentImRuntime';
import { wholePage } from '../leaving/places';
import { holdUnfinished } from '../leaving/testing/holdUnfinished';
import type { CommonDataSource } from '../registry/slots';
import { getSessionSid } from '../session/sessionScope';
import { connectApp, reloadApp, resetApp, signInApp, type TestSession } from '../testing/testApp';
import { blockStorage, recordNavigations, stubShell } from '../testing/testWindow';
import { ZERuv } from './ZERuv';

const API = 'https://chat.example/v1/';
/**
 * The `sid` names the session of this page. It returns as the ending of stored keys, which is how
 * the tests tell this session's keys from those of another window.
 */
const WEB_PAGE = 'https://web.example/?sid=abc123';
const SHELL_PAGE = `${SHELL_DOCUMENT_URL}?sid=abc123`;
const ANN = { uid: 'u1', token: 'secret-token-1' };
const END_SESSION = 'https://idp.example/oauth2/logout?client_id=x';

afterEach(() => resetApp());

/** A loaded page, not yet started, whose service answers as told and whose IM client only counts its connects. */
function loadPage(address: string, options: { stored?: TestSession; answer?: typeof fetch } = {}) {
  reloadApp(address);
  if (options.stored) {
    // Signing in needs a loaded page with the session id of the address. The second reload then
    // leaves the app with nothing but what the sign-in stored.
    signInApp(options.stored);
    reloadApp(address);
  }
  connectApp(API);
  // The `id` of 9 comes back in the start-up test as `clientMsgDeviceId`.
  const service = vi.fn(options.answer ?? (async () => Response.json({ id: 9 })));
  vi.stubGlobal('fetch', service);
  const im = new ImClient();
  const connect = vi.spyOn(im, 'connect').mockImplementation(() => {});
  replaceImRuntime(im);
  // Puts the space that is current at the time of the call into the answer, so that a test can
  // tell which request a contact list came from.
  const contactsSync = vi.fn(async () => [{ uid: `member of ${ZERuv.shared.currentSpaceId}`, name: '' }]);
  ZERuv.dataSource.commonDataSource = { contactsSync } as Partial<CommonDataSource> as CommonDataSource;
  // Cuts off the base address, so that tests compare short paths such as `common/appconfig`.
  const asked = () => service.mock.calls.map(([url]) => String(url).replace(API, ''));
  return { app: ZERuv.shared, im, connect, service, asked, contactsSync, navigations: recordNavigations() };
}

const storedKeys = () => [...Object.keys(localStorage), ...Object.keys(sessionStorage)];

describe('start-up', () => {
  it('without a session asks only for the configuration, and a login then starts the rest', async () => {
    const { app, im, connect, asked } = loadPage(WEB_PAGE);
    const sync = vi.fn();
    ZERuv.prohibitwordsService = { sync };
    app.startup();

    expect(asked()).toEqual(['common/appconfig']);
    expect(connect).not.toHaveBeenCalled();
    // Compares the whole storage, so any further key written before the login fails the test.
    expect({ ...sessionStorage }).toEqual({ 'zuno.session.sid': 'abc123', deviceId: app.deviceId, 'theme-mode': '0' });

    signInApp(ANN);
    // Storing the session is not enough; this call tells the app about it.
    ZERuv.endpoints.callOnLogin();
    // Has to poll, because the message device id arrives with the answer of the service.
    await expect.poll(() => im.config).toMatchObject({ ...ANN, deviceFlag: 1, clientMsgDeviceId: 9 });
    expect(asked()).toContain(`user/devices/${app.deviceId}`);
    expect([connect.mock.calls.length, sync.mock.calls.length]).toEqual([1, 1]);
  });

  it('brings back theme, notification switch and device id after a reload', () => {
    const first = loadPage(WEB_PAGE).app;
    first.startup();
    ZERuv.config.themeMode = ThemeMode.dark;
    first.notificationIsClose = true;
    // The document survives the simulated reload. Without this line the attribute left by the
    // first app would satisfy the check.
    document.body.removeAttribute('theme-mode');

    const { app } = loadPage(WEB_PAGE);
    app.startup();
    expect(app).toMatchObject({ deviceId: first.deviceId, notificationIsClose: true });
    expect(document.body).toHaveAttribute('theme-mode', 'dark');
    expect(document.body).toHaveAttribute('data-theme', 'dark');
  });

  it("makes a desktop with a browser's session sign in again, once and under the same session id", () => {
    stubShell();
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    // Flag 1 marks a browser's session and flag 2 a desktop's, so a page in the shell finds one
    // that does not fit.
    const { app, im, connect } = loadPage(SHELL_PAGE, { stored: { ...ANN, deviceFlag: 1 } });
    app.startup();

    expect(warn).toHaveBeenCalledWith(
      '[im] device flag mismatch detected at startup (stored=1, expected=2); starting one-shot re-login',
    );
    expect([app.isLogined(), connect.mock.calls.length]).toEqual([false, 0]);
    // The marker records that the repeated sign-in was already asked for, which keeps a lasting
    // mismatch from causing one sign-in after another.
    expect(storedKeys()).toContain('zuno.device-flag-migration.v1:abc123');

    signInApp({ ...ANN, deviceFlag: 2 });
    ZERuv.endpoints.callOnLogin();
    expect([connect.mock.calls.length, im.config.deviceFlag]).toEqual([1, 2]);
    // A sign-in with the right flag clears the marker again.
    expect(storedKeys().join()).not.toContain('device-flag-migration');

    loadPage(SHELL_PAGE).app.startup();
    expect(ZERuv.shared.isLogined()).toBe(true);
  });

  it("refuses to connect a desktop with the wrong flag, but lets a browser use a desktop's session", async () => {
    // The rule is one-sided: flag 2 in a browser connects, while flag 1 on a desktop leads to the
    // login page.
    const browser = loadPage(WEB_PAGE, { stored: { ...ANN, deviceFlag: 2 } });
    browser.app.startup();
    expect(browser.connect).toHaveBeenCalledOnce();

    // Another session id, so that the desktop does not find the browser's stored session.
    const desktop = loadPage('https://web.example/?sid=zzzzzz');
    desktop.app.startup({ isPC: true });
    signInApp({ ...ANN, deviceFlag: 1 });
    ZERuv.endpoints.callOnLogin();
    await expect.poll(() => desktop.navigations).toEqual(['replace /login']);
    expect(desktop.connect).not.toHaveBeenCalled();
  });

  it('starts, signs in and logs out with blocked storage', async () => {
    blockStorage();
    const { app, connect, navigations } = loadPage(WEB_PAGE);
    app.startup();
    signInApp(ANN);
    ZERuv.endpoints.callOnLogin();
    // With storage blocked, the session id is still known, as it stands in the address.
    expect([getSessionSid(), connect.mock.calls.length]).toEqual(['abc123', 1]);

    await app.logoutUserInitiated();
    expect([app.isLogined(), navigations]).toEqual([false, ['replace /login']]);
  });

  it('writes no token to the console when every request fails', async () => {
    const lines: unknown[] = [];
    for (const level of ['log', 'warn', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation((...line) => void lines.push(line));
    }
    const answer = async () => Response.json({ msg: 'down' }, { status: 503 });
    const { app } = loadPage(WEB_PAGE, { stored: { ...ANN, loginProvider: 'acme' }, answer });
    // Makes the word list send a real request, so that its failure reaches the console too.
    ZERuv.prohibitwordsService = { sync: () => ZERuv.apiClient.get('message/prohibit_words/sync') };
    app.startup();
    window.dispatchEvent(new Event('focus'));
    await app.logoutUserInitiated();

    // Waiting for the full number of lines makes sure that the search below does not run before
    // the last failure is logged.
    await expect.poll(() => lines).toHaveLength(5);
    // Plain JSON would hide the places where a token could sit: the stack and cause of an error
    // are not enumerable, and `Headers` turns into an empty object.
    const logged = JSON.stringify(lines, (_, value) => {
      if (value instanceof Error) return { ...value, stack: value.stack, cause: value.cause };
      return value instanceof Headers ? [...value] : value;
    });
    // Proves that the failures were really captured; with no errors in the lines, the check for
    // the token would pass without meaning.
    expect(logged).toContain('HttpError');
    expect(logged).not.toContain(ANN.token);
  });
});

it('coming to the foreground is always announced, but asks the service at most every five seconds', () => {
  // Replaces the clock alone, so promises and real timers go on as usual.
  vi.useFakeTimers({ toFake: ['Date'] });
  const { app, asked } = loadPage(WEB_PAGE);
  const announced = vi.fn();
  ZERuv.mittBus.on('vz:app-foreground', announced);
  app.setupRemoteConfigForegroundRefresh();
  // The second call must add no second listener, or the three focus events would be announced six
  // times.
  app.setupRemoteConfigForegroundRefresh();

  // The focus events come at 0, 4999 and 5000 ms. The first and the third ask the service; the
  // second falls inside the five seconds.
  for (const pause of [0, 4999, 1]) {
    vi.advanceTimersByTime(pause);
    window.dispatchEvent(new Event('focus'));
  }
  expect([announced.mock.calls.length, asked().length]).toEqual([3, 2]);
});

it.each(['before', 'after'])('asks for the contacts once when the space is entered %s the start', async (when) => {
  const { app, contactsSync } = loadPage(WEB_PAGE, { stored: ANN });
  if (when === 'before') app.currentSpaceId = 'a';
  app.startup();
  // In the `before` case this sets the same space again, which must not cause a second request.
  app.currentSpaceId = 'a';
  await vi.waitFor(() => expect(contactsSync).toHaveBeenCalledOnce());
});

it("a change of space replaces the contacts by the new space's, and drops the late answer of the old", async () => {
  const { app } = loadPage(WEB_PAGE, { stored: ANN });
  app.startup();
  app.currentSpaceId = 'a';
  // Follows at once, while the request for `a` is still open. Its answer names `member of a` and
  // must not replace the list of `b`.
  app.currentSpaceId = 'b';
  await expect.poll(() => ZERuv.dataSource.contactsList).toEqual([{ uid: 'member of b', name: '' }]);
  // Two changes of space, two steps of the counter.
  expect(app.spaceRevision).toBe(2);
});

describe('logout', () => {
  it('after an expired session leaves once, and takes along what is its own', async () => {
    const expired = async () => Response.json({ error: { code: 'err.shared.auth.token_expired' } }, { status: 401 });
    const { app, navigations } = loadPage(WEB_PAGE, { stored: ANN, answer: expired });
    ZERuv.loginInfo.load();
    app.currentSpaceId = 's1';
    // Keys of another session and the language setting, which this logout has to leave alone.
    const others = ['tokenzzzzzz', 'uidzzzzzz', 'zuno:locale'];
    for (const key of ['currentSpaceId', ...others]) localStorage.setItem(key, 'x');

    // Three requests fail with 401 together and an explicit logout follows, yet one navigation is
    // expected.
    await Promise.allSettled(['a', 'b', 'c'].map((path) => ZERuv.apiClient.get(path)));
    await app.logout();
    await expect.poll(() => navigations).toEqual(['replace /login']);
    // Lists all that may remain. The added `currentSpaceId` is missing here, while the token and
    // uid of session `zzzzzz` are still present.
    expect(storedKeys()).toEqual([
      'zuno.session.last_sid',
      ...others,
      'zuno.session.ended_logins',
      'zuno.session.sid',
      'zuno.session.uid',
    ]);
    expect(app.currentSpaceId).toBe('');
  });

  it('loads a link anew although its fragment would only scroll', async () => {
    const { app, navigations } = loadPage('https://web.example/s/T-9#top');
    // The way back equals the current address. Replacing an address by one with the same path and
    // a fragment does not load the document, hence the `reload` after it.
    app.wayBack = '/s/T-9#top';
    await app.logout();
    expect(navigations).toEqual(['replace /s/T-9#top', 'reload']);
  });

  it("in the shell clears the shell's session and reloads its document, whatever fails on the way", async () => {
    // The rejection shows that a failing shell does not keep the page from leaving.
    const clearAuthSession = vi.fn(() => Promise.reject(new Error('IPC unavailable outside app shell')));
    stubShell({ zunoDesktop: { oidc: { clearAuthSession } } });
    const { app, navigations } = loadPage(SHELL_PAGE, { stored: { ...ANN, deviceFlag: 2 } });
    app.startup();
    // Moves away from the start address, so that the navigation below must lead to the shell
    // document and not to the current path.
    ZERuv.route.syncPath('/contacts');

    await app.logout();
    expect(clearAuthSession).toHaveBeenCalledOnce();
    expect(navigations).toEqual([`replace ${SHELL_PAGE}`]);
    expect(storedKeys().join()).not.toContain('token');
  });

  it('leaves the page although a listener throws', async () => {
    const { app, navigations } = loadPage(WEB_PAGE);
    // Throws in the middle of the logout, where an uncaught error would leave a signed-out user on
    // the old page.
    ZERuv.mittBus.on('vz:auth-state-changed', () => {
      throw new Error('broken view');
    });
    await app.logout();
    expect(navigations).toEqual(['replace /login']);
  });

  // Each way of logging out announces itself by its own event, and both have to wait for their
  // listeners.
  it.each([
    ['vz:session-ended', () => ZERuv.shared.logout()],
    ['vz:signing-out', () => ZERuv.shared.logoutUserInitiated()],
  ] as const)('stays on the page until the listeners to "%s" are done', async (event, logout) => {
    const { navigations } = loadPage(WEB_PAGE);
    let finish = () => {};
    const disk = new Promise<void>((resolve) => {
      finish = resolve;
    });
    // The event hands over a list. A listener adds a promise to it, and the logout goes on once
    // that promise is settled.
    ZERuv.mittBus.on(event, (deeds) => void deeds.push(disk));
    const left = logout();
    // Gives all steps that are ready a chance to run, so the empty list below means waiting and
    // not merely that the logout has yet to begin.
    await new Promise((resolve) => setTimeout(resolve));
    expect(navigations).toEqual([]);
    finish();
    await left;
    expect(navigations).toEqual(['replace /login']);
  });
});

it('whoever logs out is asked first about what would be lost, wherever the command stands', async () => {
  const { app, navigations } = loadPage(WEB_PAGE);
  // Registers unfinished work for the whole page, which is what brings up the question.
  holdUnfinished(wholePage);
  const onAgreed = vi.fn();
  const left = app.logoutUserInitiated(onAgreed);
  const agree = await screen.findByRole('button', { name: 'Log out anyway' });
  // Until the user agrees, neither the callback nor the navigation may happen.
  expect([onAgreed.mock.calls.length, navigations]).toEqual([0, []]);
  fireEvent.click(agree);
  await left;
  expect([onAgreed.mock.calls.length, navigations]).toEqual([1, ['replace /login']]);
});

describe('logout from an identity provider', () => {
  // The stored `loginProvider` makes the logout take the way through the provider; its name
  // returns in the request path.
  function signedIn(address: string, answer?: typeof fetch) {
    const page = loadPage(address, { stored: { ...ANN, loginProvider: 'acme' }, answer });
    ZERuv.loginInfo.load();
    return page;
  }

  it('goes there, also when the connection is kicked meanwhile', async () => {
    const { app, service, navigations } = signedIn(WEB_PAGE, async () => {
      // A second logout runs while the first still waits for the provider's address. It must not
      // send the page to the login first.
      await ZERuv.shared.logout();
      return Response.json({ end_session_url: END_SESSION });
    });
    await app.logoutUserInitiated();
    expect(service).toHaveBeenCalledWith('/v1/auth/oidc/acme/logout', expect.objectContaining({ method: 'POST' }));
    expect(navigations).toEqual([`assign ${END_SESSION}`]);

    // Coming back from the provider loads the page anew, and no session may be found then.
    loadPage(WEB_PAGE).app.startup();
    expect(ZERuv.shared.isLogined()).toBe(false);
    expect(storedKeys().join()).not.toContain('token');
  });

  // In the third case the answer never comes by itself; the request ends only when its signal is
  // aborted.
  it.each<[string, typeof fetch]>([
    ['names no address', async () => new Response(null, { status: 204 })],
    ['names an unsafe address', async () => Response.json({ end_session_url: 'http://idp.example/logout' })],
    ['stays silent', (_, init) => new Promise((_, reject) => init?.signal?.addEventListener('abort', reject))],
  ])('ends on the login page when the service %s', async (_, answer) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const { app, navigations } = signedIn(WEB_PAGE, answer);
    // Both have to run side by side. Awaiting the logout first would hang, because the silent
    // service is given up by a timer that moves only when the clock is advanced.
    await Promise.all([app.logoutUserInitiated(), vi.advanceTimersByTimeAsync(10_000)]);
    expect([app.isLogined(), navigations]).toEqual([false, ['replace /login']]);
  });

  it('leaves nothing for the next start of the program, however long the service takes', async () => {
    // A request that never settles keeps the logout pending for the whole test.
    stubShell({ zunoDesktop: { oidc: { httpRequest: () => new Promise(() => {}) } } });
    const { app } = signedIn(SHELL_PAGE);
    app.isPC = true;
    localStorage.setItem('tokenbbbbbb', 'of another window');
    // Not awaited for that reason. The own token must be gone while the request is still open,
    // since the program may be closed at that point.
    void app.logoutUserInitiated();
    await new Promise((resolve) => setTimeout(resolve));
    expect(Object.keys(localStorage).filter((key) => key.startsWith('token'))).toEqual(['tokenbbbbbb']);
  });

  // With `ok` false the shell could not open the address. The outcome is the same: session
  // cleared, shell document loaded.
  it.each([true, false])('goes through the shell, which opens the address: %s', async (ok) => {
    const oidc = {
      httpRequest: vi.fn(async () => ({
        __zunoOidcHttpResponse: true as const,
        ok: true,
        status: 200,
        body: { end_session_url: END_SESSION },
      })),
      openExternal: vi.fn(async () => ({ ok })),
      clearAuthSession: vi.fn(async () => ({ ok: true as const, cleared: 1 })),
    };
    stubShell({ zunoDesktop: { oidc } });
    const { app, service, navigations } = signedIn(SHELL_PAGE);
    await app.logoutUserInitiated();

    // The shell gets the full address and the token with the request, whereas the browser test
    // above sees a path without its origin.
    expect(oidc.httpRequest).toHaveBeenCalledWith(
      expect.objectContaining({
        url: `${API}auth/oidc/acme/logout`,
        headers: expect.objectContaining({ token: ANN.token }),
      }),
    );
    expect(oidc.openExternal).toHaveBeenCalledWith(END_SESSION);
    expect(oidc.clearAuthSession).toHaveBeenCalledOnce();
    // The page's own `fetch` stays unused, so the request does not go out twice.
    expect(service).not.toHaveBeenCalled();
    expect(navigations).toEqual([`replace ${SHELL_PAGE}`]);
  });
});
