let focused: Element | null = null;

/** A click takes the focus out of the field in which the user is writing, before anybody can be asked. */
export function noticeWriting(): void {
  const notice = () => {
    focused = document.activeElement;
  };
  for (const act of ['pointerdown', 'keydown']) window.addEventListener(act, notice, true);
}

/** Gives it back, so that a question that opens now leads back there. */
export function writeOn(): void {
  const isField = focused?.matches('input, textarea, [contenteditable=true]');
  if (isField && focused instanceof HTMLElement) focused.focus({ preventScroll: true });
}
