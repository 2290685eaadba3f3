import { belongsToInputMethod } from '@/framework/controls/inputMethod';

/** Editors take the composed word over a moment after its end. */
const SETTLE_MS = 50;

/**
 * Follows the input methods of the page until the signal fires. Answers how to wait until no word is being composed: a
 * text that changes underneath would keep the letters typed so far, and get the word too.
 */
export function followComposition(signal: AbortSignal): () => Promise<void> {
  const options = { capture: true, signal };
  let isComposing = false;
  let settling: ReturnType<typeof setTimeout>;
  let goOn = () => {};

  function begin(): void {
    clearTimeout(settling);
    isComposing = true;
  }

  function end(): void {
    clearTimeout(settling);
    settling = setTimeout(() => {
      isComposing = false;
      goOn();
    }, SETTLE_MS);
  }

  window.addEventListener('compositionupdate', begin, options);
  window.addEventListener('compositionend', end, options);
  // A field that goes away in the middle of a word reports no end.
  window.addEventListener('keydown', (event) => belongsToInputMethod(event) || end(), options);
  window.addEventListener('pointerdown', end, options);
  signal.addEventListener('abort', () => goOn());
  return () =>
    new Promise((resolve) => {
      goOn = resolve;
      if (!isComposing) resolve();
    });
}
