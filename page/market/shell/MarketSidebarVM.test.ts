/*
 * Checks that the marked entry, the address and the right pane move together. The pane is replaced
 * by a recorder that writes each page into `shown`, and `list` stands in for the request that
 * counts waiting reviews.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { ReviewRequests } from '../client/ReviewRequests';
import { MarketSidebarVM } from './MarketSidebarVM';
import { listableItems } from './marketItems';

const list = vi.fn(async () => ({ items: [], nextCursor: null, total: 3 }));
let shown: string[] = [];
let vm: MarketSidebarVM;

/**
 * The menu and the path are set first, because the constructor reads the path and `didMount` reads
 * the menu.
 */
function open(path: string) {
  ZERuv.currentMenuId = 'mcp-market';
  ZERuv.route.syncPath(path);
  vm = new MarketSidebarVM(new ReviewRequests({ mode: 'space' }, { enabled: false, list }));
  vm.didMount();
}

beforeEach(() => {
  shown = [];
  list.mockClear();
  // Returns the path in place of a view, so that the recorder can cut it down to a name such as
  // "review".
  vi.spyOn(ZERuv.route, 'get').mockImplementation((path) => path);
  ZERuv.routeRight.setReplaceToRoot = (view) => void shown.push(String(view).replace('/mcp-market/', ''));
  ZERuv.routeRight.setPopToRoot = () => void shown.push('nothing');
});
// Unmounting removes the bus listeners, which would otherwise react to events of the next test.
afterEach(() => {
  vm.didUnMount();
  history.replaceState({}, '', '/');
  resetApp();
});

it('shows the review page of an address until the role is known, then only to reviewers', async () => {
  open('/mcp-market/review');
  expect([vm.active.id, shown, list.mock.calls.length]).toEqual(['review', ['review'], 0]);
  // The refused page is open, so the view model moves to the skills by itself and replaces the
  // address.
  vm.setRole(false, false);
  expect([vm.active.id, shown, ZERuv.route.currentPath]).toEqual([
    'skills',
    ['review', 'skills'],
    '/mcp-market/skills',
  ]);
  expect(listableItems(vm.gate).map(({ id }) => id)).toEqual(['skills', 'mcp', 'experts', 'mine']);

  vm.setRole(true, false);
  await vi.waitFor(() => expect(vm.gate.pendingCount).toBe(3));
  const review = listableItems(vm.gate).at(-1);
  expect(review?.id).toBe('review');
  // The second press leaves the open queue as it is, and so its count.
  for (let press = 0; press < 2; press++) if (review) vm.select(review);
  // One call comes from enabling the count for a reviewer, the other from the first press, which
  // changes the page.
  expect(list).toHaveBeenCalledTimes(2);
});

it('follows the back button within the markets and out of them', () => {
  open('/mcp-market');
  const item = listableItems(vm.gate).find(({ id }) => id === 'mcp');
  if (item) vm.select(item);
  expect([vm.active.id, ZERuv.route.currentPath]).toEqual(['mcp', '/mcp-market/mcp']);

  // Setting the path and then sending the event imitates the back button, without a call to
  // `select`.
  ZERuv.route.currentPath = '/mcp-market/experts';
  ZERuv.mittBus.emit('vz:active-menu-changed', { menuId: 'mcp-market' });
  ZERuv.currentMenuId = 'chat';
  ZERuv.mittBus.emit('vz:active-menu-changed', { menuId: 'chat' });
  ZERuv.mittBus.emit('vz:active-menu-changed', { menuId: 'chat' });
  // The repeated event for the chat adds nothing, because the pane is emptied just on leaving the
  // market.
  expect(shown).toEqual(['skills', 'mcp', 'experts', 'nothing']);
});

it('keeps the filters in the address when the open page is pressed again', () => {
  open('/mcp-market/mcp?tag=maps');
  // The item's path equals the current one, so the address isn't written and keeps its query.
  vm.select(vm.active);
  expect(location.search).toBe('?tag=maps');
});
