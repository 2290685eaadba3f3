/*
 * Drives SkillsVM through its public methods, with a fake API and fake timers. Each test starts
 * mounted, with skills a and b listed, one request recorded and a second page to come. The fake
 * reads answer and categories when it is called, so a test sets them before the step that asks.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { Zoz } from '@/framework/analytics/zoz';
import { resetApp } from '@/framework/testing/testApp';
import { i18n } from '@/framework/text/i18n';
import type { CursorPage } from '../client/paging';
import type { SkillQuery } from '../client/skillApi';
import type { Skill, SkillCategory } from '../records/skills';
import { SkillsVM, shownCategories } from './SkillsVM';

const category = (id: string, skillCount: number, sortOrder = 1) => ({ id, skillCount, sortOrder }) as SkillCategory;
/**
 * Each character becomes a skill: 'ab' gives a and b. Without a cursor the page is the last one,
 * and the total of 9 counts as a result.
 */
const page = (ids: string, nextCursor: string | null = null): CursorPage<Skill> => ({
  items: [...ids].map((id) => ({ id }) as Skill),
  nextCursor,
  total: 9,
});

let vm: SkillsVM;
let asked: SkillQuery[] = [];
let answer: (query: SkillQuery) => Promise<CursorPage<Skill>>;
let categories: SkillCategory[];

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  answer = async () => page('ab', '2');
  categories = [category('tools', 2), category('empty', 0)];
  // The query is recorded before it is answered, so requests that fail or never end are counted
  // too.
  const getSkills = (query: SkillQuery) => {
    asked.push(query);
    return answer(query);
  };
  vm = new SkillsVM({ api: { getCategories: async () => categories, getSkills, getMySkills: getSkills } });
  vm.didMount();
  // Advancing by 0 lets the first page settle, and returning the promise makes the runner wait for
  // it.
  return vi.advanceTimersByTimeAsync(0);
});
afterEach(() => {
  // Unmounting cancels a waiting search while the fake timers still stand.
  vm.didUnMount();
  vi.useRealTimers();
  resetApp();
});

const ids = () => vm.list.items.map(({ id }) => id).join('');

it('goes on from page to page, and shows nothing twice', async () => {
  // Both pages hold b, which may be listed once.
  answer = async ({ cursor }) => page(cursor === '2' ? 'bc' : 'ab');
  vm.loadMore();
  // A call during a running load asks for nothing.
  vm.loadMore();
  expect(vm.list).toMatchObject({ status: 'loading', step: 'more' });
  await vi.advanceTimersByTimeAsync(0);
  expect([ids(), asked.map(({ cursor }) => cursor)]).toEqual(['abc', [undefined, '2']]);
  // The second page came without a cursor, so there is nothing more to ask for.
  vm.loadMore();
  expect(asked).toHaveLength(2);
});

it('asks once for a word that is typed, and reports the search', async () => {
  const track = vi.spyOn(Zoz.shared, 'track');
  for (const text of ['m', 'ma', 'map']) vm.setQuery(text);
  // A refresh while typing must not send a request of its own; the search follows anyway.
  vm.refresh();
  expect(ids()).toBe('ab');
  await vi.advanceTimersByTimeAsync(300);
  expect([asked.length, asked[1]?.q, ids()]).toEqual([2, 'map', 'ab']);
  expect(track.mock.calls).toEqual([['market_searched', { market_type: 'skill', has_result: true }]]);
});

it('keeps the skills until others come in their place, and stops at a failure until the user asks again', async () => {
  answer = () => Promise.reject(new Error('Out of order'));
  vm.setSort('latest');
  expect([ids(), vm.isOutdated]).toEqual(['ab', true]);
  await vi.advanceTimersByTimeAsync(0);
  // After the failure, reaching the end of the list again must not repeat the request.
  vm.loadMore();
  expect([vm.list.status, asked.length]).toEqual(['failed', 2]);

  answer = async () => page('c');
  vm.retry();
  // Retrying clears the list at once, since a and b were found with the earlier sorting.
  expect(ids()).toBe('');
  await vi.advanceTimersByTimeAsync(0);
  expect([ids(), vm.isOutdated, asked[2]]).toMatchObject(['c', false, { sort: 'latest', cursor: undefined }]);
});

it('keeps only the answer to the newest filter', async () => {
  let answerLate = (_page: CursorPage<Skill>) => {};
  const late = new Promise<CursorPage<Skill>>((resolve) => {
    answerLate = resolve;
  });
  answer = ({ categoryId }) => (categoryId === 'tools' ? late : Promise.resolve(page('x')));
  // The answer for tools is held back until the one for all has arrived, and must then be dropped.
  vm.setCategoryId('tools');
  vm.setCategoryId('all');
  await vi.advanceTimersByTimeAsync(0);
  answerLate(page('old'));
  await vi.advanceTimersByTimeAsync(0);
  expect([vm.categoryId, ids()]).toEqual(['all', 'x']);
});

it('falls back to all skills when the category has none left', async () => {
  categories = [category('tools', 0), category('data', 3)];
  vm.setCategoryId('tools');
  await vi.advanceTimersByTimeAsync(0);
  // The answer says that tools holds 0 skills, so the model turns to all by itself, which makes
  // the third request. The count of 3 is the sum of 0 and 3.
  expect([vm.categoryId, asked.map(({ categoryId }) => categoryId)]).toEqual(['all', ['all', 'tools', 'all']]);
  expect(vm.categories[0]).toMatchObject({ id: 'all', skillCount: 3 });
});

it('shows nothing of the space before, nor filters by its categories and tags', async () => {
  vm.setCategoryId('tools');
  vm.setTags(['map']);
  // An answer that never comes keeps the list in the state right after the change of space.
  answer = () => new Promise(() => {});
  applyImSpaceContext({ space_id: 'b', name: 'B' });
  expect([ids(), vm.list.status]).toEqual(['', 'loading']);
  expect(asked.at(-1)).toMatchObject({ categoryId: 'all', tags: [] });
});

it('names them all in the present locale', () => {
  const [all] = vm.categories;
  expect(all?.name).toBe('All');
  // Registered before the locale changes, so it is restored even if the last check fails.
  onTestFinished(() => i18n.setLocale('en-US', { persist: false }));
  i18n.setLocale('zh-CN', { persist: false });
  expect(all?.name).toBe('全部');
});

it('offers the categories that hold skills, all of them first', () => {
  // All stays although it holds 0 skills, and leads despite its order of 9. The empty one goes,
  // and a comes before b by 1 and 2.
  const offered = shownCategories([
    category('b', 1, 2),
    category('none', 0, 1),
    category('a', 1, 1),
    category('all', 0, 9),
  ]);
  expect(offered.map(({ id }) => id)).toEqual(['all', 'a', 'b']);
});
