// Whoever types while their session ends goes on typing into the sign-in page, where that is meant for no field.
import { belongsToInputMethod } from '../controls/inputMethod';
import { safeSessionStorage } from './safeStorage';

const KEY = 'zuno.session.typing';
const FIELD = 'input, textarea, [contenteditable]';
/** Longer than between the keys of somebody who types. */
const PAUSE_MS = 1000;

/** Answers how to tell the next page. The user's activity is over a few seconds after their last key. */
export function noticeTyping(): () => void {
  const { document, navigator } = globalThis;
  const isTyping = navigator?.userActivation?.isActive && document.activeElement?.matches(FIELD);
  return () => void (isTyping && safeSessionStorage.setItem(KEY, '1'));
}

/** On the next page, keys reach nothing before they have paused. */
export function endInterruptedTyping(): void {
  if (safeSessionStorage.getItem(KEY) === null) return;
  safeSessionStorage.removeItem(KEY);
  let last = performance.now();
  const end = new AbortController();
  const listen = { capture: true, signal: end.signal };
  const drop = (event: KeyboardEvent) => {
    const now = performance.now();
    if (now - last > PAUSE_MS) return end.abort();
    last = now;
    event.preventDefault();
    // An input method can't be prevented from writing, but needs a field for it.
    if (belongsToInputMethod(event) && document.activeElement instanceof HTMLElement) document.activeElement.blur();
  };
  window.addEventListener('keydown', drop, listen);
  // Whoever fills in the form without the keys, as password managers do, means it.
  for (const type of ['pointerdown', 'input']) window.addEventListener(type, () => end.abort(), listen);
}
