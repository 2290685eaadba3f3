import { type ReactNode, useContext, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { subscribeBus } from '../app/bus';
import { rightPane } from '../leaving/places';
import { PlaceContext } from '../leaving/useUnfinishedWork';
import { RouteManager } from '../navigation/routeManager';
import { leaveAfterimage } from './afterimage';
import { floatingHost, stackDialog } from './dialogStack';
import { belongsToInputMethod } from './inputMethod';
import { usePage } from './usePage';

interface DialogLayerProps {
  label?: string;
  labelledBy?: string;
  onEscape?: () => void;
  children: ReactNode;
}

/**
 * A native modal dialog over the whole window, open for as long as it is mounted. The browser keeps the focus
 * inside it; closing is left to the owner.
 */
export function DialogLayer({ label, labelledBy, onEscape, children }: DialogLayerProps) {
  const [dialog] = useState(createDialog);
  const page = usePage(useRef(dialog), true);

  useLayoutEffect(() => {
    setOptionalAttribute(dialog, 'aria-label', label);
    setOptionalAttribute(dialog, 'aria-labelledby', labelledBy);
  }, [dialog, label, labelledBy]);

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || belongsToInputMethod(event) || event.defaultPrevented || floatingHost() !== dialog)
      return;
    event.preventDefault();
    event.stopPropagation();
    onEscape?.();
  });
  // On the document, because the focus falls out of the dialog when the focused button is disabled.
  useEffect(() => {
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, []);

  // The page under it may stay in the document, and what was asked for would open unseen.
  const place = useContext(PlaceContext);
  const goWithPage = useEffectEvent(() => rightPane.contains(place) && onEscape?.());
  useEffect(() => RouteManager.shared.addHistoryListener(goWithPage), []);
  useEffect(() => subscribeBus('vz:conversation-shown', goWithPage), []);

  return createPortal(
    <div ref={leaveAfterimage} className="vz-dialog-stage" {...page}>
      <Opener dialog={dialog} />
      {children}
    </div>,
    dialog,
  );
}

/** Stands before the content, so that the dialog is open by the time a field in it asks for the focus. */
function Opener({ dialog }: { dialog: HTMLDialogElement }) {
  // The development build runs effects twice; the second opening must find the focus where the first left it.
  const lastFocused = useRef<HTMLElement | null>(null);
  useLayoutEffect(() => {
    const unstack = stackDialog(dialog);
    (lastFocused.current ?? dialog).focus();
    return () => {
      lastFocused.current = dialog.querySelector<HTMLElement>(':focus');
      unstack();
    };
  }, [dialog]);
  return null;
}

function createDialog(): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.className = 'vz-dialog-layer';
  dialog.tabIndex = -1;
  dialog.setAttribute('closedby', 'none');
  return dialog;
}

function setOptionalAttribute(element: Element, name: string, value: string | undefined): void {
  if (value) element.setAttribute(name, value);
  else element.removeAttribute(name);
}
