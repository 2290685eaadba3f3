import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isWriting } from '../focus/writing';

const MAX_THEFTS = 10;
const TEXT_FIELD = 'input, textarea, [contenteditable]';
/** Nobody's hand gets from the keys to the mouse any faster. */
const TO_MOUSE_MS = 300;
/** The outer frame can't answer while the document computes. By then its press wouldn't count any more. */
const LONGEST_ANSWER_MS = 5000;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * A frame that takes the focus from a text field would read what the user goes on typing. It may get it by a press or by
 * the Tab key.
 */
export function useKeptFocus(frame: RefObject<HTMLIFrameElement | null>, onThief: () => void): void {
  const accuse = useEffectEvent(onThief);

  useEffect(() => {
    let [isTab, typedAt, thefts] = [false, 0, 0];

    const noteKey = ({ key, ctrlKey, metaKey }: KeyboardEvent) => {
      if (!ctrlKey && !metaKey) typedAt = performance.now();
      if (key !== 'Tab') return;
      isTab = true;
      // The key moves the focus at once, if at all.
      setTimeout(() => {
        isTab = false;
      });
    };

    async function giveBack({ target }: FocusEvent) {
      if (isTab || !(target instanceof HTMLElement) || !target.matches(TEXT_FIELD)) return;
      // The document knows only afterwards who has the focus, and nothing tells it while its window is away.
      await pause(0);
      const wasAway = !document.hasFocus();
      while (frame.current && !document.hasFocus()) {
        await pause(100);
        await new Promise(requestAnimationFrame);
      }
      const thief = frame.current;
      if (!thief || document.activeElement !== thief) return;
      // What is typed into a thief would pass for a press there. A finger presses without a pointer above the frame.
      const isBelow = thief.matches(':hover');
      const isLikely = performance.now() - typedAt > TO_MOUSE_MS && (isBelow || navigator.maxTouchPoints > 0);
      if (isLikely && (await wasPressed(thief))) return;
      if (document.activeElement !== thief) return;
      target.focus({ preventScroll: true });
      // The browser's own search takes the focus to what it finds, too.
      if (wasAway) return;
      // Many a page takes the focus once while it loads, which disturbs nobody who only reads. Below the pointer it may
      // also have been a press right after a key.
      const isCaught = isWriting() && (isLikely || !isBelow);
      thefts += isCaught ? 5 : 1;
      if (thefts >= MAX_THEFTS) accuse();
    }

    window.addEventListener('keydown', noteKey, true);
    window.addEventListener('focusout', giveBack);
    return () => {
      window.removeEventListener('keydown', noteKey, true);
      window.removeEventListener('focusout', giveBack);
    };
  }, [frame]);
}

/** Only the outer frame, which is ours, gets the port to answer through. */
function wasPressed(frame: HTMLIFrameElement): Promise<boolean> {
  const { port1, port2 } = new MessageChannel();
  frame.contentWindow?.postMessage(null, '*', [port2]);
  return new Promise((answer) => {
    port1.onmessage = ({ data }) => answer(data);
    setTimeout(answer, LONGEST_ANSWER_MS, false);
  });
}
