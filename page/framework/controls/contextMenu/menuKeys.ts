import type { KeyboardEvent } from 'react';

/** How far inside an element the menu stands that the keyboard has opened. */
const KEYBOARD_INSET = 24;

/** The `onKeyDown` of an element with a context menu: Shift+F10 and the menu key act as a right click on it. */
export function openMenuByKey(event: KeyboardEvent<HTMLElement>): void {
  const element = event.currentTarget;
  const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
  if (!isMenuKey || !(event.target instanceof Node && element.contains(event.target))) return;
  // Or the browser would send an event of its own, which takes the focus out of the menu again.
  event.preventDefault();
  const { left, top, width, height } = element.getBoundingClientRect();
  const opening = new MouseEvent('contextmenu', {
    bubbles: true,
    cancelable: true,
    clientX: left + Math.min(width / 2, KEYBOARD_INSET),
    clientY: top + Math.min(height / 2, KEYBOARD_INSET),
  });
  element.dispatchEvent(Object.assign(opening, { focusFirstItem: true }));
}

const ITEM = '[role^="menuitem"]';
const LIST = '[role="menu"]';

export function itemsOf(list: Element | null | undefined): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>(ITEM) ?? [])].filter((item) => item.closest(LIST) === list);
}

/** The item that a key takes the focus to. A submenu stands directly behind its owner. */
export function itemAfterKey(menu: HTMLElement, key: string): HTMLElement | undefined {
  const current = menu.contains(document.activeElement) ? document.activeElement?.closest<HTMLElement>(ITEM) : null;
  const list = current?.closest(LIST) ?? menu;
  const items = itemsOf(list);
  const index = current ? items.indexOf(current) : -1;

  switch (key) {
    case 'ArrowDown':
      return items[(index + 1) % items.length];
    case 'ArrowUp':
      return items.at(Math.max(index, 0) - 1);
    case 'Home':
      return items[0];
    case 'End':
      return items.at(-1);
    case 'ArrowLeft':
      return list === menu ? undefined : itemsOf(menu).find((item) => item.nextElementSibling === list);
    case 'ArrowRight':
    case 'Enter':
    case ' ':
      return current?.matches('[aria-haspopup]') ? itemsOf(current.nextElementSibling)[0] : undefined;
    default:
      return undefined;
  }
}
