// Which main menu is current, and which pages stay mounted.
import type { Menus } from '@/framework/navigation/menus';

type Menu = Pick<Menus, 'id' | 'routePath'>;

interface MenuState<M extends Menu> {
  menusList: readonly M[];
  currentMenu: M | undefined;
  /** The route paths of the visited menus, in the order of their first visit. */
  historyRoutePaths: readonly string[];
}

/**
 * The menu with the longest route path that leads to `path`. The menu "/" serves only "/" itself, and a shared summary,
 * which has an address of its own, stands among the summaries.
 */
export function findMenuForRoute<M extends Menu>(menusList: readonly M[], path: string): M | undefined {
  const place = path.startsWith('/s/share/') ? '/summary' : path;
  return menusList
    .filter(({ routePath }) => place === routePath || (routePath !== '/' && place.startsWith(`${routePath}/`)))
    .sort((a, b) => b.routePath.length - a.routePath.length)[0];
}

export function withVisit(historyRoutePaths: readonly string[], menu: Menu | undefined): readonly string[] {
  return !menu || historyRoutePaths.includes(menu.routePath)
    ? historyRoutePaths
    : [...historyRoutePaths, menu.routePath];
}

/** Drops what the configuration has taken away. The first menu steps in for a current one that is gone. */
export function reconcileMenuState<M extends Menu>({ menusList, currentMenu, historyRoutePaths }: MenuState<M>) {
  const isServed = (path: string) => menusList.some(({ routePath }) => routePath === path);
  const kept = historyRoutePaths.filter(isServed);
  const activeMenuVanished = currentMenu !== undefined && !menusList.some(({ id }) => id === currentMenu.id);
  return {
    changed: activeMenuVanished || kept.length < historyRoutePaths.length,
    currentMenu: activeMenuVanished ? menusList[0] : currentMenu,
    historyRoutePaths: activeMenuVanished ? withVisit(kept, menusList[0]) : kept,
    activeMenuVanished,
  };
}
