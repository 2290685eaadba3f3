import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { FIELD } from '@/framework/focus/writing';
import { debounce } from '@/framework/timing/debounce';
import { useListener } from '@/framework/viewModel/useViewModel';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { followSelection } from './followSelection';
import { Reading } from './Reading';
import { Viewport } from './Viewport';
import type { VirtualGeometry } from './VirtualGeometry';

/** Safari before 26.2 doesn't tell when a scroll has ended. */
const SCROLL_PAUSE_MS = 150;

/** In a card or a player "End" has a meaning of its own. */
const TAKES_KEYS = `${FIELD}, select, video`;

/** Ties the geometry to the list's elements. Answers the reference for the element whose children are the rows. */
export function useScroller(
  vm: ConversationVM,
  geometry: VirtualGeometry,
  onUserScroll: () => void,
): RefObject<HTMLDivElement | null> {
  const content = useRef<HTMLDivElement>(null);
  const reading = useRef<Reading>(undefined);
  useListener(geometry);

  useLayoutEffect(() => {
    const scroller = content.current?.parentElement;
    if (!content.current || !scroller) return;
    reading.current = new Reading(vm, geometry, scroller);
    const viewport = new Viewport(scroller, content.current);
    const stops = [
      geometry.attach(viewport),
      reading.current.start(),
      watch(viewport, geometry, reading.current, onUserScroll),
      followSelection(viewport, geometry),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [vm, geometry, onUserScroll]);

  useLayoutEffect(() => {
    if (geometry.settle()) geometry.notifyListener();
    reading.current?.refresh();
  });

  const hasRows = vm.renderItems.length > 0;
  useEffect(() => {
    if (!hasRows) return;
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => geometry.drawBeyondEdges());
    });
    return () => cancelAnimationFrame(frame);
  }, [geometry, hasRows]);

  return content;
}

function watch(viewport: Viewport, geometry: VirtualGeometry, reading: Reading, onUserScroll: () => void): () => void {
  const { scroller, content } = viewport;
  let frame = 0;
  let wasLaidOut = false;

  const resizes = new ResizeObserver(() => {
    // What a drawing has resized, it has measured as well. A list that comes back is looked at in any case.
    const isKnown = wasLaidOut && viewport.isAsSeen;
    wasLaidOut = viewport.isLaidOut;
    if (isKnown) return;
    // Drawing here would resize what is being observed. The rows beyond the edges bridge that one frame.
    cancelAnimationFrame(frame);
    if (geometry.settle()) frame = requestAnimationFrame(() => geometry.notifyListener());
    reading.refresh();
  });
  resizes.observe(scroller);
  resizes.observe(content);

  const listening = new AbortController();
  const listen = (type: string, listener: () => void) =>
    scroller.addEventListener(type, listener, { passive: true, signal: listening.signal });
  listen('scroll', () => {
    if (!geometry.onScroll()) return;
    onUserScroll();
    reading.onUserScroll();
  });
  const endGlide = () => {
    if (viewport.endGlide() && geometry.settle()) geometry.notifyListener();
  };
  const endGlideAfterPause = debounce(endGlide, SCROLL_PAUSE_MS);
  if ('onscrollend' in scroller) listen('scrollend', endGlide);
  else listen('scroll', endGlideAfterPause);
  // At either end, and in a list that is too short to scroll, the wheel is all that tells of the wish for more.
  listen('wheel', () => reading.onUserScroll());
  // The browser would stop where the rows that it hasn't drawn yet were estimated to end.
  const goToEnd = ({ key, shiftKey, target }: KeyboardEvent) => {
    if (key !== 'End' || shiftKey || (target as Element).matches(TAKES_KEYS)) return;
    reading.onUserScroll();
    geometry.scrollToEnd();
  };
  scroller.addEventListener('keydown', goToEnd, { signal: listening.signal });

  // While a browser erases the last letter of a line, the composer loses that line for an instant, which pushes the list
  // back. The scroll event that follows would pass for the reader's.
  const stayAtEnd = () => viewport.isLaidOut && viewport.isAtEnd && viewport.moveToEnd();
  document.addEventListener('input', stayAtEnd, { capture: true, signal: listening.signal });

  return () => {
    listening.abort();
    endGlideAfterPause.cancel();
    resizes.disconnect();
    cancelAnimationFrame(frame);
  };
}
