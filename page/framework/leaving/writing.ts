/** Where somebody writes. */
export const FIELD = 'input, textarea, [contenteditable=true]';
/** Where whole texts are written: messages, mails, what the summary's assistant is asked. */
export const COMPOSER = '[contenteditable=true], textarea';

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

/** The field that had the focus when the user last pressed or typed. */
export function writtenField(): HTMLElement | undefined {
  return focused instanceof HTMLElement && focused.matches(FIELD) ? focused : undefined;
}

/** For a field that was asked for and may come late. Whoever writes elsewhere by now goes on there. */
export function beginWriting(field: HTMLElement | null): void {
  if (!document.activeElement?.matches(FIELD)) field?.focus();
}

/** Gives the focus back, so that a question that opens now leads back there. */
export const writeOn = (): void => writtenField()?.focus({ preventScroll: true });
