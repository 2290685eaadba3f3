import { currentOpener } from '../focus/writing';
import { ListenerList } from '../registry/listenerList';

/**
 * The open modal dialogs, oldest first. A modal dialog makes everything outside itself inert, so whatever floats
 * (toasts, flyouts, dropdowns) has to stand inside the topmost one to be seen, clicked and announced.
 */
const dialogs: { element: HTMLDialogElement; opener: Element | null }[] = [];
const listeners = new ListenerList();

/** The element to put floating things into: the topmost dialog, else the body. */
export function floatingHost(): HTMLElement {
  return dialogs.at(-1)?.element ?? document.body;
}

export function isDialogOpen(): boolean {
  return dialogs.length > 0;
}

export function onFloatingHostChange(listener: () => void): () => void {
  return listeners.add(listener);
}

/** Shows the dialog above all others. The function returned takes it away and gives the focus back. */
export function stackDialog(element: HTMLDialogElement): () => void {
  const dialog = { element, opener: currentOpener() };
  document.body.append(element);
  element.showModal();
  dialogs.push(dialog);
  listeners.call();

  return () => {
    dialogs.splice(dialogs.indexOf(dialog), 1);
    listeners.call();
    element.remove();
    element.close();
    returnFocus(element, dialog.opener instanceof HTMLElement ? dialog.opener : null);
  };
}

/** For a menu or dialog that closes. If a dialog has been opened from it by now, that gives the focus back in its place. */
export function returnFocus(menu: Element | null, trigger: HTMLElement | null): void {
  const opened = dialogs.find(({ opener }) => menu?.contains(opener));
  if (opened) opened.opener = trigger;
  else trigger?.focus({ preventScroll: true });
}
