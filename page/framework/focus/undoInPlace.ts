import { floatingHost } from '../controls/dialogStack';
import { FIELD } from './writing';

/**
 * Chromium has one history for all fields: where nothing is left to undo, it goes on in another one. The fields of a form
 * need that. What lies under a dialog would change unseen, though, and a message has a history of its own.
 */
export function undoInPlace(): void {
  const refuse = (event: InputEvent) => {
    const { inputType, target } = event;
    if (!inputType.startsWith('history') || !(target instanceof Element)) return;
    const { activeElement } = document;
    const isOtherMessage =
      activeElement !== target && activeElement?.matches(FIELD) && target.matches('[contenteditable=true]');
    if (!isOtherMessage && floatingHost().contains(target)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('beforeinput', refuse, true);
}
