/*
 * Checks the context menu from its owner's side, with real key presses and clicks, and its
 * placement as plain arithmetic. The first two cases render `Owner` and follow focus, submenus and
 * `onHide`; the last two call the placement functions with fixed sizes, so they need no layout.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useRef } from 'react';
import { describe, expect, it, vi } from 'vitest';
import { type ContextMenuItem, ContextMenus, type ContextMenusHandle } from './ContextMenus';
import { openMenuByKey } from './menuKeys';
import { placeMenu, submenuOffset } from './placement';

function Owner({ name, menus, onHide }: { name: string; menus: ContextMenuItem[]; onHide?: () => void }) {
  const menu = useRef<ContextMenusHandle>(null);
  return (
    <>
      <button type="button" onContextMenu={(event) => menu.current?.show(event)} onKeyDown={openMenuByKey}>
        {name}
      </button>
      <ContextMenus ref={menu} menus={menus} ariaLabel={name} onHide={onHide} />
    </>
  );
}

const opener = (name: string) => screen.getByRole('button', { name });
const focusedText = () => document.activeElement?.textContent;

describe('a context menu', () => {
  it('is walked by the keyboard, and runs an action when it has closed and given the focus back', async () => {
    // Returns the focused element at the moment of the call, which shows whether the focus was
    // back before the action ran.
    const move = vi.fn(() => document.activeElement);
    const children = [{ title: 'Work', checked: true }, { separator: true }, { title: 'Later', onClick: move }];
    render(<Owner name="Chat" menus={[{ title: 'Pin' }, { separator: true }, { title: 'Move', children }]} />);
    await userEvent.keyboard('{Tab}{Shift>}{F10}{/Shift}');
    expect(focusedText()).toBe('Pin');

    // Each key starts from where the last one led. Up from the first item wraps to the last, Enter
    // on an owner enters its submenu, and Down steps over the separator.
    const walk = { ArrowUp: 'Move', ArrowRight: 'Work', ArrowLeft: 'Move', Enter: 'Work', ArrowDown: 'Later' };
    for (const [key, reached] of Object.entries(walk)) {
      await userEvent.keyboard(`{${key}}`);
      expect(focusedText()).toBe(reached);
    }
    await userEvent.keyboard('{Enter}');
    expect(move).toHaveReturnedWith(opener('Chat'));
    expect(screen.queryByRole('menu')).toBeNull();
  });

  it('is the only one, stays for a click on the owner of a submenu, and tells its owner when it goes', async () => {
    const onHide = vi.fn();
    render(
      <>
        <Owner name="First" menus={[{ title: 'Pin' }]} onHide={onHide} />
        <Owner name="Second" menus={[{ title: 'Move', children: [{ title: 'Work' }] }]} />
        <Owner name="Empty" menus={[]} onHide={onHide} />
      </>,
    );
    fireEvent.contextMenu(opener('First'));
    fireEvent.contextMenu(opener('Second'));
    expect(screen.getByRole('menu')).toHaveAccessibleName('Second');
    // Opening the second menu has closed the first, whose `onHide` ran.
    expect(onHide).toHaveBeenCalledOnce();

    await userEvent.click(screen.getByRole('menuitem', { name: 'Move' }));
    expect(screen.getByRole('menuitem', { name: 'Work' })).toBeInTheDocument();

    fireEvent.contextMenu(opener('Empty'));
    expect(screen.queryByRole('menu')).toBeNull();
    // The second call comes from the empty menu itself: `show` made it the current one, and it hid
    // again for want of items. The menu named Second has no `onHide`.
    expect(onHide).toHaveBeenCalledTimes(2);
  });

  // The margin is 8: 1000 - 200 - 8 = 792 and 600 - 300 - 8 = 292 are the furthest places. At 900,
  // 500 the menu lies on the other side of the pointer, at 900 - 200 and 500 - 300. At 295 that
  // would give -5, so top becomes 8.
  it.each([
    [100, 100, { left: 105, top: 100, flipSubmenu: false }],
    [700, 100, { left: 705, top: 100, flipSubmenu: true }],
    [790, 290, { left: 792, top: 290, flipSubmenu: true }],
    [900, 500, { left: 700, top: 200, flipSubmenu: true }],
    [999, 599, { left: 792, top: 292, flipSubmenu: true }],
    [0, 295, { left: 8, top: 8, flipSubmenu: false }],
  ])('stays inside the window when opened at %i, %i', (x, y, place) => {
    expect(placeMenu({ x, y }, { width: 200, height: 300 }, { width: 1000, height: 600 })).toEqual(place);
  });

  it('lifts a submenu as far as the window asks, and no further', () => {
    // From 300, a height of 100 fits. A height of 400 must start at 600 - 8 - 400 = 192, which is
    // 108 higher; 584 must start at 8.
    expect([100, 400, 584].map((height) => submenuOffset(300, height, 600))).toEqual([0, -108, -292]);
  });
});
