import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { rightPane } from '@/framework/leaving/places';
import type { Menus } from '@/framework/navigation/menus';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { findMenuForRoute, reconcileMenuState, withVisit } from './menuState';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'vz:active-menu-changed': { menuId: string | undefined };
    /** The user went to the menu, by a click or with the back or forward button. Also after a second click. */
    'vz:nav-menu-activated': { menuId: string };
  }
}

const ENTRY_EVENTS: Record<string, string> = { contacts: 'contacts_module_entered', appbot: 'apps_module_entered' };

/** Keeps the current main menu in step with the rail, the address, the history and the remote configuration. */
export class MainVM extends ProviderListener {
  #currentMenus: Menus | undefined;
  #historyRoutePaths: readonly string[] = [];
  /** An address that no menu serves yet. The configuration may still bring that menu. */
  #pendingRouteActivation: string | undefined;
  #removals: (() => void)[] = [];

  get menusList(): Menus[] {
    return ZERuv.menus.menusList();
  }

  get currentMenus(): Menus | undefined {
    return this.#currentMenus;
  }

  /** The route paths of the pages that stay mounted. */
  get historyRoutePaths(): readonly string[] {
    return this.#historyRoutePaths;
  }

  override didMount(): void {
    const { menus, remoteConfig, route } = ZERuv;
    const path = route.addressPath();
    const served = findMenuForRoute(this.menusList, path);
    this.#makeCurrent(served ?? this.menusList[0]);
    if (!served) this.#awaitMenuFor(path);

    menus.setRefresh = () => this.notifyListener();
    ZERuv.switchToMenuById = this.#switchToMenuById;
    this.#removals = [
      remoteConfig.addConfigChangeListener(() => {
        this.#reconcileActiveMenu();
        this.#activatePendingRouteMenu();
        this.notifyListener();
      }),
      route.setHistoryGuard((target, proceed) => {
        // Nothing changes before the configuration brings the menu of such an address.
        if (!findMenuForRoute(this.menusList, target)) return true;
        rightPane.leave(proceed);
        // Where nothing is lost, that has let the move pass.
        return false;
      }),
      route.addHistoryListener((target) => this.#syncMenuFromBrowserPath(target)),
    ];
  }

  override didUnMount(): void {
    for (const remove of this.#removals.splice(0)) remove();
    ZERuv.menus.setRefresh = undefined;
    ZERuv.switchToMenuById = undefined;
    ZERuv.currentMenuId = undefined;
  }

  readonly handleMenuClick = (menu: Menus): void => {
    if (menu.id === 'chat' && this.#currentMenus?.id === 'chat') this.#press(menu);
    else rightPane.leave(() => this.#press(menu));
  };

  #press(menu: Menus): void {
    const again = menu.id === this.#currentMenus?.id;
    const entryEvent = ENTRY_EVENTS[menu.id];
    if (entryEvent && !again) Zoz.shared.track(entryEvent);
    this.#goTo(menu);

    if (menu.onPress) {
      menu.onPress(again);
    } else {
      ZERuv.routeLeft.popToRoot();
      const keepsConversation = again && menu.id === 'chat';
      if (!keepsConversation) ZERuv.routeRight.popToRoot();
    }
    ZERuv.mittBus.emit('vz:nav-menu-activated', { menuId: menu.id });
  }

  /** The caller has left what stands in the right pane, and `afterSwitch` replaces it. */
  readonly #switchToMenuById = (menuId: string, afterSwitch?: () => void): void => {
    const menu = this.menusList.find(({ id }) => id === menuId);
    if (!menu) return;
    if (menuId !== this.#currentMenus?.id) {
      // Pages on the left stack belong to the menu that pushed them, and would cover the next one's list.
      ZERuv.routeLeft.popToRoot();
      this.#goTo(menu);
    }
    afterSwitch?.();
  };

  #goTo(menu: Menus): void {
    this.#makeCurrent(menu);
    ZERuv.route.syncPath(menu.routePath);
  }

  #makeCurrent(menu: Menus | undefined): void {
    this.#historyRoutePaths = withVisit(this.#historyRoutePaths, menu);
    this.#pendingRouteActivation = undefined;
    this.#announce(menu);
    this.notifyListener();
  }

  #announce(menu: Menus | undefined): void {
    this.#currentMenus = menu;
    ZERuv.currentMenuId = menu?.id;
    ZERuv.mittBus.emit('vz:active-menu-changed', { menuId: menu?.id });
  }

  #awaitMenuFor(path: string): void {
    if (path !== '/') this.#pendingRouteActivation = path;
  }

  #syncMenuFromBrowserPath(path: string): void {
    const menu = findMenuForRoute(this.menusList, path);
    if (!menu) {
      this.#awaitMenuFor(path);
    } else if (menu.id !== this.#currentMenus?.id) {
      // As at a press. What stands in the right pane besides a conversation is cleared away by its own menu.
      ZERuv.routeLeft.popToRoot();
      ZERuv.endpoints.closeConversation();
      this.#makeCurrent(menu);
      ZERuv.mittBus.emit('vz:nav-menu-activated', { menuId: menu.id });
    }
  }

  #reconcileActiveMenu(): void {
    const next = reconcileMenuState({
      menusList: this.menusList,
      currentMenu: this.#currentMenus,
      historyRoutePaths: this.#historyRoutePaths,
    });
    if (!next.changed) return;
    this.#historyRoutePaths = next.historyRoutePaths;
    this.#announce(next.currentMenu);
    if (!next.activeMenuVanished) return;
    void rightPane.end();
    ZERuv.routeRight.popToRoot();
    if (next.currentMenu) ZERuv.route.syncPath(next.currentMenu.routePath, 'replace');
  }

  #activatePendingRouteMenu(): void {
    const menu = this.menusList.find(({ routePath }) => routePath === this.#pendingRouteActivation);
    if (!menu) return;
    this.#pendingRouteActivation = undefined;
    // Whoever has opened a conversation meanwhile stays with it.
    if (menu.id !== this.#currentMenus?.id && !ZERuv.shared.openChannel) this.#makeCurrent(menu);
  }
}
