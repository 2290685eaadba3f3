export interface Size {
  width: number;
  height: number;
}

/** Around and between the pages, in pixels. */
export const PAGE_GAP = 12;

const ZOOM_STEPS = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2, 3, 4];
/** A scale this near to a step counts as that step. */
const TOLERANCE = 0.005;

export type ZoomLevel = 'PageWidth' | 'PageFit' | 'ActualSize' | number;

export function scaleOf(level: ZoomLevel, page: Size, view: Size): number {
  if (typeof level === 'number') return level;
  const byWidth = (view.width - 2 * PAGE_GAP) / page.width;
  if (level === 'ActualSize' || byWidth <= 0) return 1;
  return level === 'PageWidth' ? byWidth : Math.min(byWidth, (view.height - 2 * PAGE_GAP) / page.height);
}

/** None beyond the last step. */
export function stepFrom(scale: number, direction: 'in' | 'out'): number | undefined {
  return direction === 'in'
    ? ZOOM_STEPS.find((step) => step > scale + TOLERANCE)
    : ZOOM_STEPS.findLast((step) => step < scale - TOLERANCE);
}

/** Where the gap above each page begins, and last where the final page ends. */
export function topsOf(sizes: readonly Size[], scale: number): number[] {
  let top = 0;
  return [0, ...sizes.map(({ height }) => (top += PAGE_GAP + Math.floor(height * scale)))];
}

/** A place in the document that no zoom changes: 2.5 is the middle of the third page. */
export function placeAt(tops: readonly number[], offset: number): number {
  const page = Math.max(
    0,
    Math.min(
      tops.length - 2,
      tops.findLastIndex((top) => top <= offset),
    ),
  );
  const [top = 0, bottom = 1] = tops.slice(page, page + 2);
  return page + Math.max(0, Math.min(0.999, (offset - top) / (bottom - top)));
}

export function offsetOf(tops: readonly number[], place: number): number {
  const [top = 0, bottom = top] = tops.slice(Math.floor(place), Math.floor(place) + 2);
  return Math.round(top + (bottom - top) * (place % 1));
}
