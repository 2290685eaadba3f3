/*
 * Checks which screen an address and a session lead to, mostly by asking chooseScreen directly
 * instead of drawing the gate, and how a window takes up, remembers or removes a session. The
 * routes registered here answer with plain text, so a result such as "/s/:taskId T-9,true" shows
 * both the route that was hit and the parameters it received. Choosing a screen also changes the
 * session and the current space, which is why several tests call shown() only for its effect.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { persistActiveSpace } from '../space/spacePersistence';
import { chooseScreen, takeUpRenewedLogin, thisVisit } from './chooseScreen';
import { GateVM } from './GateVM';
import type { StandaloneHandler } from './standalonePages';
import { isSafeReturnPath } from './standaloneReturn';
import { clearExpiredStandaloneSessionAndReload } from './standaloneSession';
import { ORIGIN, openPage, signInAnn, storeSession } from './testing/gatePage';

afterEach(() => resetApp());

const RETURN_KEY = 'zuno.docs.standaloneReturn';

const documents: StandaloneHandler = {
  match: (path) => path.startsWith('/doc/'),
  render: ({ pathname }) => pathname,
  persistReturnOnAnonymous: true,
};

/** Opens a page on which every feature's route answers with its parameter. */
function open(path: string): string[] {
  const navigations = openPage(path);
  for (const route of ['/oidc/bind', '/mail/authorize', '/s/:taskId', '/s/share/:shareId']) {
    // A route's parameters may include functions, which are left out so that only plain values
    // appear in the expected text.
    ZERuv.route.register(route, (param: object) => `${route} ${Object.values(param ?? {}).filter(isPrintable)}`.trim());
  }
  return navigations;
}

const isPrintable = (value: unknown) => typeof value !== 'function';

/**
 * Reduces a screen to one string: the view of a standalone page, the route of a sign-in, or else
 * the kind. The visit is taken anew on each call.
 */
function shown(): string {
  const screen = chooseScreen({ ...thisVisit(), handlers: [documents] });
  if (screen.kind === 'standalone') return String(screen.view);
  return screen.kind === 'signIn' ? screen.route : screen.kind;
}

// On /s/T-9/ the invite decides only while nobody is signed in, and sp wins over space, which
// gives s3. The longer /s/T-9/more is no standalone address, so its sp is ignored and the last
// space stays.
it.each([
  // The address, what a visitor sees, what a signed-in user sees, and in which space.
  ['/', '/login', 'main', 'last'],
  ['/base/login', '/login', '/login', ''],
  ['/oidc/bind', '/oidc/bind', '/oidc/bind', ''],
  ['/?invite=abc', 'inviteLanding', 'inviteLanding', ''],
  ['/?invite=abc&action=login', '/login', 'main', 'last'],
  ['/?invite=', '/login', 'main', 'last'],
  ['/mail/authorize/?code=x', '/login', '/mail/authorize', 'last'],
  ['/doc/7', '/login', '/doc/7', 'last'],
  ['/s/share/a_1?space=s2', '/login', '/s/share/:shareId a_1', 's2'],
  ['/s/T-9/?sp=s3&space=s2&invite=abc', 'inviteLanding', '/s/:taskId T-9,true', 's3'],
  ['/s/T-9/more?sp=s3', '/login', 'main', 'last'],
])('%s shows %s, and signed in %s', (path, signedOut, signedIn, spaceId) => {
  open(path);
  expect(shown()).toBe(signedOut);
  signInAnn();
  persistActiveSpace('ann', 'last');
  // The screen is asked for twice because the first choice already sets the space, and a second
  // one must come out the same.
  expect([shown(), shown(), ZERuv.shared.currentSpaceId]).toEqual([signedIn, signedIn, spaceId]);
});

it('goes on to the application where no feature serves a standalone address', () => {
  // Unlike open above, openPage registers no routes, so nothing serves the task and s3 is not
  // taken up as the space.
  openPage('/s/T-9?sp=s3');
  signInAnn();
  expect([shown(), ZERuv.shared.currentSpaceId]).toEqual(['spaceGate', '']);
});

it('keeps the main window when it pushes a standalone address', () => {
  open('/');
  signInAnn('acme');
  const gate = new GateVM();
  // The address changes after the gate was built, but the gate goes on judging by the visit it
  // began with.
  ZERuv.route.syncPath('/s/share/a_1');
  expect(gate.screen().kind).toBe('main');
});

describe('a window without a session of its own', () => {
  // Where all stored sessions belong to one user, a standalone page or an invite takes that user
  // up, while / does not. With both ann and bo it stays open who is meant, so the window remains
  // signed out. The token is saved under the window's own id only on the standalone page with a
  // single session.
  it.each([
    { path: '/s/T-9', users: ['ann'], uid: 'ann', saved: 'token-of-ann' },
    { path: '/s/T-9', users: ['ann', 'ann'], uid: 'ann', saved: null },
    { path: '/s/T-9', users: ['ann', 'bo'], uid: '', saved: null },
    { path: '/s/T-9', users: ['', ''], uid: '', saved: null },
    { path: '/?invite=abc', users: ['ann'], uid: 'ann', saved: null },
    { path: '/?invite=abc', users: ['ann', 'bo'], uid: '', saved: null },
    { path: '/', users: ['ann'], uid: '', saved: null },
  ])('on $path with the sessions of $users is $uid', ({ path, users, uid, saved }) => {
    for (const [index, user] of users.entries()) storeSession(`other${index}`, user);
    // No stored session has this id, so the window begins without one.
    open(`${path}${path.includes('?') ? '&' : '?'}sid=zzzzzz`);
    shown();
    const { loginInfo } = ZERuv;
    expect([loginInfo.uid, loginInfo.name, loginInfo.isLogined()]).toEqual([uid, uid.toUpperCase(), uid !== '']);
    expect(sessionStorage.getItem(`token${loginInfo.getSID()}`)).toBe(saved);
  });

  it.each([
    { path: '/contacts', users: ['ann'], uid: 'ann' },
    { path: '/', users: ['ann', 'ann'], uid: 'ann' },
    { path: '/', users: ['bo'], uid: '' },
    { path: '/login', users: ['ann'], uid: '' },
    { path: '/?invite=abc&action=login', users: ['ann'], uid: '' },
  ])('whose login has ended takes up the one of $users on $path as "$uid"', ({ path, users, uid }) => {
    sessionStorage.setItem('zuno.session.sid', 'ended');
    // The tab still knows that it was ann's, so it takes up a session of hers even on /, but none
    // of bo's. An address that asks for a login is left alone.
    sessionStorage.setItem('zuno.session.uid', 'ann');
    for (const [index, user] of users.entries()) storeSession(`other${index}`, user);
    open(path);
    takeUpRenewedLogin();
    // Loading comes second, so that loginInfo reflects what the take-up has changed in storage.
    ZERuv.loginInfo.load();
    expect(ZERuv.loginInfo.uid).toBe(uid);
  });

  it('notes the way back to a standalone page only', () => {
    open('/contacts');
    shown();
    expect(sessionStorage.getItem(RETURN_KEY)).toBeNull();
    open('/s/share/a_1?sp=s2#top');
    shown();
    expect(sessionStorage.getItem(RETURN_KEY)).toBe('/s/share/a_1?sp=s2#top');
  });
});

it('removes every copy of an expired session and nothing else, and becomes no other user', () => {
  for (const sid of ['one', 'two']) storeSession(sid, 'ann');
  storeSession('three', 'bo');
  const navigations = open('/mail/authorize?code=x&sid=one');
  shown();

  clearExpiredStandaloneSessionAndReload();
  expect(Object.keys(localStorage).filter((key) => !key.startsWith('zuno'))).toEqual([
    'tokenthree',
    'uidthree',
    'namethree',
  ]);
  // The sid is gone from the address, as it named one of the sessions just removed.
  expect(navigations).toEqual([`replace ${ORIGIN}/mail/authorize?code=x`]);
  // The session of bo is now the only one left, and the page must still not take it up.
  expect(shown()).toBe('/login');
});

it('returns only to standalone pages of its own origin', () => {
  open('/');
  const safe = ['/s/T-9?sp=1#top', '/s/share/a_1/', '/mail/authorize?code=x', '/doc/7'];
  // Refused are relative paths, ordinary pages and paths with a segment too many, but also forms
  // that a URL parser reads as another host or alters, such as a leading double slash, a backslash
  // or a tab. Even the page's own origin is refused when written out.
  const unsafe = ['', 's/1', '/contacts', '/s/1/2', '//evil.test/s/1', '/\\evil.test/s/1', '/s/\t1', `${ORIGIN}/s/1`];
  expect([...safe, ...unsafe].filter((path) => isSafeReturnPath(path, [documents]))).toEqual(safe);
  // A handler that does not ask for the return to be kept does not make its pages a valid return
  // path either.
  expect(isSafeReturnPath('/doc/7', [{ ...documents, persistReturnOnAnonymous: false }])).toBe(false);
});
