/*
 * Runs three jobs that go with a session against a faked service: holding the conversation store,
 * clearing the old friend-request dot and greeting after real-name verification. The first is
 * driven through `setSignedIn`, which changes the login and then announces it on the bus.
 */
import { act, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { startBrowserConversationRuntime } from './conversationRuntime';
import { clearDeprecatedFriendApplyReddotOnce } from './friendApplyReddot';
import { handleRealnameLanding } from './realnameLanding';
import { answerWith, ORIGIN, openPage, refusal, signInAnn } from './testing/gatePage';

afterEach(() => resetApp());

function setSignedIn(signedIn: boolean): void {
  if (signedIn) signInAnn();
  else ZERuv.loginInfo.logout();
  ZERuv.mittBus.emit('vz:auth-state-changed');
}

it('holds the conversation store once, exactly while a session exists', () => {
  let holders = 0;
  // Announces a session change from within `retain`, so the runtime is called again before it has
  // a release to keep; a second retain there would make the count 2.
  let whileRetaining = () => setSignedIn(true);
  const retain = () => {
    holders++;
    whileRetaining();
    return () => void holders--;
  };
  const stop = startBrowserConversationRuntime(() => ({ retain }));
  const holdersAfter = (signedIn: boolean) => {
    setSignedIn(signedIn);
    return holders;
  };
  expect([false, true, true, false].map(holdersAfter)).toEqual([0, 1, 1, 0]);

  // The session now ends while the store starts. The nested call returns early, so the outer one
  // has to release what it just got: 1, then back to 0.
  whileRetaining = () => setSignedIn(false);
  expect(holdersAfter(true)).toBe(0);

  whileRetaining = () => {};
  expect(holdersAfter(true)).toBe(1);
  stop();
  // A second release would take the count to -1.
  stop();
  expect(holdersAfter(true)).toBe(0);
});

it.each([
  [{}, '0'],
  [refusal(500), null],
])('clears the old friend-request dot once for a user, case %#', async (answer, storedCount) => {
  const requests = answerWith({ 'user/reddot/friendApply': answer });
  const cleared = new Set<string>();
  const clear = () => clearDeprecatedFriendApplyReddotOnce(cleared);
  openPage('/');
  expect(await clear()).toBe(false);
  signInAnn();
  // The user is noted before the request is awaited, so the second of two simultaneous calls
  // already answers false. A refusal uses up the try as well.
  expect([...(await Promise.all([clear(), clear()])), await clear()]).toEqual([true, false, false]);
  expect([requests.length, sessionStorage.getItem('ann-friend-applys-unread-count')]).toEqual([1, storedCount]);
});

// Only the value 1 counts as the mark, and each copy of it goes, even if the profile then denies
// the greeting.
it.each([
  ['/?verified=1&a=2&verified=1#top', true, '/?a=2#top', true],
  ['/?verified=1', false, '/', false],
  ['/?verified=0', true, '/?verified=0', false],
])('coming back to %s, verified: %s, leaves %s', async (path, realname_verified, rest, greeted) => {
  answerWith({ 'users/ann': { realname_verified } });
  openPage(path);
  signInAnn();
  await act(handleRealnameLanding);
  expect(location.href).toBe(ORIGIN + rest);
  expect(screen.queryByText('Real-name verification completed') !== null).toBe(greeted);
});
