import { ListenerList } from '../registry/listenerList';

/**
 * The open modal dialogs, oldest first. A modal dialog makes everything outside itself inert, so whatever floats
 * (toasts, flyouts, dropdowns) has to stand inside the topmost one to be seen, clicked and announced.
 */
const dialogs: HTMLDialogElement[] = [];
const listeners = new ListenerList();

/** The element to put floating things into: the topmost dialog, else the body. */
export function floatingHost(): HTMLElement {
  return dialogs.at(-1) ?? document.body;
}

export function onFloatingHostChange(listener: () => void): () => void {
  return listeners.add(listener);
}

/** Shows the dialog above all others. The function returned takes it away and gives the focus back. */
export function stackDialog(dialog: HTMLDialogElement): () => void {
  const opener = document.activeElement;
  document.body.append(dialog);
  dialog.showModal();
  dialogs.push(dialog);
  listeners.call();

  return () => {
    const wasOnTop = floatingHost() === dialog;
    dialogs.splice(dialogs.indexOf(dialog), 1);
    listeners.call();
    dialog.remove();
    dialog.close();
    if (wasOnTop && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  };
}
