import type { ReactNode } from 'react';
import { EndpointCategory, EndpointID } from '../registry/endpointKeys';
import { EndpointManager } from '../registry/endpointManager';

/** One entry of the main menu. */
export class Menus {
  id: string;
  routePath: string;
  title: string;
  icon: ReactNode;
  selectedIcon: ReactNode;
  /** `again` tells that the entry was the current one already. */
  onPress: ((again?: boolean) => void) | undefined;
  shortTitle?: string;
  badge?: number;

  constructor(
    id: string,
    routePath: string,
    title: string,
    icon: ReactNode,
    selectedIcon: ReactNode,
    onPress?: (again?: boolean) => void,
  ) {
    this.id = id;
    this.routePath = routePath;
    this.title = title;
    this.icon = icon;
    this.selectedIcon = selectedIcon;
    this.onPress = onPress;
  }
}

export class MenusManager {
  static readonly shared = new MenusManager(EndpointManager.shared);

  /** The main window's redraw, while it is mounted. */
  setRefresh: (() => void) | undefined;

  readonly #registry: EndpointManager;
  readonly #iconOverrides = new Map<string, Pick<Menus, 'icon' | 'selectedIcon'>>();

  constructor(registry: EndpointManager) {
    this.#registry = registry;
  }

  /** The factory is asked at every listing, so its title follows the language; it hides the menu by giving nothing. */
  register(id: string, factory: () => Menus | null | undefined, sort?: number): void {
    this.#registry.setMethod(EndpointID.menusPrefix + id, factory, { category: EndpointCategory.menus, sort });
  }

  menusList(): Menus[] {
    return this.#registry
      .invokes<Menus>(EndpointCategory.menus, {})
      .map((menu) => ({ ...menu, ...this.#iconOverrides.get(menu.id) }));
  }

  /** The removal leaves a later override of the same menu in place. */
  registerIconOverride(id: string, icon: ReactNode, selectedIcon: ReactNode = icon): () => void {
    const override = { icon, selectedIcon };
    this.#iconOverrides.set(id, override);
    this.refresh();
    return () => {
      if (this.#iconOverrides.get(id) !== override) return;
      this.#iconOverrides.delete(id);
      this.refresh();
    };
  }

  refresh(): void {
    this.setRefresh?.();
  }
}
