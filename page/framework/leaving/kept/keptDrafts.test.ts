/*
 * Fills both storages with drafts of two users and checks that erasing one user's leaves the
 * other's.
 */
import { afterEach, expect, test } from 'vitest';
import { resetApp } from '../../testing/testApp';
import { eraseKeptDrafts, keptDraftKeys } from './keptDrafts';

afterEach(() => resetApp());

test('signing out erases what its user has typed, and leaves what others may come back for', () => {
  // Ann's last key ends in bo with no colon after it, so it must not count as his.
  const keys = (uid: string) => [`mail:${uid}:box:new:`, `summary-edit:${uid}:7`, `summary:topic:${uid}:acme:1:bo`];
  for (const key of [...keys('ann'), ...keys('bo')]) sessionStorage.setItem(`zuno.draft:${key}`, '{}');
  for (const key of ['ann/bo:1', 'bo/ann:1']) localStorage.setItem(`zuno.draft:${key}`, '{}');
  expect(keptDraftKeys('bo')).toEqual(keys('bo'));
  void eraseKeptDrafts('bo');
  expect(Object.keys(sessionStorage).filter((key) => key.startsWith('zuno.draft:'))).toHaveLength(3);
  expect(Object.keys(localStorage)).toEqual(['zuno.draft:ann/bo:1']);
});
