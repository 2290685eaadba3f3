/*
 * Drives the search pagers on a fake clock, with answers written in each test, and checks both
 * their state and what the lists draw from them. A pager is started with a search function, waits
 * 300 ms for quiet, then takes its first page; further pages come from loadNextPage, and
 * rereadings from events on the bus or the message traffic. The tests at the end leave the pagers
 * out and look at ResultList alone: when scrolling asks for more, and where the focus goes. Since
 * time moves only by settle, the waits can be checked to the millisecond.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { DrivePager } from '../documents/DrivePager';
import type { DriveSearchHit, DriveSearchQuery, SearchItem, SearchPage } from '../service/searchRecords';
import { MessagePager } from './MessagePager';
import { PagedResults } from './PagedResults';
import { ResultList } from './ResultList';
import { SearchPager } from './SearchPager';
import { ListFooter } from './SearchStates';

// Vitest takes a function returned from this hook for a teardown, so void makes it return nothing.
beforeEach(() => void vi.useFakeTimers());
// Views are unmounted while the clock is still fake, so that timers they clear on the way out
// belong to the clock that set them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Even 0 ms does something: due timers run and promises that are already settled get their
 * handlers called. Without it an answer would still be on its way when a test looks at the pager.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
/**
 * The page promises more even when it carries no cursor, so a pager over these pages has to find
 * the end by other signs than hasMore.
 */
const page = (items: string[], nextCursor?: string): SearchPage<string> => ({ items, hasMore: true, nextCursor });

/**
 * Hands out one page per call in the order given and fails with "Down" once they are used up. The
 * pager comes back with its first page already in; `cursors` lists what each call was asked with,
 * beginning with undefined for the first page.
 */
async function pagerOver(...pages: SearchPage<string>[]) {
  const search = vi.fn(async (_cursor?: string) => pages.shift() ?? Promise.reject(new Error('Down')));
  const pager = new SearchPager<string>((item) => item);
  pager.start(search);
  await settle(300);
  const scroll = async () => {
    pager.loadNextPage();
    await settle();
  };
  return { pager, scroll, cursors: () => search.mock.calls.map(([cursor]) => cursor) };
}

// The second page either repeats the cursor it was asked with or brings none. Both must end the
// list, although hasMore says true: the second scroll asks nothing, so the cursors stay at
// undefined and c2. Following the repeated cursor would fetch the same page without end.
test.each(['c2', undefined])('a page that promises more at the cursor %s is the last', async (cursor) => {
  const { pager, scroll, cursors } = await pagerOver(page(['a'], 'c2'), page(['b'], cursor));
  await scroll();
  await scroll();
  expect([pager.items, pager.hasMore, cursors()]).toEqual([['a', 'b'], false, [undefined, 'c2']]);
});

// The empty first page lets the first scroll through, which asks with c2. That page is empty too
// and pauses the pager, so the second scroll asks nothing. Only resume goes on to the page with
// "a", and a page with something in it lifts the pause.
test('after an empty page only the user goes on, but an empty first page pauses nothing', async () => {
  const { pager, scroll, cursors } = await pagerOver(page([], 'c2'), page([], 'c3'), page(['a'], 'c4'));
  await scroll();
  await scroll();
  expect([pager.autoPaginationPaused, cursors()]).toEqual([true, [undefined, 'c2']]);
  pager.resume();
  await settle();
  expect([pager.autoPaginationPaused, pager.items]).toEqual([false, ['a']]);
});

test('what was found stays in view until the answer to the next words, unless that is long in coming', async () => {
  const { pager } = await pagerOver(page(['old']));
  const { container } = render(<PagedResults pager={pager}>{({ rows }) => <p>{rows.join()}</p>}</PagedResults>);
  // Gives the drawn text or, when there is none, the label of the status that stands in its place.
  const shownAfter = async (ms: number) => {
    await act(() => settle(ms));
    return container.textContent || screen.getByRole('status').getAttribute('aria-label');
  };
  const type = (answer: Promise<SearchPage<string>>) => act(async () => pager.start(() => answer));
  await type(Promise.resolve(page(['new'])));
  // Looked up at each call, because the paragraph may be a different element once the new results
  // are drawn.
  const scroller = () => container.querySelector('p') as Element;
  scroller().scrollTop = 500;
  // At 299 ms the pager is still waiting for quiet, so the old rows keep their place at 500. One
  // millisecond later the answer is in, and the new rows begin at the top.
  expect([await shownAfter(299), scroller().scrollTop]).toEqual(['old', 500]);
  expect([await shownAfter(1), scroller().scrollTop]).toEqual(['new', 0]);
  // A promise that never settles stands for a slow search. The former rows hold out for 999 ms
  // after the start and give way to the status at 1000 ms.
  await type(new Promise(() => {}));
  expect([await shownAfter(999), await shownAfter(1)]).toEqual(['new', 'Searching...']);
});

// The page with "late" is already asked for when the new query starts, and its answer arrives
// during the wait. It must not get into the emptied list. The pager counts as loading from the
// start on, before the new search has been called at all.
test('a new query clears at once, waits for quiet, and drops the page that was on its way', async () => {
  const { pager } = await pagerOver(page(['a'], 'c2'), page(['late'], 'c3'));
  const search = vi.fn(async () => page(['new']));
  pager.loadNextPage();
  pager.start(search);
  await settle(299);
  expect([pager.items, pager.loading, search.mock.calls]).toEqual([[], true, []]);
  await settle(1);
  expect([pager.items, pager.loading]).toEqual([['new'], false]);

  // Stopping within the quiet time calls the search off: after the full 300 ms the count of calls
  // is still the one from before.
  pager.start(search);
  pager.stop();
  await settle(300);
  expect([pager.queryStarted, pager.loading, search.mock.calls.length]).toEqual([false, false, 1]);
});

// The user's search brings "a" and "b". The event makes the pager read anew from the first page,
// which now holds just "a", so it reads on; the next page is empty and it stops there. That makes
// three calls, with c4's page never fetched, and onFirstPage is called for the user's search
// alone.
test('a change elsewhere is no search of the user’s, and reads no further than something comes', async () => {
  const pages = [page(['a', 'b'], 'c2'), page(['a'], 'c2'), page([], 'c3'), page([], 'c4')];
  const search = vi.fn(async () => pages.shift() ?? page([]));
  const onFirstPage = vi.fn();
  const pager = new SearchPager<string>((item) => item);
  pager.start(search, onFirstPage);
  await settle(300);
  bus.emit('vz:outdated');
  await settle();
  expect([pager.items, search.mock.calls.length, onFirstPage.mock.calls.length]).toEqual([['a'], 3, 1]);
  pager.stop();
});

test('the drive’s list goes on after it was read anew, and ends with the last of its hits', async () => {
  // The two ids are the fields filled in; the cast covers the rest of the type. The file_id
  // differs from hit to hit, so none can pass for a duplicate.
  const hitOf = (number: number) => Object.assign({} as DriveSearchHit, { space_id: 's', file_id: String(number) });
  const searchDrive = async ({ page_index = 0, page_size = 0 }: DriveSearchQuery) => {
    const items = Array.from({ length: 50 }, (_, index) => hitOf(index));
    // Pages count from zero: index 1 at a size of 20 would give hits 20 to 39. Past the end the
    // slice is empty, while the total stays 50.
    return { items: items.slice(page_index * page_size, (page_index + 1) * page_size), total: 50, truncated: false };
  };
  const pager = new DrivePager();
  pager.find('plan', { searchDrive });
  await settle(300);
  // Three rereadings in a row must leave the list at 20 hits and the place for the next page
  // unmoved. Had they moved it on, the loads below would skip hits and end short of 50.
  for (let outage = 0; outage < 3; outage++) {
    bus.emit('vz:outdated');
    await settle();
  }
  expect([pager.items.length, pager.hasMore]).toEqual([20, true]);
  for (let page = 0; page < 4; page++) {
    pager.loadNextPage();
    await settle();
  }
  expect([pager.items.length, pager.hasMore]).toEqual([50, false]);
  pager.stop();
});

// An edit counts when both its channel and its writer match a hit in the list. The reading it
// causes waits for a pause, so a burst of edits costs one search.
test('a message that is edited meanwhile is read again once its writer pauses, and one elsewhere is not', async () => {
  const { chatManager } = currentImRuntime();
  const edit = (channel_id: string, from_uid: string) =>
    chatManager.traffic.onFrame({ t: 'command', cmd: 'syncMessageExtra', channel_id, from_uid, timestamp: 1 });
  const hit = { id: '1', messageId: '1', channelId: 'design', senderUid: 'bo', text: 'at 9' } as SearchItem;
  const search = vi.fn(async () => ({ items: [hit], hasMore: false }));
  const pager = new MessagePager();
  pager.start(search);
  await settle(300);
  // Changed before the first edit is sent, so that a rereading would show in the text.
  search.mockResolvedValue({ items: [{ ...hit, text: 'at 10' }], hasMore: false });
  // Each pair differs from the hit in one field: the first in the writer, the second in the
  // channel. Neither may cause a search, even after 2000 ms.
  for (const [channel, uid] of [
    ['design', 'li'],
    ['launch', 'bo'],
  ] as const)
    edit(channel, uid);
  await settle(2000);
  expect(search).toHaveBeenCalledOnce();
  // Three edits at once lead to one more call, two in all.
  for (let time = 0; time < 3; time++) edit('design', 'bo');
  await settle(1000);
  expect([pager.items[0]?.text, search.mock.calls.length]).toEqual(['at 10', 2]);
  pager.stop();
});

// With 1000 high and 400 in view, a scrollTop of 479 leaves 121 below and asks nothing; 480 leaves
// 120 and asks. A list that measures zero has nothing left below either, but it isn't laid out, so
// it must not ask.
test.each([
  [{ scrollHeight: 1000, clientHeight: 400, scrollTop: 479 }, false],
  [{ scrollHeight: 1000, clientHeight: 400, scrollTop: 480 }, true],
  [{ scrollHeight: 0, clientHeight: 0, scrollTop: 0 }, false],
])('whether a list that measures %j asks for more', (measures, asks) => {
  const onNearEnd = vi.fn();
  render(
    <ResultList label="Hits" rows={['a']} keyOf={(row) => row} onNearEnd={onNearEnd}>
      {(row) => row}
    </ResultList>,
  );
  const scroller = screen.getByRole('list').parentElement as HTMLElement;
  // Own properties hide the measures inherited from Element, which a simulated DOM doesn't
  // compute. They stay writable because scrollTop can be assigned.
  for (const [name, value] of Object.entries(measures))
    Object.defineProperty(scroller, name, { value, writable: true });
  fireEvent.scroll(scroller);
  // Calls count from the first draw on, so the cases that expect none also show that drawing alone
  // asks nothing.
  expect(onNearEnd.mock.calls.length > 0).toBe(asks);
});

test('the button that asks for more leaves the focus in its list when it goes', () => {
  const list = (footer: ReactNode) => (
    <ResultList label="Hits" rows={['a']} keyOf={(row) => row} footer={footer}>
      {(row) => row}
    </ResultList>
  );
  // It names `rerender` before the line that declares it, which works because it runs on the
  // click, after the render has returned.
  const onClick = () => rerender(list(<ListFooter loading="Searching" />));
  const { rerender } = render(list(<ListFooter more={{ label: 'More', onClick }} />));
  screen.getByRole('button').focus();
  fireEvent.click(screen.getByRole('button'));
  expect(screen.queryByRole('button')).toBeNull();
  // Removing a focused element normally drops the focus to the body, and keyboard users would lose
  // their place. It has to land on the list's scroller instead.
  expect(document.activeElement).toBe(screen.getByRole('list').parentElement);
});
