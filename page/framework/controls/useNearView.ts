import { type RefObject, useEffect, useState } from 'react';
import { findScrollParent } from './findScrollParent';

/** True from the moment that the element comes within 100 pixels of view, and at once when it need not `wait`. */
export function useNearView(ref: RefObject<Element | null>, wait: boolean): boolean {
  const [near, setNear] = useState(!wait || typeof IntersectionObserver === 'undefined');

  useEffect(() => {
    const element = ref.current;
    if (near || !element) return;
    // The margin widens only the root's own edge, so the root has to be the area that clips the element.
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some((entry) => entry.isIntersecting)) setNear(true);
      },
      { root: findScrollParent(element), rootMargin: '100px 0px', threshold: 0 },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [ref, near]);

  return near;
}
