import { type RefObject, useEffect, useState } from 'react';
import { observeNearView } from './observeNearView';

const AHEAD_PX = 100;

/** True from the moment that the element comes within 100 pixels of view, and at once when it need not `wait`. */
export function useNearView(ref: RefObject<Element | null>, wait: boolean): boolean {
  const [near, setNear] = useState(!wait || typeof IntersectionObserver === 'undefined');

  useEffect(() => {
    const element = ref.current;
    if (near || !element) return;
    return observeNearView(element, AHEAD_PX, () => setNear(true));
  }, [ref, near]);

  return near;
}
