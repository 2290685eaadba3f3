import { type RefObject, useEffect, useEffectEvent } from 'react';
import { belongsToInputMethod } from '../controls/inputMethod';
import { isWriting } from '../focus/writing';

/** Many a page takes the focus a few times while it loads. One that never rests would read the first words. */
const MAX_THEFTS_A_SECOND = { writing: 2, reading: 10 };
/** A date's calendar opens only by a press that still counts. */
const TEXT_FIELD = 'input:not([type=radio], [type=checkbox], [type^=date]), textarea, [contenteditable=true]';
/** Nobody's hand gets from the keys to the mouse any faster. */
const TO_MOUSE_MS = 300;
/** The outer frame can't answer while the document computes. By then its press wouldn't count any more. */
const LONGEST_ANSWER_MS = 5000;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * A frame that takes the focus from a text field would read what the user goes on typing. A browser that knows the frame's
 * policy refuses that by itself, but for five seconds after a press in the frame. In others this guesses who took it.
 */
export function useKeptFocus(frame: RefObject<HTMLIFrameElement | null>, onThief: () => void): void {
  const accuse = useEffectEvent(onThief);

  useEffect(() => {
    const { featurePolicy } = document as { featurePolicy?: { features(): string[] } };
    const isRefused = featurePolicy?.features().includes('focus-without-user-activation');
    let [typedAt, isComposing, leaving] = [0, false, 0];
    const thefts = { writing: 0, reading: 0 };

    const noteKey = (event: KeyboardEvent) => {
      typedAt = performance.now();
      isComposing = belongsToInputMethod(event);
    };

    /** Whoever goes on in a text field has left the frame, so its last press counts no more. */
    async function endPress({ target }: Event) {
      const left = frame.current;
      // An empty frame doesn't answer yet.
      if (!left || left.dataset.stage === 'empty' || !(target instanceof Element && target.closest(TEXT_FIELD))) return;
      leaving++;
      if (await wasPressed(left)) {
        // This uses up all presses in the tab. A button that led to the field has had its own by now.
        const message = { targetOrigin: location.origin, delegate: 'fullscreen' };
        if (navigator.userActivation?.isActive) window.postMessage(null, message);
        // When it answers again, the frame has heard of that. What it did until then is told here later than its answer.
        await wasPressed(left);
        await pause(TO_MOUSE_MS);
      }
      leaving--;
    }

    /** In Firefox it could take the focus back while it loses it, and no event would tell. What is hidden can't. */
    function hideUntilDrawn() {
      const left = frame.current;
      if (isRefused || !left || document.activeElement !== left) return;
      left.style.visibility = 'hidden';
      requestAnimationFrame(() => {
        left.style.visibility = '';
      });
    }

    async function giveBack({ target }: FocusEvent) {
      if (!(target instanceof HTMLElement) || !target.matches(TEXT_FIELD) || (isRefused && leaving === 0)) return;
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
      const canPress = leaving === 0 && performance.now() - typedAt > TO_MOUSE_MS;
      if (canPress && (thief.matches(':hover') || navigator.maxTouchPoints > 0) && (await wasPressed(thief))) return;
      if (document.activeElement !== thief) return;
      hideUntilDrawn();
      target.focus({ preventScroll: true });
      // The browser's own search takes the focus to what it finds, too.
      if (isRefused || wasAway) return;
      const deed = isWriting() ? 'writing' : 'reading';
      if (++thefts[deed] > MAX_THEFTS_A_SECOND[deed]) accuse();
      // Each one breaks off the word that an input method composes, so even slow ones are too many there.
      if (!isComposing || deed === 'reading') setTimeout(() => thefts[deed]--, 1000);
    }

    const end = new AbortController();
    const listen = { capture: true, signal: end.signal };
    window.addEventListener('keydown', noteKey, listen);
    window.addEventListener('mousedown', hideUntilDrawn, listen);
    for (const type of ['pointerdown', 'focusin']) window.addEventListener(type, endPress, listen);
    window.addEventListener('focusout', giveBack, listen);
    return () => end.abort();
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
