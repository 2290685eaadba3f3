import { findScrollParent } from './findScrollParent';

/** Calls back whenever the element comes within `margin` pixels of view, at once if it is there. Answers how to stop. */
export function observeNearView(element: Element, margin: number, onNear: () => void): () => void {
  const observer = new IntersectionObserver(
    (entries) => {
      if (entries.some((entry) => entry.isIntersecting)) onNear();
    },
    // The margin widens only the root's own edge, so the root has to be the area that clips the element.
    { root: findScrollParent(element), rootMargin: `${margin}px 0px` },
  );
  observer.observe(element);
  return () => observer.disconnect();
}
