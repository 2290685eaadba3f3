import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isWriting } from '../focus/writing';

const MAX_THEFTS = 2;
const TEXT_FIELD = 'input, textarea, [contenteditable]';

/**
 * A frame that takes the focus from a text field would read what the user goes on typing. It may get it by a click or by
 * the Tab key.
 */
export function useKeptFocus(frame: RefObject<HTMLIFrameElement | null>, onThief: () => void): void {
  const accuse = useEffectEvent(onThief);

  useEffect(() => {
    let [lastKey, thefts] = ['', 0];
    const noteKey = ({ key }: KeyboardEvent) => {
      lastKey = key;
    };
    const giveBack = ({ target }: FocusEvent) => {
      // The document knows only afterwards who has the focus.
      setTimeout(() => {
        const thief = frame.current;
        if (!thief || document.activeElement !== thief || thief.matches(':hover') || lastKey === 'Tab') return;
        if (!(target instanceof HTMLElement) || !target.matches(TEXT_FIELD)) return;
        target.focus({ preventScroll: true });
        // Many a page takes the focus once while it loads, which disturbs nobody who only reads.
        if (isWriting() && ++thefts === MAX_THEFTS) accuse();
      });
    };
    window.addEventListener('keydown', noteKey, true);
    window.addEventListener('focusout', giveBack);
    return () => {
      window.removeEventListener('keydown', noteKey, true);
      window.removeEventListener('focusout', giveBack);
    };
  }, [frame]);
}
