import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { ReviewRequests } from '../client/ReviewRequests';
import { findMarketItem, INITIAL_REVIEW_GATE, isRoutable, type MarketItem, type ReviewGate } from './marketItems';

const MARKET_MENU = 'mcp-market';

/** Keeps the marked entry and the page in the right pane in step with the path and the user's role. */
export class MarketSidebarVM extends ProviderListener {
  active: MarketItem;
  gate = INITIAL_REVIEW_GATE;

  /** How many requests wait in the space. Only reviewers ask. */
  readonly #pending: ReviewRequests;
  #removals: (() => void)[] = [];
  #isCurrent = false;

  constructor(pending = new ReviewRequests({ mode: 'space', status: 'pending', pageSize: 1 }, { enabled: false })) {
    super();
    this.active = findMarketItem(ZERuv.route.currentPath, INITIAL_REVIEW_GATE);
    this.#pending = pending;
  }

  override didMount(): void {
    this.#removals = [
      this.#pending.addListener(() => this.#changeGate({ pendingCount: this.#pending.total })),
      subscribeBus('vz:active-menu-changed', () => this.#followMenu()),
      // A second press of the menu leads to the skills, too.
      subscribeBus('vz:nav-menu-activated', () => this.#isCurrent && this.#mark(this.#itemOfPath())),
      // The back button can lead from one of the market's pages to another, of which the main window knows nothing.
      ZERuv.route.addHistoryListener(() => this.#followMenu()),
    ];
    this.#pending.didMount();
    this.#followMenu();
  }

  override didUnMount(): void {
    for (const remove of this.#removals.splice(0)) remove();
    this.#pending.didUnMount();
  }

  readonly select = (item: MarketItem): void => {
    if (item.id !== this.active.id) Zoz.shared.track('market_tab_switched', { to_tab: item.id });
    this.#show(item);
    // A press on the page that is open keeps its filters, which stand in the address.
    if (item.routePath !== ZERuv.route.currentPath) ZERuv.route.syncPath(item.routePath);
  };

  setRole(isReviewer: boolean, roleLoading: boolean): void {
    this.#pending.setEnabled(isReviewer);
    this.#changeGate({ isReviewer, roleLoading });
  }

  #changeGate(change: Partial<ReviewGate>): void {
    this.gate = { ...this.gate, ...change };
    if (!isRoutable(this.active, this.gate)) {
      const item = findMarketItem('', this.gate);
      if (this.#isCurrent) {
        this.#show(item);
        // Replaced, so that the back button doesn't lead to the refused page.
        ZERuv.route.syncPath(item.routePath, 'replace');
      } else {
        this.#mark(item);
      }
    }
    this.notifyListener();
  }

  #itemOfPath(): MarketItem {
    return findMarketItem(ZERuv.route.currentPath, this.gate);
  }

  #mark(item: MarketItem): void {
    this.active = item;
    this.notifyListener();
  }

  /** A page that stands there already keeps its state. The count is as new as the queue that opens. */
  #show(item: MarketItem): void {
    if (item !== this.active) this.#pending.refresh();
    this.#mark(item);
    ZERuv.routeRight.replaceToRoot(ZERuv.route.get(item.routePath));
  }

  /** The back button also leads into the market and out of it, without a press that would fill the right pane. */
  #followMenu(): void {
    const wasCurrent = this.#isCurrent;
    this.#isCurrent = ZERuv.currentMenuId === MARKET_MENU;
    if (this.#isCurrent && !wasCurrent) this.#pending.refresh();
    if (this.#isCurrent) this.#show(this.#itemOfPath());
    else if (wasCurrent) ZERuv.routeRight.popToRoot();
  }
}
