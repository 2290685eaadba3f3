import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

/** The press that ends a composition is reported right after that end. Nobody notices a search that begins so late. */
const PRESS_WITHIN_MS = 30;

/**
 * Tells the owner of a search what is typed, but nothing that an input method still composes. A press on one of those
 * listed ends the composition first. If the list followed at once, the click would hit whatever has come beneath it, so
 * the text is held back until the click is over. The field shows it meanwhile.
 */
export function useSearchedText(value: string, onSearch: (text: string) => void) {
  const [held, setHeld] = useState<string>();
  const wasComposing = useRef(false);

  /** For whatever needs the text at once, such as Enter, which chooses from what is listed. */
  function settle() {
    if (held === undefined) return;
    flushSync(() => {
      setHeld(undefined);
      onSearch(held);
    });
  }
  const settleInTime = useEffectEvent(settle);

  useEffect(() => {
    if (held === undefined) return;
    const timer = setInterval(() => document.querySelector(':active') || settleInTime(), PRESS_WITHIN_MS);
    return () => clearInterval(timer);
  }, [held]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what the owner has made of the field since then counts
  useEffect(() => setHeld(undefined), [value]);

  return {
    value: held ?? value,
    settle,
    onChange(text: string, isComposing: boolean) {
      // Firefox reports the text once more after the composition.
      const hasEnded = wasComposing.current || text === held;
      wasComposing.current = isComposing;
      if (isComposing) return;
      setHeld(hasEnded ? text : undefined);
      if (!hasEnded) onSearch(text);
    },
  };
}
