/*
 * Checks the column widths without drawing anything: drags are played through the view model's own
 * methods, and results are read from its getters and local storage. A new SplitLayoutVM restores
 * what an earlier one stored, so the reset between tests matters.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { SplitLayoutVM } from './SplitLayoutVM';

afterEach(() => resetApp());

function layoutOf(window: number, vm = new SplitLayoutVM()) {
  vm.measure({ window, layout: window, container: window - 56 });
  return vm;
}

const storedLeft = () => localStorage.getItem('vz-layout-left-width');

it('notifies at the start and the end of a drag, and for no move in between', () => {
  const vm = layoutOf(1200);
  const listener = vi.fn();
  vm.addListener(listener);
  vm.startDrag('content');
  // Each move counts from the starting width of 300, not from the previous move, so only the last
  // matters: 320.4 rounds to 320.
  for (const deltaX of [500, -500, 20.4]) vm.dragBy(deltaX);
  vm.endDrag();
  expect([vm.leftWidth, storedLeft(), listener.mock.calls.length]).toEqual([320, '320', 2]);
});

it('moves from the width on the screen, not from a stored one that does not fit', () => {
  localStorage.setItem('vz-layout-left-width', '360');
  // The container is 656 - 56 = 600, where the stored 360 shrinks to 270, so the nudge ends at
  // 260.
  const vm = layoutOf(656);
  vm.nudge('content', -10);
  expect(vm.leftWidth).toBe(260);
});

it('stores no drag while a page imposes the width, but stores a reset', () => {
  localStorage.setItem('vz-layout-left-width', '340');
  const vm = layoutOf(1200);
  vm.impose(250);
  vm.nudge('content', 30);
  expect([vm.leftWidth, storedLeft()]).toEqual([280, '340']);
  vm.impose(Number.NaN);
  expect(vm.leftWidth).toBe(340);

  vm.impose(250);
  vm.reset('content');
  expect([vm.leftWidth, storedLeft()]).toEqual([300, '300']);
});

it('snaps the rail by the direction of the drag, and collapses it in a narrow window', () => {
  const vm = layoutOf(641);
  const widths = [0, -1, 1, 0].map((deltaX) => {
    vm.nudge('nav', deltaX);
    return vm.navRailWidth;
  });
  expect(widths).toEqual([56, 56, 180, 180]);
  expect(layoutOf(640, vm).navRailWidth).toBe(56);
  expect(layoutOf(641).navRailWidth).toBe(180);
});

it('shows one column when the content does not fit, and takes a hidden layout for unchanged', () => {
  // The container is 787 - 56 = 731, one short of 300 + 432 = 732. A window of 788 fits exactly
  // and splits.
  expect(layoutOf(787).modeFor(432)).toBe('single');
  expect(layoutOf(787).modeFor(undefined)).toBeUndefined();
  const vm = layoutOf(788);
  vm.measure({ window: 788, layout: 0, container: 0 });
  expect([vm.modeFor(432), vm.leftWidth]).toEqual(['split', 300]);
});
