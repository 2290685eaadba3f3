import { type ReactNode, type Ref, useEffect, useImperativeHandle, useState } from 'react';
import { useLatest } from '../../viewModel/useLatest';
import { type MenuOpening, OpenMenu } from './OpenMenu';

export interface ContextMenuItem {
  title?: ReactNode;
  icon?: ReactNode;
  /** Runs when the menu has closed and the focus has gone back. */
  onClick?: () => void;
  actionKey?: string;
  testid?: string;
  danger?: boolean;
  /** The record is a line; its other fields count for nothing. */
  separator?: boolean;
  /** A submenu, of which there is one level. Its owner has no action of its own. */
  children?: ContextMenuItem[];
  /** Only in a submenu. */
  checked?: boolean;
}

/** A pointer event, or a record that stands for one. */
export interface MenuOpeningEvent {
  clientX: number;
  clientY: number;
  preventDefault(): void;
  /** The keyboard opened the menu. It also counts on `nativeEvent`, where `openMenuByKey` puts it. */
  focusFirstItem?: boolean;
  nativeEvent?: object;
}

export interface ContextMenusHandle {
  show(event: MenuOpeningEvent): void;
  hide(): void;
  isShow(): boolean;
}

interface ContextMenusProps {
  ref?: Ref<ContextMenusHandle>;
  /** Set them in the same event that calls `show`. Without any, no menu opens. */
  menus: readonly ContextMenuItem[];
  ariaLabel?: string;
  onHide?: () => void;
}

/** The one menu of the page that is open. */
let shown: { handle: ContextMenusHandle; returnFocus: Element | null } | undefined;

/** The menu of a right click. Its owner draws it once and opens it through the handle. */
export function ContextMenus({ ref, menus, ariaLabel, onHide }: ContextMenusProps) {
  const [opening, setOpening] = useState<MenuOpening>();
  const latestOnHide = useLatest(onHide);

  const [handle] = useState<ContextMenusHandle>(() => ({
    isShow: (): boolean => shown?.handle === handle,
    show(event) {
      event.preventDefault();
      if (!handle.isShow()) {
        shown?.handle.hide();
        shown = { handle, returnFocus: document.activeElement };
      }
      setOpening({ x: event.clientX, y: event.clientY, focusFirstItem: wantsFirstItem(event) });
    },
    hide() {
      if (!handle.isShow()) return;
      const returnFocus = shown?.returnFocus;
      shown = undefined;
      // At once, so that Tab goes on from there and a dialog opened by an item returns there in its turn.
      if (returnFocus instanceof HTMLElement && isFocusFree()) returnFocus.focus({ preventScroll: true });
      setOpening(undefined);
      latestOnHide()?.();
    },
  }));
  useImperativeHandle(ref, () => handle, [handle]);
  useEffect(() => handle.hide, [handle]);

  const isEmpty = menus.length === 0;
  useEffect(() => {
    if (opening && isEmpty) handle.hide();
  }, [opening, isEmpty, handle]);

  if (!opening || isEmpty) return null;
  return <OpenMenu menus={menus} opening={opening} ariaLabel={ariaLabel} onClose={handle.hide} />;
}

function wantsFirstItem({ focusFirstItem, nativeEvent = {} }: MenuOpeningEvent): boolean {
  return focusFirstItem === true || ('focusFirstItem' in nativeEvent && nativeEvent.focusFirstItem === true);
}

/** Nothing but the menu has taken the focus since it opened. */
function isFocusFree(): boolean {
  const focused = document.activeElement;
  return !focused || focused === document.body || focused.closest('.vz-contextmenus') !== null;
}
