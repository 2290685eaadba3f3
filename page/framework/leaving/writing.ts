/** Where somebody writes. */
export const FIELD = 'input, textarea, [contenteditable=true]';

/** What had the focus when the user last pressed or typed, and what that went to. */
let focused: Element | null = null;
let reached: EventTarget | null = null;

/** A click takes the focus out of the field in which the user is writing, before anybody can be asked. */
export function noticeWriting(): void {
  const notice = ({ target }: Event) => {
    focused = document.activeElement;
    reached = target;
  };
  for (const act of ['pointerdown', 'keydown']) window.addEventListener(act, notice, true);
}

/** The user's last key or press went into a field. */
export function isWriting(): boolean {
  return reached instanceof Element && reached.closest(FIELD) !== null;
}

/** Gives the focus back, so that a question that opens now leads back there. */
export function writeOn(within = FIELD): void {
  if (focused instanceof HTMLElement && focused.matches(within)) focused.focus({ preventScroll: true });
}
