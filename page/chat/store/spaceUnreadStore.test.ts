import { expect, test, vi } from 'vitest';
import { SpaceUnreadStore } from './spaceUnreadStore';

test('a message counts once, and the new count follows a falling total', () => {
  const store = new SpaceUnreadStore();
  expect(['m1', 'm1', 'm2', 'm3'].map((key) => store.recordIncoming('B', key))).toEqual([true, false, true, true]);
  store.setTotal('B', 2.7);
  expect(store.getSnapshot()).toMatchObject({ totalBySpace: { B: 2 }, newBySpace: { B: 2 } });
  store.clearNewUnreads();
  expect(store.getSnapshot()).toEqual({ totalBySpace: { B: 2 }, newBySpace: {}, revision: 5 });
  store.setTotal('B', -1);
  expect(store.getSnapshot().totalBySpace).toEqual({});
});

test('a sync lowers no count that changed here after it began, but the next one does', () => {
  const store = new SpaceUnreadStore();
  store.replaceTotals({ B: 4, C: 9, D: 1 });
  const began = store.getAuthorityRevision();
  store.recordIncoming('B', 'm1');
  store.replaceTotals({ B: 4, C: '2', E: 0, F: Number.POSITIVE_INFINITY, '': 3 }, began);
  expect(store.getSnapshot().totalBySpace).toEqual({ B: 5, C: 2 });

  store.replaceTotals({ C: 2 }, store.getAuthorityRevision());
  expect(store.getSnapshot()).toEqual({ totalBySpace: { C: 2 }, newBySpace: {}, revision: 4 });
});

test('nothing of a session outlives a reset, and what changes nothing is not announced', () => {
  const store = new SpaceUnreadStore();
  const listener = vi.fn();
  store.subscribe(listener);
  store.replaceMemberships([{ channel_id: 'g', space_id: 'B', my_source_space_id: 'C' }]);
  expect(store.getGroupSpaceId('g')).toBe('C');
  const began = store.getAuthorityRevision();

  store.reset();
  store.setTotal('B', Number.NaN);
  store.clearNewUnreads();
  expect(store.replaceTotals({ B: 4 }, began)).toBe(false);
  expect(store.getGroupSpaceId('g')).toBeUndefined();
  expect(listener).not.toHaveBeenCalled();
});
