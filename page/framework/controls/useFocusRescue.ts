import { type RefObject, useEffect, useRef, useState } from 'react';
import { afterDialogs } from './afterDialogs';

/**
 * Answers the ref for an area whose controls may vanish while they have the focus. When one does, and nobody has
 * found a better place, the focus goes to `refuge`, which may be a selector within the area, or to the area itself,
 * instead of falling to the body.
 */
export function useFocusRescue(refuge?: RefObject<HTMLElement | null> | string) {
  const ref = useRef<HTMLDivElement>(null);
  const [losses, setLosses] = useState(0);

  useEffect(() => {
    const area = ref.current;
    if (!area) return;
    let lastFocused: Element | null = null;
    const note = () => {
      lastFocused = document.activeElement;
    };
    const observer = new MutationObserver(() => {
      if (!lastFocused || lastFocused.isConnected) return;
      lastFocused = null;
      setLosses((count) => count + 1);
    });
    observer.observe(area, { childList: true, subtree: true });
    area.addEventListener('focusin', note);
    return () => {
      observer.disconnect();
      area.removeEventListener('focusin', note);
    };
  }, []);

  // In a render of its own, so that the effects of the one that took the control away have had their turn.
  useEffect(() => {
    if (losses === 0) return;
    afterDialogs(() => {
      if (document.activeElement !== document.body) return;
      const place = typeof refuge === 'string' ? ref.current?.querySelector<HTMLElement>(refuge) : refuge?.current;
      (place ?? ref.current)?.focus({ preventScroll: true });
    });
  }, [losses, refuge]);

  return ref;
}
