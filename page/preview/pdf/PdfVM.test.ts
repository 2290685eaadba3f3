/*
 * Tests the view model of a PDF without drawing: places through zooms and jumps, page counts that
 * can't be true, the wording of failures, and the place kept for the next opening. A stub stands
 * for the drawer and a bare object for the loaded document.
 */
import { expect, it } from 'vitest';
import type { PdfDrawer } from './drawing/PdfDrawer';
import { PdfVM } from './PdfVM';

/**
 * The address is always the same, so a new view model can find the place that another one left.
 */
const newVM = () =>
  new PdfVM({ ask: () => Promise.reject(new Error()), close() {} } as unknown as PdfDrawer, 'https://files.test/a.pdf');

/** Ten pages of 400 × 588, which with their gap are 600 pixels apart at the fitted scale of 1. */
async function openPdf(viewHeight: number, numPages = 10) {
  // The gap is 12, so 400 + 2 × 12 = 424 fits at a scale of 1.
  const vm = newVM();
  const page = { getViewport: () => ({ width: 400, height: 588 }) };
  await vm.open({ numPages, getPage: async () => page as never });
  vm.measure({ width: 424, height: viewHeight });
  return vm;
}

it('keeps the reader’s place through a zoom, and when a page above turns out larger', async () => {
  const vm = await openPdf(500);
  vm.followScroll(3 * 600 + 150);
  expect([vm.scale, vm.currentPage, vm.drawn, vm.hasOutline]).toEqual([1, 3, [2, 3, 4, 5], false]);
  // 150 of 600 is a quarter into page 3. At a scale of 2 the pages are 2 × 588 + 12 = 1188 apart.
  vm.zoomTo(2);
  expect(vm.scrollWish.top).toBe(3.25 * 1188);
  vm.zoomTo('PageWidth');
  // Page 2 grows by 100, which pushes the place from 1950 to 2050.
  vm.learnSize(2, { width: 800, height: 688 });
  expect([vm.scrollWish.top, vm.contentSize.width, vm.currentPage]).toEqual([3 * 600 + 250, 824, 3]);
});

it('turns to pages that can’t reach the top, and to none that isn’t there', async () => {
  const vm = await openPdf(2000);
  for (const page of [8, 10, -1, Number.NaN]) vm.jumpTo(page);
  // Page 8 begins at 4800, but 6012 of content less the view of 2000 ends the scroll at 4012.
  expect([vm.currentPage, vm.scrollWish.top, vm.drawn]).toEqual([8, 4012, [5, 6, 7, 8, 9]]);
});

it.each([1_000_000, -5, 0, Number.NaN])('is broken if it claims %d pages', async (pages) => {
  const vm = await openPdf(500, pages);
  expect([vm.pageCount, vm.failure]).toEqual([0, {}]);
});

it('says why a file failed without its address', () => {
  const vm = newVM();
  vm.fail(new Error('Unexpected server response (403) while retrieving PDF "https://files.test/a.pdf?signature=1".'));
  expect(vm.failure?.message).toBe('Unexpected server response (403).');
});

it('zooms from a fitted scale to the next step, and stops at the last', async () => {
  const vm = await openPdf(500);
  // Fits at 401 / 400 = 1.0025. A step to 1 would hardly show, so the next one out is 0.75.
  vm.measure({ width: 425, height: 500 });
  vm.zoom('out');
  expect(vm.scale).toBe(0.75);
  for (let step = 0; step < 20; step++) vm.zoom('in');
  expect(vm.zoomLevel).toBe(4);
});

it('opens on the page and at the place where it was left, unless the file has become shorter', async () => {
  const vm = await openPdf(500);
  // Most of the view shows the page after the one at its upper edge.
  vm.followScroll(3 * 600 + 400);
  vm.didUnMount();
  // One that never opened its file must not overwrite the place.
  newVM().didUnMount();
  const placeOf = ({ currentPage, scrollWish }: PdfVM) => [currentPage, scrollWish.top];
  expect(placeOf(await openPdf(500))).toEqual([4, 2200]);
  expect(placeOf(await openPdf(500, 4))).toEqual([0, 0]);
});
