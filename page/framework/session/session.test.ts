/*
 * Checks which stored login a window finds, keeps and loses, and which end-session addresses pass.
 * One page plays several windows: local storage is what they share, and clearing session storage
 * or putting back a copy of it switches between them. The steps within a test therefore build on
 * each other and can't be reordered. Expectations are read from the storages themselves as well as
 * from `LoginInfo`.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { reloadApp, resetApp } from '../testing/testApp';
import { LoginInfo } from './loginInfo';
import { safeEndSessionUrl } from './oidcLogout';
import { eraseSessionValues } from './ownership';
import { getSessionSid, keepToService } from './sessionScope';

afterEach(() => resetApp());

describe('a new tab', () => {
  // A key is a field's name followed by a six-character session id, so `tokenaaaaaa` is the token
  // of session `aaaaaa`.
  const twoUsers = { tokenaaaaaa: 't', uidaaaaaa: 'u1', tokenbbbbbb: 't', uidbbbbbb: 'u2' };

  // In the first row `tokenCallback` has no id of six characters and the token of `bbbbbb` is
  // empty, so one session is left. In the last row `cccccc` has no stored token and can't settle
  // the choice, and the pattern demands an id that is none of the three.
  it.each([
    ['the one stored session', { tokenCallback: 'x', tokenbbbbbb: '', tokenaaaaaa: 't' }, 'aaaaaa'],
    ["the first of one user's sessions", { ...twoUsers, uidbbbbbb: 'u1' }, 'aaaaaa'],
    ['the last active of two users', { ...twoUsers, 'zuno.session.last_sid': 'bbbbbb' }, 'bbbbbb'],
    ['a new id when in doubt', { ...twoUsers, 'zuno.session.last_sid': 'cccccc' }, /^(?!a{6}|b{6}|c{6})[0-9a-z]{6}$/],
  ])('takes %s', (_, stored, expected) => {
    resetApp();
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
    reloadApp();
    expect(getSessionSid()).toMatch(expected);
  });

  // The stored session `aaaaaa` would be taken if the address named none.
  it('prefers the id in its address, and removes only that from it', () => {
    localStorage.setItem('tokenaaaaaa', 't');
    reloadApp('http://localhost:3000/contacts?lang=en&sid=abc123#top');
    expect([getSessionSid(), location.href]).toEqual(['abc123', 'http://localhost:3000/contacts?lang=en#top']);
  });
});

describe('a login', () => {
  const ann = { uid: 'u1', token: 't', name: 'ann', shortNo: '7', isWork: true, sex: 1, deviceFlag: 2 };

  function signIn(): LoginInfo {
    // The id in the address fixes the keys, so that a test can look for `nameabc123`.
    reloadApp('http://localhost:3000/?sid=abc123');
    const realName = { realnameVerified: true, realName: 'Ann Lee', realnameVerifiedAt: 1700 };
    // `Object.assign` goes through the setters of `uid` and `token`, which fill the private
    // fields.
    const login = Object.assign(new LoginInfo(), ann, realName);
    login.saveSignIn();
    return login;
  }

  function load(): LoginInfo {
    const login = new LoginInfo();
    login.load();
    return login;
  }

  /** Another window has an empty session storage. */
  function openWindow(): LoginInfo {
    sessionStorage.clear();
    return load();
  }

  it('loads whole in its window, and without the real name in another', () => {
    signIn();
    expect(load()).toMatchObject({ ...ann, realnameVerified: true, realName: 'Ann Lee', realnameVerifiedAt: 1700 });
    const elsewhere = openWindow();
    expect(elsewhere).toMatchObject({ ...ann, realnameVerified: undefined });
    expect(elsewhere.selfDisplayName()).toBe('ann');
  });

  it('that has ended lives on in open windows only, whatever they store', () => {
    const first = signIn();
    expect(localStorage.getItem('zuno.session.ended_logins')).toBeNull();
    const second = openWindow();
    second.name = 'Ann';
    second.save();
    expect(localStorage.getItem('nameabc123')).toBe('Ann');

    // Keeps the second window's storage aside, because the logout of the first empties the session
    // storage that both use here.
    const { ...ofSecond } = sessionStorage;
    first.logout();
    expect(Object.keys(localStorage)).toEqual(['zuno.session.last_sid', 'zuno.session.ended_logins']);
    Object.assign(sessionStorage, ofSecond);
    const reloaded = load();
    // Local storage no longer holds this token, so `save` stops after the window's own copy, and a
    // new window finds no login.
    reloaded.save();
    expect([reloaded.name, openWindow().isLogined()]).toEqual(['Ann', false]);
  });

  // The second sign-in puts `t2` over `t` in local storage. The first window still holds `t`, so
  // its `save` shares nothing, and its `logout` forgets sessions with `t` alone.
  it('that replaces another under the same id is left alone by its windows', () => {
    const first = signIn();
    Object.assign(new LoginInfo(), { uid: 'u2', token: 't2' }).saveSignIn();
    first.save();
    first.logout();
    expect(openWindow().uid).toBe('u2');
  });
});

it('only the service that gave a login gets it, also at another port, and from no window', () => {
  const visit = (address: string) => {
    keepToService(address);
    return [localStorage.getItem('tokenaaaaaa'), sessionStorage.getItem('tokenaaaaaa')];
  };
  for (const storage of [localStorage, sessionStorage]) storage.setItem('tokenaaaaaa', 't');
  expect(visit('http://127.0.0.1:1/v1/')).toEqual(['t', 't']);
  expect(visit('http://127.0.0.1:2/v1/')).toEqual(['t', 't']);
  // Stands for a window that still had its copy when the service changed. The second visit to the
  // same new address must remove that copy too.
  const { ...ofOtherWindow } = sessionStorage;
  expect(visit('https://chat.example/v1/')).toEqual([null, null]);
  Object.assign(sessionStorage, ofOtherWindow);
  expect(visit('https://chat.example/v1/')).toEqual([null, null]);
});

// `anything new` stands for a key that no list names: such a key goes by default.
it('what a window stores goes with the session, but for its own and what waits for the user', () => {
  const stays = ['deviceId', 'theme-mode', 'zuno.draft:ann/s/g:2', 'zuno:last-space:ann'];
  for (const key of [...stays, 'pendingInviteCode', 'pendingToast:error', 'anything new'])
    sessionStorage.setItem(key, 'x');
  eraseSessionValues();
  // The window's own session keys may be present as well and are left out of the comparison.
  expect(Object.keys(sessionStorage).filter((key) => !key.startsWith('zuno.session.'))).toEqual(stays);
});

// Each refused row breaks one rule: the case of a query key, the scheme, a user name, a fragment,
// the last segment, a missing origin.
it.each([
  ['https://idp.example/oauth2/Logout/?returnTo=x&client_id=1', true],
  ['https://idp.example/logout?returnto=x', false],
  ['http://idp.example/logout', false],
  ['https://me@idp.example/logout', false],
  ['https://idp.example/logout#x', false],
  ['https://idp.example/logout/end', false],
  ['/logout', false],
])('the end-session address %s is accepted: %s', (address, accepted) => {
  expect(safeEndSessionUrl(address)).toBe(accepted ? address : undefined);
});
