/*
 * Checks the rules for names and source spaces with tables of cases, then runs a ClassicSearch
 * against a fake service. The last test goes through paging in order: a first page, a failing
 * second one, its retry and the end of the list.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import type { LegacyGlobalSearchQuery, LegacyMessageHit } from '../service/legacyRecords';
import { ClassicSearch } from './ClassicSearch';
import { contactSourceFields, shownName, sourceSpaceName } from './classicRules';

// Signing in and the current space change shared state, which must not leak into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  resetApp();
});

const person = (channel_name: string, more = {}) => ({ channel_id: 'bo', channel_type: 1, channel_name, ...more });

// The first case shows that marking heeds case: "an" skips the start of "Anna" and marks "and".
test.each([
  [person('Anna and Dan'), 'an', 'Anna <mark>an</mark>d Dan'],
  [person('<mark>A</mark>nn'), 'a', '<mark>A</mark>nn'],
  [person('Bo', { channel_remark: 'Pay $&' }), '$&', 'Pay <mark>$&</mark>'],
])('%j with the keyword %j reads %j', (hit, keyword, name) => expect(shownName(hit, keyword)).toBe(name));

// The last case shows that a flag of 0 is already a statement, so the cached record isn't
// consulted.
test.each([
  [{ home_space_id: 'other', home_space_name: 'Other' }, {}, 'Other'],
  [{ home_space_id: 'own', is_external: 1, source_space_name: 'Old' }, {}, ''],
  [{ orgData: { is_external: 1, source_space_name: 'Old' } }, {}, 'Old'],
  [{ home_space_id: '', home_space_name: 'Named' }, { home_space_id: 'other', home_space_name: 'Cached' }, 'Named'],
  [{ is_external: 0 }, { home_space_id: 'other', home_space_name: 'Cached' }, ''],
])('a contact with %j, cached as %j, comes from %j', (fields, cached, name) => {
  ZERuv.shared.currentSpaceId = 'own';
  expect(sourceSpaceName(contactSourceFields(person('Bo', fields)), cached)).toBe(name);
});

test('only the first page brings people, no page overtakes it, and a failed one is asked for again', async () => {
  // The name has to contain the keyword, since the test expects the signed-in person among the
  // friends.
  signInApp({ uid: 'ann', token: 't', name: 'Ann Lee' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const searchLegacyGlobal = vi.fn(async ({ page }: LegacyGlobalSearchQuery) => ({
    friends: [person(`Of page ${page}`)],
    groups: [],
    messages: Array.from({ length: 21 - page }, (_, at) => ({ message_idstr: `${page}-${at}` }) as LegacyMessageHit),
  }));
  const search = new ClassicSearch({ searchLegacyGlobal });
  search.start({ keyword: ' LEE', onlyFiles: false });
  // Comes while page 1 is still loading and must not send a request for page 2.
  search.loadMore(true);
  await vi.waitUntil(() => search.messages.length === 20);

  searchLegacyGlobal.mockRejectedValueOnce(new Error('down'));
  search.loadMore(true);
  await vi.waitUntil(() => search.failed);
  search.loadMore(false);
  expect(search.failed).toBe(true);
  search.loadMore(true);
  await vi.waitUntil(() => search.messages.length === 39);
  // Page 2 brought 19 messages, fewer than a full page, so this must cause no further request.
  search.loadMore(true);

  // The second 2 is the retry of the page that failed.
  expect(searchLegacyGlobal.mock.calls.map(([{ page }]) => page)).toEqual([1, 2, 2]);
  expect(search.friends.map((each) => each.channel_name)).toEqual(['Ann Lee', 'Of page 1']);
});
