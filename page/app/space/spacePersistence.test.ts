/*
 * Checks how the last space is kept for each user and window, how an older shared entry is
 * inherited, and how a join notice is handed over. The tests work on the real storages of the test
 * environment and write some entries by hand, to play another window or an older client.
 */
import { expect, it } from 'vitest';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { computeAndSaveJoinSuccess, consumeJoinSuccessNotice } from './joinSuccessNotice';
import { clearLastSpaceId, persistActiveSpace, readLastSpaceId, resolveInitialSpaceForUser } from './spacePersistence';

it('keeps a last space for each user', () => {
  persistActiveSpace(' a/b c ', 's1');
  persistActiveSpace('bo', 's2');
  // An empty space id is ignored, so 's2' stays.
  persistActiveSpace('bo', '');
  // Must come before the first read, which would add the migration marker to the storage.
  expect({ ...localStorage }).toEqual({
    currentSpaceId: 's2',
    'zuno:last-space:a%2Fb%20c': 's1',
    'zuno:last-space:bo': 's2',
  });
  expect(readLastSpaceId('a/b c')).toBe('s1');
  clearLastSpaceId('bo');
  // The shared key still holds 's2', but the read for 'a/b c' has set the marker, so nothing is
  // inherited.
  expect(readLastSpaceId('bo')).toBeNull();
});

it('keeps a window in its space when another window has changed to one since', () => {
  persistActiveSpace('ann', 's1');
  // Writes to local storage alone, as another window would. This window's session storage still
  // says 's1'.
  localStorage.setItem('zuno:last-space:ann', 's2');
  expect(readLastSpaceId('ann')).toBe('s1');
  sessionStorage.clear();
  expect(readLastSpaceId('ann')).toBe('s2');
});

it('hands the shared space of an older client to the first user only', () => {
  localStorage.setItem('currentSpaceId', 'old');
  // A blank user id returns before the marker is set, which leaves the inheritance to 'ann'.
  expect(readLastSpaceId(' ')).toBeNull();
  // Without the marker everybody would inherit it.
  expect(readLastSpaceId('ann', { ...safeLocalStorage, setItem: () => false })).toBeNull();
  // The first read copies 'old' to ann's own key. The marker then stops 'bo', while ann's second
  // read finds her copy.
  expect(['ann', 'bo', 'ann'].map((uid) => readLastSpaceId(uid))).toEqual(['old', null, 'old']);
});

it.each([
  ['b', 'c', 'b'],
  ['gone', 'c', 'c'],
  ['', 'gone', 'a'],
])('with the current space "%s" and the last "%s" starts in "%s"', (current, last, expected) => {
  // The last space 'gone' is stored but not in the list, so the third case falls back to the first
  // space, 'a'.
  persistActiveSpace('ann', last);
  const spaces = ['a', 'b', 'c'].map((space_id) => ({ space_id }));
  expect(resolveInitialSpaceForUser(spaces, 'ann', current)?.space_id).toBe(expected);
});

// A join counts as crossing spaces when there was a previous space and it is another one.
it.each([
  ['', false],
  ['s1', false],
  ['s2', true],
])('gives the notice of a join from "%s" once', (previous, crossSpace) => {
  computeAndSaveJoinSuccess({ spaceId: 's1', spaceName: 'Acme' }, previous);
  expect(consumeJoinSuccessNotice()).toEqual({ spaceId: 's1', spaceName: 'Acme', entityName: 'Acme', crossSpace });
  expect(consumeJoinSuccessNotice()).toBeNull();
});

// Broken JSON, no object, and an id that is not a string. The entry is removed before it is
// judged, so a bad one does not stay behind.
it.each(['{', 'null', '{"spaceId":1,"spaceName":"Acme"}'])('drops the notice %s', (stored) => {
  sessionStorage.setItem('pendingJoinSuccessNotice', stored);
  expect(consumeJoinSuccessNotice()).toBeNull();
  expect(sessionStorage).toHaveLength(0);
});
