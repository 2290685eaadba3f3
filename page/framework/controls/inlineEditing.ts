// For a value that is edited in its place, inside a dialog.
import { type KeyboardEvent, type RefObject, useEffect, useRef } from 'react';
import { belongsToInputMethod } from './inputMethod';

/** A key handler: Escape leaves the editor, and the dialog stays. */
export function onEscape(leave: () => void): (event: KeyboardEvent) => void {
  return (event) => {
    if (event.key !== 'Escape' || belongsToInputMethod(event.nativeEvent) || event.defaultPrevented) return;
    event.preventDefault();
    event.stopPropagation();
    leave();
  };
}

/** The ref of the button that takes the editor's place, and with it the focus. */
export function useFocusAfterEditing(editing: boolean): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  const wasEditing = useRef(editing);
  useEffect(() => {
    if (wasEditing.current && !editing) button.current?.focus();
    wasEditing.current = editing;
  }, [editing]);
  return button;
}
