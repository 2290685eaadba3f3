/*
 * Tests how ExpertsVM turns filters, further pages and a change of space into requests. A fake api
 * records every query in asked and replies with answer and categories, which a test can replace
 * midway. The timers are fake too, so a pause in typing passes only when a test advances the
 * clock. Each test has to call open first, since it creates and mounts the vm that the other
 * helpers read.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { resetApp } from '@/framework/testing/testApp';
import type { ExpertCategory, ExpertPage, ExpertQuery } from '../expertApi';
import type { ExpertListItem } from '../records';
import { categoryChips } from './categoryChips';
import { ExpertsVM } from './ExpertsVM';

/**
 * One expert for each letter: page('ab', 101) holds a and b out of 101.
 */
const page = (ids: string, total = ids.length): ExpertPage => ({
  items: [...ids].map((id) => ({ id }) as ExpertListItem),
  total,
});

let asked: ExpertQuery[];
let answer: (query: ExpertQuery) => Promise<ExpertPage>;
let categories: ExpertCategory[];
let vm: ExpertsVM;

async function open(options?: ConstructorParameters<typeof ExpertsVM>[0]): Promise<void> {
  // Looks up answer at each call, so replacing it also works on a vm that is already open.
  const listExperts = (query: ExpertQuery) => {
    asked.push(query);
    return answer(query);
  };
  vm = new ExpertsVM({ api: { listExperts, listExpertCategories: async () => categories }, ...options });
  vm.didMount();
  await settle();
}
/**
 * Lets pending promises finish without moving the clock, so a pause in typing goes on.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const ids = () => vm.list.items.map(({ id }) => id).join('');
const chips = () => categoryChips(vm).map(({ name, count }) => `${name} ${count}`);

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  answer = async () => page('ab');
  categories = [{ name: 'Travel', count: 2 }];
});
afterEach(() => {
  vm.didUnMount();
  resetApp();
});

it('waits for a pause in the typing, but not to clear the field', async () => {
  await open();
  // Each text starts the pause of 250 ms again. After 249 ms only the first load has asked; 1 ms
  // later 'tri' goes out, and neither 't' nor 'tr' ever does.
  for (const text of ['t', 'tr', 'tri']) vm.setKeyword(text);
  await vi.advanceTimersByTimeAsync(249);
  expect(asked).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  vm.setKeyword('');
  expect(asked.map(({ keyword }) => keyword)).toEqual(['', 'tri', '']);
});

it('counts the whole market only, and leaves a category that has become empty', async () => {
  await open();
  expect(chips()).toEqual(['All 2', 'Travel 2']);
  vm.setCategory('Travel');
  await settle();
  // With a category chosen, the total no longer covers the whole market, so All loses its number.
  // Tags make the numbers of the categories wrong as well.
  expect(chips()).toEqual(['All undefined', 'Travel 2']);
  vm.setTags(['gear']);
  await settle();
  expect(chips()).toEqual(['All undefined', 'Travel undefined']);

  // Travel is missing from the new categories, so the vm gives it up and searches once more, with
  // the tags kept.
  categories = [{ name: 'Writing', count: 1 }];
  vm.reload();
  await settle();
  expect(vm.category).toBe('');
  expect(asked.at(-1)).toMatchObject({ category: '', tags: ['gear'] });
});

it('asks for the categories again when a filter overtook their answer', async () => {
  await open();
  // showKind empties the categories and asks for new ones, but setSort starts another load before
  // they arrive. That load has to ask for them too, or the chips would stay empty.
  vm.showKind('squad');
  vm.setSort('installs');
  await settle();
  expect(vm.categories).toEqual(categories);
});

it('keeps the words for the other kind, and nothing in another space', async () => {
  await open();
  vm.setKeyword('trip');
  vm.setCategory('Travel');
  vm.setTags(['gear']);
  vm.showKind('squad');
  // The words were still waiting for their pause; the switch sends them at once.
  await settle();
  expect(asked.at(-1)).toMatchObject({ kind: 'squad', keyword: 'trip', category: '', tags: [] });
  applyImSpaceContext({ space_id: 'b', name: 'B' });
  // Nothing is awaited in between: entering the space asks immediately, with the kind kept.
  expect(asked.at(-1)).toMatchObject({ kind: 'squad', keyword: '' });
});

it('adds further pages of the same search, and repeats one that failed', async () => {
  // Page 1 covers 100 of 101, so a second page follows; it repeats b, which must be listed once.
  answer = async ({ page: number }) => (number === 1 ? page('ab', 101) : page('bc', 101));
  await open({ mine: true });
  answer = () => Promise.reject(new Error());
  // The new words are still in their pause when the next page is asked for. It belongs to the
  // first search, so both attempts at page 2 go out without the x.
  vm.setKeyword('x');
  vm.loadMore();
  await settle();
  expect([ids(), vm.list.status]).toEqual(['ab', 'failed']);
  answer = async () => page('bc', 101);
  vm.retry();
  await settle();
  expect(ids()).toBe('abc');
  expect(asked.map((query) => `${query.page}${query.keyword}`)).toEqual(['1', '2', '2']);
  expect(vm.list.hasMore).toBe(false);
});
