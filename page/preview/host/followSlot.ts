import type { Bounds } from './hostRecords';

/** An animated change of the layout sends no event at its end, so each event is followed up for this long. */
const FOLLOW_MS = 350;
const CLIPS = /hidden|clip|auto|scroll/;

function withAncestors(element: Element | null): Element[] {
  return element ? [element, ...withAncestors(element.parentElement)] : [];
}

/** What can be seen of an element; none when that is nothing. */
export function measureHostPreviewSlot(element: Element): Bounds | undefined {
  const own = element.getBoundingClientRect();
  let [left, right] = [Math.max(0, own.left), Math.min(innerWidth, own.right)];
  let [top, bottom] = [Math.max(0, own.top), Math.min(innerHeight, own.bottom)];

  for (const box of withAncestors(element)) {
    const { display, visibility, opacity, overflowX, overflowY } = getComputedStyle(box);
    const isHidden = display === 'none' || visibility === 'hidden' || opacity === '0';
    if (isHidden || box.matches('[hidden], [aria-hidden="true"]')) return undefined;
    const edge = box.getBoundingClientRect();
    if (CLIPS.test(overflowX)) [left, right] = [Math.max(left, edge.left), Math.min(right, edge.right)];
    if (CLIPS.test(overflowY)) [top, bottom] = [Math.max(top, edge.top), Math.min(bottom, edge.bottom)];
  }
  return right > left && bottom > top ? { x: left, y: top, width: right - left, height: bottom - top } : undefined;
}

/** Calls `measure` in every frame in which the element may be moving, until the signal ends it. Answers a nudge. */
export function followSlot(element: Element, measure: () => void, signal: AbortSignal): () => void {
  let until = 0;
  let frame: number | undefined;

  function step() {
    frame = performance.now() < until ? requestAnimationFrame(step) : undefined;
    measure();
  }

  function nudge() {
    until = performance.now() + FOLLOW_MS;
    frame ??= requestAnimationFrame(step);
  }

  const sizes = new ResizeObserver(nudge);
  const attributes = new MutationObserver(nudge);
  for (const box of withAncestors(element)) {
    sizes.observe(box);
    attributes.observe(box, { attributeFilter: ['style', 'class', 'hidden', 'aria-hidden'] });
  }
  for (const target of [window, window.visualViewport]) {
    for (const type of ['resize', 'scroll']) target?.addEventListener(type, nudge, { capture: true, signal });
  }
  signal.addEventListener('abort', () => {
    sizes.disconnect();
    attributes.disconnect();
    if (frame !== undefined) cancelAnimationFrame(frame);
  });
  return nudge;
}
