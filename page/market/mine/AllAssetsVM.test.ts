/*
 * Tests the view model with a fake reader and fake timers, so that paging, renewal and the search
 * pause run without a service. Each test starts after the first page, assets a and b with the
 * cursor "2", has been read. Advancing the timers by 0 ms lets pending answers arrive.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import type { getMySkills } from '../client/skillApi';
import type { Skill } from '../records/skills';
import { AllAssetsVM } from './AllAssetsVM';

type Page = Awaited<ReturnType<typeof getMySkills>>;
/**
 * Each character becomes the id of one asset, so "ab" makes two. Without a cursor the page is the
 * last.
 */
const page = (ids: string, nextCursor: string | null = null): Page => ({
  items: [...ids].map((id) => ({ id }) as Skill),
  nextCursor,
  total: 9,
});

const read = vi.fn<typeof getMySkills>();
let vm: AllAssetsVM;
const settle = () => vi.advanceTimersByTimeAsync(0);
const ids = () => vm.list.items.map(({ id }) => id).join('');

beforeEach(async () => {
  vi.useFakeTimers();
  read.mockReset().mockResolvedValue(page('ab', '2'));
  vm = new AllAssetsVM(read);
  vm.didMount();
  await settle();
});
afterEach(() => {
  vm.didUnMount();
  resetApp();
});

// The second page brings b again, which is dropped by its id, and c. Its cursor equals the one
// just asked for, so the list ends.
it('adds only new assets, and ends where the service names the same page again', async () => {
  read.mockResolvedValue(page('bc', '2'));
  vm.loadMore();
  await settle();
  expect([ids(), vm.list.hasMore]).toEqual(['abc', false]);
  expect(read).toHaveBeenLastCalledWith(
    { q: '', cursor: '2', limit: 50 },
    { pluginType: 'all', signal: expect.any(AbortSignal) },
  );
});

// Four reads: the first page, the second, and both again for the renewal, since two pages were
// listed.
it('keeps its length after a change, and asks for nothing once it was left', async () => {
  read.mockImplementation(async ({ cursor }) => (cursor ? page('cd') : page('ab', '2')));
  vm.loadMore();
  await settle();
  vm.reload();
  await settle();
  vm.didUnMount();
  expect(read).toHaveBeenCalledTimes(4);
  vm.reload();
  expect(read).toHaveBeenCalledTimes(4);
});

// The search runs 300 ms after typing, so at 299 ms only the first read and the renewal have been
// counted.
it('keeps its rows when they can’t be read again, but not for the result of a failed search', async () => {
  read.mockRejectedValue(new Error());
  vm.reload();
  await settle();
  expect([ids(), vm.list.status, vm.isOutdated]).toEqual(['ab', 'idle', false]);

  vm.setQuery('x');
  await vi.advanceTimersByTimeAsync(299);
  expect(read).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1);
  expect([vm.list.status, vm.isOutdated]).toEqual(['failed', true]);
  read.mockResolvedValue(page('x'));
  vm.retry();
  expect(ids()).toBe('');
  await settle();
  expect([ids(), vm.isOutdated]).toEqual(['x', false]);
});

// The page with c still answers the empty query. The search for "x" then fails, so the listed
// query stays empty and the rows count as outdated.
it('knows rows of an earlier search, though more of them came while the next one was typed', async () => {
  vm.setQuery('x');
  read.mockResolvedValueOnce(page('c')).mockRejectedValue(new Error());
  vm.loadMore();
  await vi.advanceTimersByTimeAsync(300);
  expect([ids(), vm.list.status, vm.isOutdated]).toEqual(['abc', 'failed', true]);
});
