/*
 * Plays the overview and the paging of hits together, with a stubbed overview service and message
 * pages that the test answers by hand. A helper performs a step, runs all timers and returns the
 * ids of the hits shown, so one line covers the typing delay, the answer and the selection that
 * follows. As long as a page stays unanswered, the hits on the right are the preview of the
 * selected conversation, which is why ids such as "of a" are expected.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createGlobalSearchApiDataSource } from '../global/dataSource';
import { defaultGlobalSearchFilters, type SearchItem, type SearchPage } from '../service/searchRecords';
import { ChatOverview } from './ChatOverview';
import { GlobalChatSearchVM } from './GlobalChatSearchVM';
import { mapOverviewResponse } from './mapOverview';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const group = (channel_id: string) => ({ channel_id, channel_type: 2, preview: [{ message_id: `of ${channel_id}` }] });
/**
 * Claims that more follows whatever the cursor is, so the pager has to find the end by itself.
 */
const page = (id: string, nextCursor?: string) => ({ items: [{ id } as SearchItem], hasMore: true, nextCursor });

function openSearch() {
  const searchGroups = vi.fn(async (): Promise<unknown> => ({ data: { groups: [group('a'), group('b')] } }));
  // One resolver for each request, in the order of asking. Answering them out of order imitates a
  // slow service.
  const answers: ((page: SearchPage) => void)[] = [];
  const searchMessages = () => new Promise<SearchPage>((resolve) => answers.push(resolve));
  const dataSource = { ...createGlobalSearchApiDataSource(), searchMessages };
  const vm = new GlobalChatSearchVM(new ChatOverview({ searchGroups }));
  const type = (keyword: string) => vm.search({ keyword, filters: defaultGlobalSearchFilters(), dataSource });
  // The step has already been started when it is passed in. Running the timers then ends the 300
  // ms of the debounce.
  async function shownAfter(step: unknown) {
    await step;
    await vi.runAllTimersAsync();
    return vm.hits.map(({ id }) => id);
  }
  return { vm, searchGroups, answers, type, shownAfter };
}

test('an overview names its conversations, and leaves out those without a channel', () => {
  // The first has no id and the second a type that is text, so both are dropped. A count of -3
  // becomes 0, the direct chat gets its name from the sender "bo", and the empty preview entry
  // vanishes.
  const groups = [
    { channel_type: 2 },
    { channel_id: 'x', channel_type: '2' },
    { channel_id: `s${'a'.repeat(32)}_bo`, channel_type: 1, match_count: -3 },
    { channel_id: 'g____t', channel_type: 5, group_name: 'G', thread_name: 'T', preview: [{ message_seq: 4 }, {}] },
  ];
  const answer = mapOverviewResponse({ data: { groups } }, (uid) => ({ uid, name: uid.toUpperCase() }));
  expect(answer.conversations).toMatchObject([
    { name: 'BO', matchCount: 0 },
    { name: 'T', subtitle: 'G', preview: [{ channelId: 'g____t', channelType: 5, messageSeq: 4 }] },
  ]);
});

test('nothing is asked for blanks or after leaving, and the answer to another request is dropped', async () => {
  const { vm, searchGroups, type, shownAfter } = openSearch();
  await shownAfter(type('  '));
  // Leaving within the delay must cancel the request that typing has scheduled.
  type('left');
  await shownAfter(vm.search(undefined));
  expect(searchGroups).not.toHaveBeenCalled();

  // This is the first request that is really sent, so its number is 1 and an answer numbered 5
  // belongs to another.
  searchGroups.mockResolvedValueOnce({ data: { sequence: 5, groups: [group('a')] } });
  await shownAfter(type('x'));
  expect(vm.overview.conversations).toEqual([]);
});

test.each([
  ['2:b', ['of b']],
  ['2:gone', ['of a']],
])('the preferred conversation %s counts once', async (key, first) => {
  const { vm, type, shownAfter } = openSearch();
  vm.prefer(key);
  expect(await shownAfter(type('x'))).toEqual(first);
  // The second search empties the list and with it the selection. As the preference is spent,
  // found or not, the first conversation is selected.
  expect(await shownAfter(type('y'))).toEqual(['of a']);
});

test('the hits of a conversation that was left never show, and a repeated cursor ends the list', async () => {
  const { vm, answers, type, shownAfter } = openSearch();
  await shownAfter(type('x'));
  // Selecting b makes the second request, while the one for a is still open. Its late page must
  // not replace the preview of b.
  await shownAfter(vm.select(vm.overview.conversations[1]));
  expect(await shownAfter(answers[0]?.(page('late')))).toEqual(['of b']);
  await shownAfter(answers[1]?.(page('1', 'c')));
  vm.pager.loadMore(false);
  // The third answer brings the cursor "c" again. Its hit is still added, but following that
  // cursor would fetch the same page forever.
  expect(await shownAfter(answers[2]?.(page('2', 'c')))).toEqual(['1', '2']);
  expect(vm.pager.hasMore).toBe(false);
});

test('after a further page without hits no more are pulled unasked', async () => {
  const { vm, answers, type, shownAfter } = openSearch();
  await shownAfter(type('x'));
  await shownAfter(answers[0]?.(page('1', 'c')));
  vm.pager.loadMore(false);
  await shownAfter(answers[1]?.({ items: [], hasMore: true, nextCursor: 'd' }));
  // The empty page paused the automatic loading, so this call makes no third request.
  await shownAfter(vm.pager.loadMore(false));
  expect(answers).toHaveLength(2);
});
