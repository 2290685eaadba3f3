/*
 * Draws an open context menu into the floating host, places it inside the window and handles its
 * keys and clicks. The focus marks the current item for pointer and keyboard alike: focusing a
 * top-level item records its index in `reached`, which decides whose submenu is drawn. Keys are
 * caught at the document, before the page sees them. Choosing an item closes the menu through
 * `onClose` before the action runs.
 */
import { Check, ChevronRight } from 'lucide-react';
import { type ComponentProps, type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { leaveAfterimage } from '../afterimage';
import { floatingHost } from '../dialogStack';
import { MenuItem, MenuSeparator } from '../Menu';
import type { ContextMenuItem } from './ContextMenus';
import { itemAfterKey, itemsOf } from './menuKeys';
import { placeMenu, submenuOffset } from './placement';
import './ContextMenus.css';

// biome-ignore-start lint/suspicious/noArrayIndexKey: the items of a menu are known by their place alone

export interface MenuOpening {
  x: number;
  y: number;
  focusFirstItem: boolean;
}

interface OpenMenuProps {
  menus: readonly ContextMenuItem[];
  /**
   * Its identity matters: a new record moves the focus again, even when the menu is already open.
   */
  opening: MenuOpening;
  ariaLabel?: string;
  onClose(): void;
}

export function OpenMenu({ menus, opening, ariaLabel, onClose }: OpenMenuProps) {
  // Asked once, so the portal keeps its container for as long as this menu is mounted.
  const [host] = useState(floatingHost);
  // Stays as it is while the focus is inside a submenu, whose items don't report theirs, so the
  // submenu remains open.
  const [reached, setReached] = useState<number>();
  const root = useRef<HTMLDivElement>(null);

  // After every drawing, since other items make another size.
  useLayoutEffect(() => {
    const menu = root.current;
    if (!menu) return;
    const size = { width: menu.offsetWidth, height: menu.offsetHeight };
    const { left, top, flipSubmenu } = placeMenu(opening, size, { width: innerWidth, height: innerHeight });
    // Written straight to the element. The JSX sets no `style` and a constant `className`, so
    // later drawings leave both changes alone.
    Object.assign(menu.style, { left: `${left}px`, top: `${top}px` });
    menu.classList.toggle('vz-contextmenus--flip-submenu', flipSubmenu);
  });

  useLayoutEffect(() => {
    // Without a first item to focus, the menu itself takes the focus. `hide` gives the focus back
    // only if it finds it on the body or in here.
    (opening.focusFirstItem ? itemsOf(root.current)[0] : root.current)?.focus({ preventScroll: true });
  }, [opening]);

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      // The default is left to happen: closing puts the focus back at once, and the browser's own
      // Tab goes on from there.
      if (event.key === 'Tab') return onClose();
      const next = root.current && itemAfterKey(root.current, event.key);
      // Other keys pass through, such as Enter on an item with an action, which has to reach that
      // item.
      if (!next && event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      if (next) next.focus();
      else onClose();
    }
    const stop = new AbortController();
    // Capturing at the document comes before handlers further down, so a key used here never
    // reaches them. One signal removes both listeners.
    const options = { capture: true, signal: stop.signal };
    document.addEventListener('keydown', onKeyDown, options);
    document.addEventListener('contextmenu', (event) => event.preventDefault(), options);
    return () => stop.abort();
  }, [onClose]);

  // The order counts: `onClose` moves the focus back, and an action that sets the focus itself
  // must come after that.
  function activate({ onClick }: ContextMenuItem) {
    onClose();
    onClick?.();
  }

  // React hands a portal's events on to its owner, which would take them for its own.
  const keepInside = (event: MouseEvent) => event.stopPropagation();

  return createPortal(
    // biome-ignore lint/a11y: it only keeps clicks from the views that contain the menu
    <div ref={leaveAfterimage} onClick={keepInside} onContextMenu={keepInside}>
      <div className="vz-contextmenus__mask" aria-hidden onClick={onClose} onContextMenu={onClose} />
      <div ref={root} className="vz-contextmenus" role="menu" aria-label={ariaLabel} tabIndex={-1}>
        {menus.map((item, place) => {
          // Separators keep their index, so `place` is the position in `menus` for both the key
          // and `reached`.
          if (item.separator) return <MenuSeparator key={place} />;
          const onFocus = () => setReached(place);
          // An empty `children` array makes an ordinary item, which closes the menu when chosen.
          return item.children?.length ? (
            <SubmenuOwner key={place} item={item} open={reached === place} onFocus={onFocus} onActivate={activate} />
          ) : (
            <Item key={place} item={item} onFocus={onFocus} onClick={() => activate(item)} />
          );
        })}
      </div>
    </div>,
    host,
  );
}

/** The pointer takes the focus along, so that it and the keyboard never mean two different items. */
function Item({ item, ...props }: { item: ContextMenuItem } & ComponentProps<typeof MenuItem>) {
  // The item's `onClick` is not passed on from here. Callers hand in one that closes the menu
  // first, or none for the owner of a submenu, so that a click there leaves the menu open.
  const { icon, title, danger, actionKey, testid } = item;
  return (
    <MenuItem
      icon={icon}
      danger={danger}
      tabIndex={-1}
      data-action-key={actionKey}
      data-testid={testid}
      onPointerMove={(event) => event.currentTarget.focus({ preventScroll: true })}
      {...props}
    >
      {title}
    </MenuItem>
  );
}

interface SubmenuOwnerProps {
  item: ContextMenuItem;
  open: boolean;
  onFocus(): void;
  /**
   * Called for the entries of the submenu, not for its owner.
   */
  onActivate(entry: ContextMenuItem): void;
}

function SubmenuOwner({ item, open, onFocus, onActivate }: SubmenuOwnerProps) {
  return (
    <div className="vz-contextmenus__owner">
      <Item item={item} aria-haspopup="menu" aria-expanded={open} trailing={<ChevronRight />} onFocus={onFocus} />
      {open && (
        <div
          ref={placeSubmenu}
          className="vz-contextmenus__submenu"
          role="menu"
          aria-label={typeof item.title === 'string' ? item.title : undefined}
        >
          {item.children?.map((entry, place) =>
            entry.separator ? (
              <MenuSeparator key={place} />
            ) : (
              <Item
                key={place}
                item={entry}
                aria-current={entry.checked || undefined}
                trailing={entry.checked && <Check />}
                onClick={() => onActivate(entry)}
              />
            ),
          )}
        </div>
      )}
    </div>
  );
}

/**
 * A ref callback of constant identity, so it runs when the submenu appears and, with null, when it
 * goes. The offset is relative to the owner: at 300 in a window 600 high, a submenu of 400 gets
 * -108px.
 */
function placeSubmenu(submenu: HTMLElement | null): void {
  if (!submenu?.parentElement) return;
  const ownerTop = submenu.parentElement.getBoundingClientRect().top;
  submenu.style.top = `${submenuOffset(ownerTop, submenu.offsetHeight, innerHeight)}px`;
}

// biome-ignore-end lint/suspicious/noArrayIndexKey: see above
