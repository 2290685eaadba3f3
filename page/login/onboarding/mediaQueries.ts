/*
 * Answers media queries, once for plain code or as hooks that render again when the answer
 * changes.
 */
import { useCallback, useSyncExternalStore } from 'react';

const REDUCED_MOTION = '(prefers-reduced-motion: reduce)';
const FINE_POINTER = '(hover: hover) and (pointer: fine)';

export function prefersReducedMotion(): boolean {
  return matchMedia(REDUCED_MOTION).matches;
}

export function useReducedMotion(): boolean {
  return useMediaQuery(REDUCED_MOTION);
}

/** Whether things may follow the pointer: there is a mouse, and motion is welcome. */
export function usePointerEffects(): boolean {
  // Read before the `&&`, which could otherwise skip this hook on some renders.
  const reducedMotion = useReducedMotion();
  return useMediaQuery(FINE_POINTER) && !reducedMotion;
}

function useMediaQuery(query: string): boolean {
  // Kept stable per query, because React subscribes again whenever this function changes.
  const subscribe = useCallback(
    (onChange: () => void) => {
      const list = matchMedia(query);
      list.addEventListener('change', onChange);
      return () => list.removeEventListener('change', onChange);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () => matchMedia(query).matches);
}
