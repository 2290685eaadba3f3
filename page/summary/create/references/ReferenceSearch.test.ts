/*
 * Checks which summaries the search lists, how many requests it makes for them, and when the
 * picker shows that it waits. Most tests drive the view model without a component, against a
 * stubbed service that serves numbered pages. The last one renders the picker under fake timers,
 * since it is about the moment at which the skeleton appears.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { createElement } from 'react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { envelope, stubSummary } from '../../service/testing/stubSummary';
import { ReferenceSearch } from './ReferenceSearch';
import { SummaryReferencePicker } from './SummaryReferencePicker';

afterEach(resetApp);

const AGENT = 3;
const task = (task_id: number, fields: object = {}) => ({ task_id, title: 'A', status: 3, trigger_type: 1, ...fields });

/**
 * Loads once and returns the ids found with the number of requests. The stub filters by
 * `trigger_type` when the query has one, so asking again for the agent's tasks gives another
 * answer.
 */
async function search(pages: object[][]) {
  const requests = stubSummary(({ path }) => {
    const query = new URLSearchParams(path.split('?')[1]);
    const items = pages[Number(query.get('page')) - 1] ?? [];
    const wanted = query.get('trigger_type');
    return envelope({ items: items.filter((item) => !wanted || String(Object(item).trigger_type) === wanted) });
  });
  const vm = new ReferenceSearch();
  vm.load();
  await vi.waitUntil(() => vm.status !== 'loading');
  return { ids: vm.tasks.map(({ task_id }) => task_id), requests: requests.length };
}

it('lists what the service says can be quoted, once', async () => {
  const flagged = { referenceable: true };
  // Only the first task passes: the others are flagged as not quotable, lack a title, have another
  // status or repeat an id. A page of fewer than 100 items is the last, hence one request.
  const page = [
    task(1, flagged),
    task(2, { referenceable: false, trigger_type: AGENT }),
    task(3, { ...flagged, title: null }),
    task(4, { ...flagged, status: 4 }),
    task(1, flagged),
  ];
  expect(await search([page])).toEqual({ ids: [1], requests: 1 });
});

it('of a service that doesn’t say, lists what the agent made', async () => {
  // No item has the flag, so page 1 is asked for again with the agent's trigger type.
  expect(await search([[task(1), task(2, { trigger_type: AGENT })]])).toEqual({ ids: [2], requests: 2 });
});

it('settles with a service that says it of some tasks only', async () => {
  // One flagged item is enough to take the service as one that says it, so there is no second
  // request and the task without a flag is left out.
  const page = [task(1), task(2, { trigger_type: AGENT, referenceable: true })];
  expect(await search([page])).toEqual({ ids: [2], requests: 1 });
});

it('stops after five pages, or with enough tasks', async () => {
  // Full pages, so that a short page never ends the search. The ids differ from page to page, or
  // the tasks would count as duplicates.
  const page = (number: number, usable: number) =>
    Array.from({ length: 100 }, (_, index) => task(number * 100 + index, { referenceable: index < usable }));
  // 5 usable tasks a page give 25 after five pages, and the sixth isn't asked for. Below, 30 a
  // page pass the limit of 50 with the second page.
  const few = await search([1, 2, 3, 4, 5, 6].map((number) => page(number, 5)));
  expect([few.ids.length, few.requests]).toEqual([25, 5]);
  const many = await search([1, 2, 3].map((number) => page(number, 30)));
  expect([many.ids.length, many.requests]).toEqual([60, 2]);
});

it('keeps what was found in view while the answer to the next words is quick', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const found = envelope({ items: [task(1, { referenceable: true })] });
  // The first list is answered at once, a search with a keyword never.
  stubSummary(({ path }) => (path.includes('keyword') ? new Promise<never>(() => {}) : found));
  const none = () => {};
  render(createElement(SummaryReferencePicker, { visible: true, onSelect: none, onCancel: none }));
  const waitsAfter = async (ms: number) => {
    await act(() => vi.advanceTimersByTimeAsync(ms));
    return screen.queryAllByRole('status').map((status) => status.getAttribute('aria-label'));
  };
  await waitsAfter(0);
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'x' } });
  // The request leaves after the 300 ms of the debounce. The old list then stays for 999 ms more,
  // and the next millisecond completes the second after which the skeleton replaces it.
  expect([await waitsAfter(300), await waitsAfter(999), await waitsAfter(1)]).toEqual([[], [], ['Loading...']]);
});
