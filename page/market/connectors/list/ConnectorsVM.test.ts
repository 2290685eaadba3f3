/*
 * Drives a ConnectorsVM with a fake fetch under fake timers and checks what it asks for, shows and
 * writes to the address. `open` starts a mounted view model from a given address; `asked` logs
 * each query it sends, and a test swaps `answer` to change what later requests get. Advancing the
 * clock by 0 lets pending answers settle, while 300 lets the search pause run out. The last two
 * tests call the pure helpers without a view model.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { Zoz } from '@/framework/analytics/zoz';
import { resetApp } from '@/framework/testing/testApp';
import type { McpListQuery, McpListResult } from '../connectorApi';
import type { McpListItem } from '../records';
import { ConnectorsVM } from './ConnectorsVM';
import { parseMcpListQuery, serializeMcpListQuery } from './listQuery';
import { tagRows } from './tagRows';

const all = { key: 'all', label: 'All', count: 3 };
const data = { key: 'Data', label: 'Data', count: 3 };
/**
 * Each letter becomes a row with that id. With the default total of 25 and pages of 20, page 1 has
 * a successor (20 < 25) and page 2 has none (40 ≥ 25).
 */
const page = (ids: string, total = 25): McpListResult => ({
  items: [...ids].map((id) => ({ id }) as McpListItem),
  total,
  categories: [all, data],
});

let vm: ConnectorsVM;
let asked: McpListQuery[];
let answer: (query: McpListQuery) => Promise<McpListResult>;

async function open(search = ''): Promise<void> {
  // This must come before the constructor, which reads its filters from the address once.
  history.replaceState({}, '', `/mcp-market/mcp${search}`);
  const fetchMcpList = (query: McpListQuery = {}) => {
    asked.push(query);
    return answer(query);
  };
  vm = new ConnectorsVM({ api: { fetchMcpList, fetchMcpMine: fetchMcpList } });
  vm.didMount();
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  answer = async () => page('ab');
});
afterEach(() => {
  vm?.didUnMount();
  resetApp();
  history.replaceState({}, '', '/');
});

const ids = () => vm.list.items.map(({ id }) => id).join('');

it('takes its filters from the address and keeps them there', async () => {
  await open('?created_by_type=bot&tag=a&type=mcp&category=Data&tag=b&keyword=x#top');
  expect(asked).toMatchObject([{ keyword: 'x', category: 'Data', tags: ['a', 'b'], page: 1 }]);
  // `type` and the hash aren't the list's own, so they survive; `created_by_type` is dropped on
  // the first write.
  expect(location.search + location.hash).toBe('?type=mcp&keyword=x&category=Data&tag=a&tag=b#top');
  // Data is already chosen, so this press clears it.
  vm.pressCategory('Data');
  vm.setTags([]);
  expect(location.search).toBe('?type=mcp&keyword=x');
});

it('drops a category that holds nothing any more', async () => {
  await open('?category=Gone');
  // The first answer lists All and Data but not Gone, so the view model empties the category and
  // loads again.
  expect(asked.map(({ category }) => category)).toEqual(['Gone', '']);
  expect([ids(), vm.category, location.search]).toEqual(['ab', '', '']);
  // With a single category in the answer the check is skipped, so Data stays chosen although
  // nothing is found.
  answer = async () => ({ items: [], total: 0, categories: [all] });
  vm.pressCategory('Data');
  await vi.advanceTimersByTimeAsync(0);
  expect(vm.category).toBe('Data');
});

it('searches once for a word, and reports it', async () => {
  await open();
  const track = vi.spyOn(Zoz.shared, 'track');
  for (const text of ['m', 'ma', 'map']) vm.setKeyword(text);
  // The next page still belongs to what is shown.
  answer = async ({ keyword }) => page(keyword ? 'm' : 'bc');
  // The pause is still running, so page 2 goes out with the empty keyword of page 1. Its rows b
  // and c join a and b, and the repeated b is kept once: abc.
  vm.loadMore();
  await vi.advanceTimersByTimeAsync(0);
  expect(ids()).toBe('abc');
  await vi.advanceTimersByTimeAsync(300);
  expect([ids(), asked.map(({ keyword, page: at }) => `${keyword}${at}`)]).toEqual(['m', ['1', '2', 'map1']]);
  expect(track.mock.calls).toEqual([['market_searched', { market_type: 'mcp', has_result: true }]]);

  vm.setKeyword('mapx');
  vm.setKeyword('');
  await vi.advanceTimersByTimeAsync(300);
  // Two quick changes make one request, the fourth. Its keyword is blank, so no search is
  // reported.
  expect([asked.length, track.mock.calls.length]).toEqual([4, 1]);
});

it('counts pages, so that a shorter list repeats nothing', async () => {
  const rows = [...'abcdefghijklmnopqrstuvwxy'];
  answer = async ({ page: at = 1 }) => page(rows.slice((at - 1) * 20, at * 20).join(''), rows.length);
  await open();
  // Without a, 24 rows remain. The renewed first page is b to u, and page 2 is rows 20 to 23, v to
  // y, so nothing is missed or doubled.
  rows.shift();
  vm.reload();
  await vi.advanceTimersByTimeAsync(0);
  vm.loadMore();
  await vi.advanceTimersByTimeAsync(0);
  expect([ids(), vm.list.hasMore]).toEqual([rows.join(''), false]);
});

it('asks for the failed page alone, and for no further one before that', async () => {
  await open();
  answer = () => Promise.reject(new Error('offline'));
  vm.loadMore();
  await vi.advanceTimersByTimeAsync(0);
  // After a failure this sends nothing; `asked` stays at 2 until `retry` repeats page 2.
  vm.loadMore();
  expect([ids(), vm.list.status, asked.length]).toEqual(['ab', 'failed', 2]);
  answer = async () => page('c');
  vm.retry();
  await vi.advanceTimersByTimeAsync(0);
  expect([ids(), asked.at(-1)?.page]).toEqual(['abc', 2]);
});

it('takes only the words along to another space', async () => {
  await open('?keyword=x&tag=a&category=Data');
  // An answer that never comes shows that the old rows and categories go at once, not when new
  // ones arrive.
  answer = () => new Promise(() => {});
  vm.setKeyword('xy');
  applyImSpaceContext({ space_id: 'b', name: 'B' });
  await vi.advanceTimersByTimeAsync(300);
  // Entering the space cancels the pending search and loads with the typed word itself, so the 300
  // ms bring no second request.
  expect(asked.slice(1)).toMatchObject([{ keyword: 'xy', tags: [], category: '' }]);
  expect([ids(), vm.categories, location.search]).toEqual(['', [], '?keyword=xy']);
});

it('leaves the next page’s address alone', async () => {
  await open('?keyword=x');
  vm.didUnMount();
  history.replaceState({}, '', '/mcp-market/skills');
  // `didUnMount` has dropped the space listener, and `reload` does nothing without it.
  vm.reload();
  expect([location.search, asked.length]).toEqual(['', 1]);
});

it('writes and reads the same filters', () => {
  const filters = { keyword: 'a&b', category: '数据', tags: ['c d', 'e'] };
  expect(parseMcpListQuery(serializeMcpListQuery(filters, '?x=1'))).toEqual(filters);
  expect(serializeMcpListQuery({ keyword: ' ', category: '', tags: [] }, '?tag=a')).toBe('');
});

it('offers the most used tags first, and a selected one always', () => {
  const found = [{ name: 'b', count: 2 }, { name: 'a', count: 2 }, { name: 'c' }, { name: 'z', count: 5 }];
  // The count found for a (2) replaces the 0 it got as selected, and its tie with b goes by name.
  // Both c and d count 0, so they come last.
  expect(tagRows(['d', 'a'], found)).toEqual(['z', 'a', 'b', 'c', 'd']);
});
