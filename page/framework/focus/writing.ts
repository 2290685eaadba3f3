/** Where somebody writes. */
export const FIELD = 'input, textarea, [contenteditable=true]';
/** Where whole texts are written: messages, mails, what the summary's assistant is asked. */
export const COMPOSER = '[contenteditable=true], textarea';
/** A composer with what is written about. A button elsewhere may open something else to write in. */
export const PLACE = '[data-writing-place]';

/** What had the focus when the user last pressed or typed, what that went to, and how it was pressed. */
let focused: Element | null = null;
let reached: EventTarget | null = null;
let isTap = false;
let isMiddle = false;
/** What has the focus in place of a field in which the user may go on. */
let standIn: { element: Element; field: Element | null } | undefined;

/** A click takes the focus out of the field in which the user is writing, before anybody can be asked. */
export function noticeWriting(): void {
  const notice = (event: Event) => {
    const { activeElement } = document;
    // Whoever presses or types there goes on with that message.
    if (activeElement?.matches(`${PLACE} :is(${COMPOSER})`)) standIn = undefined;
    focused = standIn?.element === activeElement ? standIn.field : activeElement;
    reached = event.target;
    isTap = event instanceof PointerEvent && event.pointerType === 'touch';
    isMiddle = event instanceof PointerEvent && event.button === 1;
  };
  for (const act of ['pointerdown', 'keydown']) window.addEventListener(act, notice, true);
}

/** The user's last key or press went into a field. */
export function isWriting(): boolean {
  return reached instanceof Element && reached.closest(FIELD) !== null;
}

/** Firefox then pastes at the caret, even if the click went elsewhere. */
export const isMiddleClick = (): boolean => isMiddle;

/** The field that had the focus when the user last pressed or typed. */
export function writtenField(): HTMLElement | undefined {
  return focused instanceof HTMLElement && focused.matches(FIELD) ? focused : undefined;
}

/** The composer holds words. */
export function isBegun(composer: Element): boolean {
  return Boolean(composer instanceof HTMLTextAreaElement ? composer.value : composer.textContent);
}

/** The user was writing a message, but not the one beside this element. */
export function isWritingElsewhere(element: Element): boolean {
  const field = writtenField();
  return field?.isConnected === true && isBegun(field) && !field.closest(PLACE)?.contains(element);
}

/** For a press beside another message than the one that is being written. The next words may be meant for either. */
export function focusNeither(element: HTMLElement, field = focused): void {
  standIn = { element, field };
  element.focus({ preventScroll: true });
}

/** For a field that was asked for and may come late. Whoever writes elsewhere by now goes on there. */
export function beginWriting(field: HTMLElement | null): void {
  if (document.activeElement?.matches(FIELD)) return;
  field?.focus();
  // It may hold what was begun earlier.
  if (field instanceof HTMLTextAreaElement) field.setSelectionRange(field.value.length, field.value.length);
}

/**
 * What gets the focus back when something that opens now has closed. Whoever has left a message for a button elsewhere
 * goes on writing, since the button would take the next blank for another press.
 */
export function currentOpener(): Element | null {
  const opener = document.activeElement;
  const field = writtenField();
  const hasLeft = !isTap && !opener?.closest(`${FIELD}, ${PLACE}`);
  if (!hasLeft || !field?.isConnected || !field.matches(COMPOSER)) return opener;
  return standIn?.field === field ? standIn.element : field;
}

/** Gives the focus back, so that a question that opens now leads back there. */
export const writeOn = (): void => writtenField()?.focus({ preventScroll: true });
