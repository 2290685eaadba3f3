/*
 * The tests follow a search in both directions: queries become request bodies and date ranges, and
 * replies become pages. Bodies and dates come from pure functions that are called directly.
 * Replies pass through a real `SearchService` and `APIClient` whose `fetch` is replaced, so
 * nothing reaches the network. The cases share one base query and spread their changes over it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { APIClient } from '@/framework/rest/apiClient';
import { cleanGlobalFilters, shouldRunChannelSearch, toChannelSearchRequestBody } from './requestBodies';
import { cnDatePresetRange, localDatePresetRange, secondsToDateOnlyCN } from './searchDates';
import { type ChannelSearchQuery, defaultChannelSearchFilters, defaultGlobalSearchFilters } from './searchRecords';
import { SearchService } from './searchService';

// Puts back the time zone that the test of the presets sets, so that it can't leak into another
// test.
afterEach(() => vi.unstubAllEnvs());

const seconds = (time: string) => Date.parse(time) / 1000;
const filters = defaultChannelSearchFilters();
const query: ChannelSearchQuery = { channelId: 'g', channelType: 2, keyword: '', tab: 'all', filters, limit: 20 };

// The seventy emoji stand between blanks, which must go before the cut to 64. A blank keyword is
// dropped for files but sent as empty text for `all`, and media drop even a filled one.
test.each([
  ['all', '', ''],
  ['message', ` ${'😀'.repeat(70)} `, '😀'.repeat(64)],
  ['file', ' ', undefined],
  ['file', 'plan', 'plan'],
  ['media', 'plan', undefined],
] as const)('the keyword of the tab %s', (tab, keyword, sent) => {
  expect(toChannelSearchRequestBody({ ...query, tab, keyword }).keyword).toBe(sent);
});

// The first case has an order, a start of 0 and a blank keyword, none of which narrows anything.
// The file tab needs neither keyword nor filter.
test.each([
  [{ keyword: ' ', filters: { ...filters, sort: 'time_asc', startAt: 0 } }, false],
  [{ filters: { ...filters, senderUids: ['bo'] } }, true],
  [{ filters: { ...filters, endAt: 5 } }, true],
  [{ tab: 'file' }, true],
] satisfies [Partial<ChannelSearchQuery>, boolean][])('whether %j is a search', (changes, runs) => {
  expect(shouldRunChannelSearch({ ...query, ...changes })).toBe(runs);
});

test('the filters of everything are tidied, and each tab sends only its own', () => {
  const senderUids = Array.from({ length: 60 }, (_, place) => `u${place}`);
  // The start is midnight of 1 April in Shanghai, though still 31 March in UTC. `toEqual` ignores
  // undefined members, so the size limit of 0 may be missing from what is expected.
  const chosen = {
    ...defaultGlobalSearchFilters(),
    senderUids,
    memberUids: ['ann', '', 'bo', 'bo'],
    contentTypes: [1, 2, 5],
    fileExts: [' .PDF'],
    fileSizeMin: 1.5,
    fileSizeMax: 0,
    startAt: seconds('2026-03-31T16:00Z'),
  };
  const common = { sender_ids: senderUids.slice(0, 50), member_uids: ['bo'], sent_at_from: '2026-04-01' };
  expect(cleanGlobalFilters(chosen, 'messages', 'report', 'ann')).toEqual({ ...common, content_types: [1] });
  expect(cleanGlobalFilters(chosen, 'messages', ' ', 'ann')).toEqual({ ...common, content_types: [1, 2, 5] });
  expect(cleanGlobalFilters(chosen, 'files', '', 'ann')).toEqual({ ...common, file_exts: ['pdf'], file_size_min: 1 });
});

test('presets count calendar days, also across a change of clocks', () => {
  // New York's clocks go forward on 8 March 2026, so these seven days last 167 hours. Subtracting
  // seven times 24 hours would miss midnight, as the change of offset from -05:00 to -04:00 shows.
  vi.stubEnv('TZ', 'America/New_York');
  expect(localDatePresetRange('last_7_days', new Date('2026-03-10T00:30-04:00'))).toMatchObject({
    startAt: seconds('2026-03-04T00:00-05:00'),
    endAt: seconds('2026-03-10T23:59:59-04:00'),
  });
  // At this moment it is already 07:30 on 1 April in Shanghai, so the week starts on 26 March. The
  // zone is still New York, which must make no difference.
  const { startAt, endAt } = cnDatePresetRange('last_7_days', new Date('2026-03-31T23:30Z'));
  expect([startAt, endAt]).toEqual([seconds('2026-03-26T00:00+08:00'), seconds('2026-04-01T23:59:59+08:00')]);
  expect(secondsToDateOnlyCN(endAt)).toBe('2026-04-01');
});

/**
 * Gives the same reply to every request, and `asked` returns the address of the latest one. The
 * response is built anew for each call, because its body can be read only once.
 */
function serviceAnswering(reply: unknown, apiURL = 'https://chat.test/v1/') {
  const fetch = vi.fn(async (_address: string) => Response.json(reply));
  const api = new APIClient({ fetch });
  api.config.apiURL = apiURL;
  return { search: new SearchService(api), asked: () => fetch.mock.lastCall?.[0] };
}

// A bare list counts as the whole result. `has_more` must be exactly true, so 1 doesn't do, an
// empty cursor becomes undefined, and a null among the hits is skipped.
test.each([
  [[{ message_seq: 4 }], { items: [{ id: '4', channelId: 'g' }], hasMore: false, nextCursor: undefined }],
  [
    { data: null, pagination: { has_more: 1, next_cursor: '' } },
    { items: [], hasMore: false, nextCursor: undefined },
  ],
  [
    { data: [null], pagination: { has_more: true, next_cursor: 'c' } },
    { items: [], hasMore: true, nextCursor: 'c' },
  ],
])('the answer %j as a page', async (reply, page) => {
  expect(await serviceAnswering(reply).search.searchChannelMessages({ ...query, tab: 'message' })).toMatchObject(page);
});

// Beside a full address the documents lie under `/api/v1/`; a relative one is simply extended.
test.each([
  ['https://chat.test/v1/', 'https://chat.test/api/v1/docs/search'],
  ['/v1/', '/v1/docs/search'],
])('documents are asked for beside %s, and unusable hits left out', async (apiURL, address) => {
  // The first time is in seconds, below the 1e11 that `plausibleMillis` asks for, and so becomes
  // null. The hit without a `docId` is left out, and the total of 2 doesn't count it.
  const items = [{ docId: 'a', updatedAt: 1_700_000_000 }, { docId: 'b', updatedAt: 1.7e12, highlight: 3 }, {}];
  const { search, asked } = serviceAnswering({ items }, apiURL);
  expect(await search.searchDocs({ keyword: 'a', pageSize: 20 })).toEqual({
    total: 2,
    items: [
      { docId: 'a', updatedAt: null },
      { docId: 'b', updatedAt: 1.7e12 },
    ],
  });
  expect(asked()).toBe(address);
});

test('people and groups get their kind where the service leaves it out', async () => {
  // Neither list states a `channel_type`, so people get 1 and groups 2. Messages that are null
  // become an empty list.
  const reply = { friends: [{ channel_id: 'bo' }], groups: [{ channel_id: 'g' }], messages: null };
  const found = await serviceAnswering(reply).search.searchLegacyGlobal({ page: 1, limit: 20, contentTypes: [] });
  expect(found).toEqual({
    friends: [{ channel_id: 'bo', channel_type: 1 }],
    groups: [{ channel_id: 'g', channel_type: 2 }],
    messages: [],
  });
});
