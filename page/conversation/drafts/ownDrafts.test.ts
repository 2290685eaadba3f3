/*
 * Puts drafts under the earlier `uid/space/chat` keys, adopts them for one user and reads them
 * back through `draftOf`, which takes user and space from the sign-in.
 */
import { afterEach, expect, test } from 'vitest';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { adoptEarlierDrafts, draftOf } from './ownDrafts';

afterEach(() => resetApp());

test('the drafts of an earlier version are still there, each in its space', () => {
  const old = {
    'ann/acme/bo:1': 'to bo',
    'ann/acme/launch:2': 'to all',
    'ann/acme/launch:2/reply': 'x',
    'bo/acme/c:1': 'x',
  };
  for (const [key, draft] of Object.entries(old)) {
    localStorage.setItem(`zuno.draft:${key}`, JSON.stringify({ draft, replaces: 'stored' }));
  }
  signInApp({ uid: 'ann', token: 't', spaceId: 'acme' });
  adoptEarlierDrafts('ann');
  const draftIn = (channelID: string, channelType: number, draft = 'stored') =>
    draftOf({ ...Object(), channel: { channelID, channelType }, remoteExtra: { draft } });
  // 'stored' is what the old drafts replaced, so the kept texts win; 'newer' is unknown and
  // replaces the kept one.
  expect([draftIn('bo', 1), draftIn('launch', 2), draftIn('launch', 2, 'newer')]).toEqual(['to bo', 'to all', 'newer']);
  signInApp({ uid: 'ann', token: 't', spaceId: 'lab' });
  expect(draftIn('bo', 1, '')).toBe('');
  // Two adopted drafts, ann's reply and bo's draft make four.
  expect(Object.keys(localStorage).filter((key) => key.startsWith('zuno.draft:'))).toHaveLength(4);
});
