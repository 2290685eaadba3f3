import type { MenuCommand, MenuItem } from '../types';

/** Every item that does something or names something, at any depth, in the order of the menu. */
export function menuCommands(menu: MenuItem[]): MenuCommand[] {
  return menu.flatMap((item) => {
    if (item === 'separator') return [];
    return item.submenu ? menuCommands(item.submenu) : [item];
  });
}
