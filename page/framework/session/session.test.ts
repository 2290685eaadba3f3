import { afterEach, describe, expect, it } from 'vitest';
import { reloadApp, resetApp } from '../testing/testApp';
import { LoginInfo } from './loginInfo';
import { safeEndSessionUrl } from './oidcLogout';
import { getSessionSid } from './sessionScope';
import { StorageService } from './storageService';

afterEach(() => resetApp());

describe('a new tab', () => {
  const twoUsers = { tokenaaaaaa: 't', uidaaaaaa: 'u1', tokenbbbbbb: 't', uidbbbbbb: 'u2' };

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

  it('prefers the id in its address, and removes only that from it', () => {
    localStorage.setItem('tokenaaaaaa', 't');
    reloadApp('http://localhost:3000/contacts?lang=en&sid=abc123#top');
    expect([getSessionSid(), location.href]).toEqual(['abc123', 'http://localhost:3000/contacts?lang=en#top']);
  });
});

it('a saved session loads whole in its window, and without the real name in another', () => {
  reloadApp('http://localhost:3000/?sid=abc123');
  const shared = { uid: 'u1', token: 't', name: 'ann', shortNo: '7', isWork: true, sex: 1, deviceFlag: 2 };
  const realName = { realnameVerified: true, realName: 'Ann Lee', realnameVerifiedAt: 1700 };
  Object.assign(new LoginInfo(), shared, realName).save();

  const loaded = new LoginInfo();
  loaded.load();
  expect(loaded).toMatchObject({ ...shared, ...realName });
  expect(loaded.selfDisplayName()).toBe('Ann Lee');

  const revision = loaded.sessionRevision;
  sessionStorage.clear();
  loaded.load();
  expect(loaded).toMatchObject({ ...shared, realnameVerified: undefined, sessionRevision: revision });
  expect(loaded.selfDisplayName()).toBe('ann');

  loaded.logout();
  expect(loaded.sessionRevision).toBeGreaterThan(revision);
  expect(Object.keys(localStorage)).toEqual(['zuno.session.last_sid']);
});

it("a window's own empty value hides the shared one", () => {
  localStorage.setItem('tokenabc123', 'theirs');
  sessionStorage.setItem('tokenabc123', '');
  expect(StorageService.shared.getItem('tokenabc123')).toBe('');
});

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
