/*
 * Checks the channel search from its view model down to the data source, with the clock and the
 * message requests under the test's control. Most of the view model tests follow one path: open a
 * search, change a tab, keyword or filter, let 300 ms pass for the delayed request, then look at
 * the state, the requests or the tracked events. The sender tests use the real data source
 * directly. After each test the clock, the spies and the app are reset, because these are shared
 * between tests.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import type { ChannelSearchPanelParam } from '@/framework/registry/slots';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { Channel, type Message } from '@/imClient/records';
import { localDatePresetRange } from '../service/searchDates';
import type { ChannelSearchQuery, SearchItem, SearchPage } from '../service/searchRecords';
import { type ChannelSearchPanelState, ChannelSearchVM } from './ChannelSearchVM';
import { createChannelSearchApiDataSource } from './dataSource';

/**
 * A direct chat whose id carries a space prefix: "s", 32 characters and "_" come before the other
 * person's uid, which is "bo".
 */
const WITH_BO = new Channel(`s${'a'.repeat(32)}_bo`, 1);

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  resetApp();
});

/**
 * Builds a mounted view model over the real data source with searchMessages alone replaced. Unless
 * a test queues other pages, a search finds an empty last page. The fake clock must be in place
 * before the view model sets any timer.
 */
function openSearch(initialState?: ChannelSearchPanelState) {
  vi.useFakeTimers();
  const searchMessages = vi.fn(
    async (_query: ChannelSearchQuery): Promise<SearchPage> => ({ items: [], hasMore: false }),
  );
  const host = { channel: WITH_BO, initialState, onStateChange() {} } as unknown as ChannelSearchPanelParam;
  const vm = new ChannelSearchVM(() => host, { ...createChannelSearchApiDataSource(WITH_BO), searchMessages });
  vm.didMount();
  // Registered here so that the view model is unmounted even when an expectation fails.
  onTestFinished(() => vm.didUnMount());
  return { vm, searchMessages };
}

test('the senders of a direct chat are its two people, without the space in their ids', async () => {
  signInApp({ uid: 'ann', token: 't', name: 'Ann Lee' });
  const { searchSenders } = createChannelSearchApiDataSource(WITH_BO);
  expect((await searchSenders('')).map(({ uid }) => uid)).toEqual(['ann', 'bo']);
  expect((await searchSenders(' LEE')).map(({ uid }) => uid)).toEqual(['ann']);
});

test('the senders of a thread are the members of its group', async () => {
  // The remark differs from the name, so the last expectation shows which of the two wins.
  const subscribers = vi.fn(async () => [{ uid: 'bo', name: 'Bo Berg', remark: 'Boss' }]);
  Object.assign(ZERuv.dataSource, { channelDataSource: { subscribers } });
  const source = createChannelSearchApiDataSource(new Channel('launch____notes', 5));
  await source.searchSenders(' b ');
  expect(subscribers).toHaveBeenCalledWith(
    { channelID: 'launch', channelType: 2 },
    { keyword: 'b', page: 1, limit: 50 },
  );
  expect(source.getSender('bo').name).toBe('Boss');
});

test('the limit is told once, and again after the keyword has been below it', () => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never);
  const { vm } = openSearch();
  // Of 65 characters 64 are kept and the first warning comes. 64 and 65 stay at the limit and add
  // none, 63 goes below it, and 70 warns a second time. An emoji takes two UTF-16 units, so 64
  // kept emojis also prove that the limit counts whole characters.
  const warnings = [65, 64, 65, 63, 70].map((length) => {
    vm.setKeyword('😀'.repeat(length));
    return warning.mock.calls.length;
  });
  expect([warnings, vm.state.keyword]).toEqual([[1, 1, 1, 1, 2], '😀'.repeat(64)]);
});

test('browsing and a mere change of order are not counted as searches', async () => {
  const track = vi.spyOn(Zoz.shared, 'track').mockReturnValue();
  const { vm } = openSearch();
  vm.selectTab('file');
  vm.applyFilters({ senderUids: [], sort: 'time_asc' });
  await vi.advanceTimersByTimeAsync(300);
  // An end date is a real criterion, unlike the order before it, so from here both the filter and
  // the following query are tracked.
  vm.applyFilters({ senderUids: [], sort: 'time_asc', endAt: 5 });
  await vi.advanceTimersByTimeAsync(300);
  expect(track.mock.calls).toEqual([
    ['channel_search_tab_switched', { channel_id: 'bo', tab: 'file' }],
    ['channel_search_filtered', { channel_id: 'bo', has_sender: false, sort: 'time_asc', time_range: 'custom' }],
    ['channel_search_query', { channel_id: 'bo', tab: 'file', has_result: false }],
  ]);
});

test('a message that is gone leaves the results, and the page on its way doesn’t bring it back', async () => {
  const { vm, searchMessages } = openSearch();
  const hits = (...ids: string[]) => ids.map((id) => ({ id, messageId: id }) as SearchItem);
  const lose = (messageID: string) => ZERuv.shared.notifyMessageDeleteListener({ messageID } as Message);
  const shown = () => vm.pager.items.map(({ id }) => id);
  searchMessages.mockResolvedValueOnce({ items: hits('1', '2'), hasMore: true, nextCursor: 'c2' });
  searchMessages.mockResolvedValueOnce({ items: hits('3', '4'), hasMore: false });
  vm.selectTab('file');
  await vi.advanceTimersByTimeAsync(300);
  lose('1');
  expect(shown()).toEqual(['2']);
  // The second page is requested before message 3 goes, so its answer still holds 3 and 4, and
  // just 4 may be added.
  vm.pager.loadNextPage();
  lose('3');
  // Moves the clock by nothing, but lets the pending promises settle.
  await vi.advanceTimersByTimeAsync(0);
  expect(shown()).toEqual(['2', '4']);
});

test('"Today" is the day of the search, also in a panel that is open since yesterday or comes back', async () => {
  const { vm, searchMessages } = openSearch();
  vm.applyFilters({ senderUids: [], sort: 'time_desc', ...localDatePresetRange('today') });
  // A whole day passes with the preset applied, so the range expected below is computed on a later
  // day than the one that was applied.
  await vi.advanceTimersByTimeAsync(24 * 3600 * 1000);
  vm.setKeyword('plan');
  await vi.advanceTimersByTimeAsync(300);
  const asked = searchMessages.mock.lastCall?.[0].filters;
  expect(asked).toMatchObject(localDatePresetRange('today'));

  // One more day on, a second panel starts from the state of the first and must again show the
  // range of the new day.
  vi.setSystemTime(Date.now() + 24 * 3600 * 1000);
  expect(openSearch(vm.state).vm.state.filters).toMatchObject(localDatePresetRange('today'));
});
