/*
 * Loads the apps of the current space, filters them for the page and connects the one that is
 * chosen. Events for the space, the menu and the activation of the page start loads or reset the
 * selection while it is mounted. Each kind of request has a LatestAnswer of its own, so one can be
 * dropped without touching the others. Changes to the public fields go through #set, which
 * notifies the page.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { subscribePageActivation } from '@/framework/navigation/pageActivation';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { loadMySpaces } from '@/im/spaces/mySpaces';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { type AppBot, AppBotService } from './appBotService';
import { openAppBotConversation } from './openAppBotConversation';

const SEARCH_PAUSE_MS = 400;

/**
 * The constructor takes any object of this shape, which is how the tests put held requests in
 * place of the service.
 */
const PAGE_HOST = { ...AppBotService, loadMySpaces, openConversation: openAppBotConversation };

/** The apps of the current space, and the one whose chat is open. */
export class AppBotsVM extends ProviderListener {
  state: 'loading' | 'ready' | 'error' = 'loading';
  spaceName = '';
  keyword = '';
  selectedUid?: string;
  /** The app that is being connected. Meanwhile no other can be chosen. */
  openingUid?: string;

  readonly #host: typeof PAGE_HOST;
  /**
   * The load and the refresh fetch the same list but are kept apart, so that starting a refresh
   * does not cancel the load. If the refresh fails, the load can still settle the state.
   */
  readonly #latestLoad = new LatestAnswer();
  readonly #latestRefresh = new LatestAnswer();
  readonly #latestName = new LatestAnswer();
  readonly #latestOpening = new LatestAnswer();
  readonly #trackSearch = debounce(() => Zoz.shared.track('apps_searched'), SEARCH_PAUSE_MS);
  #bots: AppBot[] = [];
  #removals: (() => void)[] = [];

  constructor(host = PAGE_HOST) {
    super();
    this.#host = host;
  }

  override didMount(): void {
    this.#removals = [
      subscribeSpaceEntered(() => {
        // Comes first, so that an app still being connected in the old space cannot open its chat
        // in the new one.
        this.#resetSelection();
        ZERuv.endpoints.closeConversation();
        this.reload();
      }),
      // A space that was just joined is announced again once its name is known.
      subscribeBus('space-changed', () => this.#loadName()),
      // Going to any menu empties the right pane, and a chat that opened late would land in that menu's.
      subscribeBus('vz:active-menu-changed', () => this.#resetSelection()),
      subscribePageActivation('appbot', () => this.renew()),
    ];
    this.reload();
  }

  /**
   * Emptying the list of removals means a second call removes nothing twice. The pending requests
   * are dropped too, so no answer changes the view model after the page has gone.
   */
  override didUnMount(): void {
    for (const remove of this.#removals.splice(0)) remove();
    for (const latest of [this.#latestLoad, this.#latestRefresh, this.#latestName, this.#latestOpening]) latest.drop();
    this.#trackSearch.cancel();
  }

  /** Those of that scope that match the search. */
  botsOf(scope: 'platform' | 'space'): AppBot[] {
    // Every text includes the empty string, so a blank search keeps all apps of the scope. " Foo "
    // is reduced to "foo" and finds an app called "Food".
    const keyword = this.keyword.trim().toLowerCase();
    const matches = (text: string) => text.toLowerCase().includes(keyword);
    return this.#bots.filter((bot) => bot.scope === scope && (matches(bot.displayName) || matches(bot.description)));
  }

  readonly setKeyword = (keyword: string): void => {
    // The filter takes effect at once, as it works on apps already held. Only the tracking waits
    // for a pause of 400 ms, and clearing the box cancels it.
    this.#set({ keyword });
    if (keyword.trim()) this.#trackSearch();
    else this.#trackSearch.cancel();
  };

  readonly reload = (): void => {
    const spaceId = ZERuv.shared.currentSpaceId;
    // A refresh still under way may have asked for the previous space. Its answer would show the
    // wrong apps and also drop the load that starts here.
    this.#latestRefresh.drop();
    this.#set({ state: 'loading', spaceName: '' });
    void this.#latestLoad.run(
      () => this.#host.getAvailableBots(spaceId),
      (bots) => this.#show(bots),
      (error) => {
        warnOfFailedLoad(error);
        this.#set({ state: 'error' });
      },
    );
    this.#loadName();
  };

  #loadName(): void {
    // Read before the request, so the name is looked up for the space that was current when
    // asking. A failure changes nothing, which after a reload leaves the name empty.
    const spaceId = ZERuv.shared.currentSpaceId;
    void this.#latestName.run(
      this.#host.loadMySpaces,
      (spaces) => this.#set({ spaceName: spaces.find(({ space_id }) => space_id === spaceId)?.name ?? '' }),
      () => {},
    );
  }

  async selectBot(bot: AppBot): Promise<void> {
    if (this.openingUid) return;
    // Set before the first await, so a second click finds it and is turned away by the check
    // above.
    this.#set({ openingUid: bot.uid });
    const complain = beginDeed('appbot.error.connectFailed', bot.uid);
    // Neither handler runs once #resetSelection has dropped the request, so a change of space or
    // menu in the meantime opens no chat and shows no error. selectedUid is set only when
    // openConversation calls back, not as soon as the app is connected.
    await this.#latestOpening.run(
      () => this.#host.applyBot(bot.uid),
      () => {
        this.#set({ openingUid: undefined });
        this.#host.openConversation(bot, () => this.#set({ selectedUid: bot.uid }));
      },
      (error) => {
        console.error('[AppBotPage] handleSelect failed:', error);
        this.#set({ openingUid: undefined });
        complain(undefined, { duration: 3 });
      },
    );
  }

  /** The list stays also when it fails. */
  override renew(): void {
    void this.#latestRefresh.run(
      () => this.#host.getAvailableBots(ZERuv.shared.currentSpaceId),
      (bots) => {
        // Since reload drops any refresh, a load still open here was started before this refresh.
        // Without this, its late answer or failure would replace the newer list.
        this.#latestLoad.drop();
        this.#show(bots);
      },
      warnOfFailedLoad,
    );
  }

  #show(bots: AppBot[]): void {
    // Assigned before #set, because its notification makes the page read botsOf again.
    this.#bots = bots;
    this.#set({ state: 'ready' });
  }

  #resetSelection(): void {
    // A dropped request no longer clears openingUid, so both steps are needed: without the reset
    // below, selectBot would refuse all later choices.
    this.#latestOpening.drop();
    this.#set({ selectedUid: undefined, openingUid: undefined });
  }

  #set(change: Partial<Pick<AppBotsVM, 'state' | 'spaceName' | 'keyword' | 'selectedUid' | 'openingUid'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

function warnOfFailedLoad(error: unknown): void {
  console.warn('[AppBotPage] Failed to load bots:', error);
}
