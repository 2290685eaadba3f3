import { FIELD, isWriting, writeOn } from '../../leaving/writing';
import { BUTTON } from '../continuedClicks';

/** Where whole texts are written: messages, mails, what the summary's assistant is asked. */
const COMPOSER = '[contenteditable=true], textarea';
/** Their viewer gives the focus back to them. */
const PICTURE = '.vz-msg-image__opener, .vz-markdown__image';

/** Keeps the focus in the field that the user is writing in, or what they type next would go nowhere. */
export function keepWriting(): void {
  // A menu gives the focus back to whatever had it, so a right click must not take it first.
  window.addEventListener('mousedown', (event) => {
    const isElsewhere = event.target instanceof Element && !event.target.closest(FIELD);
    if (event.button === 2 && isElsewhere && document.activeElement?.matches(FIELD)) event.preventDefault();
  });
  // A button would take the next blank for another press. The press gives it the focus, since it may begin to drag it.
  // The composer has it back before the click acts, so that a dialog which opens returns it there.
  const leaveButton = ({ detail, pointerType, target }: PointerEvent) => {
    // By the keyboard, or on a link within another field. After a finger's tap, the screen's keyboard would come up.
    if (detail === 0 || pointerType === 'touch' || isWriting()) return;
    // After a press that has slipped off, only the focus tells of the button.
    const buttons = [target, document.activeElement].map((at) => at instanceof Element && at.closest(BUTTON));
    const pressed = buttons.find(Boolean);
    // Or it has selected text, from a name or a mention on.
    const hasSelected = !buttons[0] && getSelection()?.isCollapsed === false;
    if (pressed && !hasSelected && !pressed.matches(PICTURE)) writeOn(COMPOSER);
  };
  window.addEventListener('click', leaveButton, true);
}
