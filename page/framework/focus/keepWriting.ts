import { BUTTON } from './continuedClicks';
import { COMPOSER, FIELD, focusNeither, isBegun, isWriting, PLACE, writtenField } from './writing';

/**
 * A button that keeps the focus although it lies beside the composer, since it leads to another field. On a box, it counts
 * for all buttons in it while it holds a field.
 */
const OPENER = '[data-takes-focus], [data-takes-focus]:has(input, textarea) *';

/** What is clicked like a button without being one, since it holds links, says so. */
const CLICKED = `${BUTTON}, [data-leaves-focus]`;

/** What the next blank would take back. Of a list's rows only those to tick: the others need the arrow keys. */
const CHOICE = '[role=checkbox], [role=option], [aria-pressed]:not(li [aria-pressed])';
const LISTED = 'li, [role=listbox]';

/** What a message holds can have the focus as a whole. The sender's picture and name stand beside it. */
const MESSAGE = '[role=group][tabindex]';

/** Covers the page beside a menu, a panel or a dialog. A click there only closes that. */
const COVER = '[aria-hidden][class*=mask]';
const MESSAGE_FIELD = `${PLACE} :is(${COMPOSER})`;
const CHAT_LIST = '[role=log][tabindex]';
/**
 * Where somebody who only closes something writes on: the row of the chat that is open, a list of messages, a tab. The tabs
 * of a search would lead to its field.
 */
const BESIDE = `[aria-current], ${CHAT_LIST}, [role=tab]:not(search *)`;

/** Keeps the focus in the field that the user is writing in, or what they type next would go nowhere. */
export function keepWriting(): void {
  // A menu gives the focus back to whatever had it, so a right click must not take it first.
  window.addEventListener('mousedown', (event) => {
    const { target, button } = event;
    const field = writtenField();
    if (button !== 2 || !field || !(target instanceof Element) || target.closest(FIELD)) return;
    event.preventDefault();
    // Beside the message itself it goes on, also after something else was clicked.
    if (field.closest(PLACE)?.contains(target)) field.focus({ preventScroll: true });
  });
  // The press gives the focus to what it hits, since it may begin to drag it. The field has it back before the click
  // acts, so that a dialog which opens returns it there.
  const goOnWriting = ({ detail, pointerType, target }: PointerEvent) => {
    const field = writtenField();
    // By the keyboard, or on a link within another field. After a finger's tap, the screen's keyboard would come up.
    if (!field || !(target instanceof Element) || detail === 0 || pointerType === 'touch' || isWriting()) return;
    if (field.matches('[type=search]')) searchOn(field as HTMLInputElement, target);
    else if (field.matches(COMPOSER)) leaveButton(field, target);
  };
  window.addEventListener('click', goOnWriting, true);
  let followClick: (() => void) | undefined;
  const noteClick = ({ target, clientX, clientY }: PointerEvent) => {
    if (!(target instanceof Element) || !target.matches(COVER)) return;
    followClick = () => {
      followClick = undefined;
      const hasClosed = !target.isConnected || target.closest('[inert]');
      if (hasClosed) writeWhere(document.elementFromPoint(clientX, clientY));
    };
    // By then it has gone and given the focus back, unless there is something to ask first.
    setTimeout(() => followClick?.());
  };
  window.addEventListener('click', noteClick, true);
  // On a busy computer the next key overtakes every timer.
  window.addEventListener('keydown', () => followClick?.(), true);
}

/** The next words may be meant for what was clicked. They had better go nowhere than to somebody else. */
function writeWhere(hit: Element | null): void {
  hit?.closest<HTMLElement>(MESSAGE_FIELD)?.focus({ preventScroll: true });
  const field = document.activeElement?.closest<HTMLElement>(MESSAGE_FIELD);
  const place = field?.closest(PLACE);
  const aim = hit?.closest(`${CLICKED}, ${FIELD}, ${CHAT_LIST}, ${PLACE}`);
  if (!field || !aim || aim.matches(BESIDE) || place?.contains(aim)) return;
  const rest = place?.querySelector<HTMLElement>(CHAT_LIST);
  if (rest) focusNeither(rest, field);
  else field.blur();
}

/** Whoever ticks one of those found goes on to the next name. */
function searchOn(search: HTMLInputElement, target: Element): void {
  const choice = target.closest(CHOICE);
  // A tick or a reaction beside a message has nothing to do with a search.
  if (!choice || choice.closest(PLACE)) return;
  search.focus({ preventScroll: true });
  if (choice.closest(LISTED)) search.select();
}

/** A button would take the next blank for another press. */
function leaveButton(composer: HTMLElement, target: Element): void {
  // After a press that has slipped off, only the focus tells of the button.
  const hit = target.closest(CLICKED);
  const pressed = hit ?? document.activeElement?.closest(BUTTON);
  // Or it has selected text, from a name or a mention on.
  const hasSelected = !hit && getSelection()?.isCollapsed === false;
  if (!pressed || hasSelected || pressed.matches(OPENER)) return;
  if (composer.closest(PLACE)?.contains(pressed)) {
    composer.focus({ preventScroll: true });
  } else if ([...document.querySelectorAll(COMPOSER)].some(isBegun)) {
    // The message that the button belongs to takes the focus, and there a blank only scrolls. What unfolds several has none.
    const message = pressed.closest(`article:has(${MESSAGE})`)?.querySelector<HTMLElement>(MESSAGE);
    const rest = message ?? pressed.closest<HTMLElement>('[role=log][tabindex]');
    if (rest) focusNeither(rest);
  }
}
