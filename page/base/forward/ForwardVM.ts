/*
 * Holds one picker's tab, keyword, choice and grant, and offers them to the view as one state.
 * Most changes run through `#list`, which filters the candidates by tab and keyword, and on to
 * `#publish`, which tells the view; a change of the choice alone goes straight to `#publish`.
 * Loading and watching begin in `didMount`. When the scope changes, the candidates are replaced
 * and the choice is emptied, while tab and keyword stay.
 */
import { addCurrentImChannelInfoListener } from '@/framework/im/currentImChannels';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ForwardItem, GrantOptions } from '@/im/services/overlayHost';
import type { Unsubscribe } from '@/imClient/listeners';
import type { Channel } from '@/imClient/records';
import { ForwardCandidates } from './ForwardCandidates';
import { type ForwardTab, filterByKeyword } from './filter';
import { channelOf, mergeForwardSources } from './forwardItems';
import { watchForwardScope } from './forwardScope';
import { ForwardGrant } from './grant/ForwardGrant';
import type { GrantPayload } from './grant/grantPayload';
import type { PickerState } from './pickerState';

const KEYWORD_PAUSE_MS = 300;
const INFO_PAUSE_MS = 150;

/** One opening of the picker. */
export interface PickerOptions {
  title?: string;
  /** The one it begins with. */
  tab?: ForwardTab;
  grant?: GrantOptions;
  onFinished(channels: Channel[], grant: GrantPayload | undefined): void;
  onCancel(): void;
}

export class ForwardVM extends ProviderListener {
  readonly #options: PickerOptions;
  readonly #grant: ForwardGrant | undefined;
  #candidates = this.#newCandidates();
  #tab: ForwardTab;
  #inputValue = '';
  /**
   * The text that the list is filtered by. It follows `#inputValue` only after a pause of 300 ms
   * in the typing.
   */
  #keyword = '';
  #shown: readonly ForwardItem[] = [];
  /** The items themselves: a search hit stays in view after its search has ended. */
  #selected: ForwardItem[] = [];
  #allItems: readonly ForwardItem[] = [];
  #isConfirmed = false;
  #stops: Unsubscribe[] = [];

  /**
   * Each refresh collects the whole list, so channel information that arrives in a burst is
   * awaited and handled once.
   */
  readonly #refreshSoon = debounce(() => this.#candidates.refresh(), INFO_PAUSE_MS);

  readonly #searchSoon = debounce(() => {
    this.#keyword = this.#inputValue;
    this.#candidates.search(this.#keyword);
    this.#list();
  }, KEYWORD_PAUSE_MS);

  constructor(options: PickerOptions) {
    super();
    this.#options = options;
    this.#tab = options.tab ?? 'recent';
    // The name is looked up at the time of the call, so it follows later lists; an id that isn't
    // listed gives undefined.
    const nameOf = (id: string) => this.#allItems.find(({ channelID }) => channelID === id)?.displayName;
    this.#grant = options.grant && new ForwardGrant(options.grant, nameOf, () => this.notifyListener());
    this.#list();
  }

  get state(): PickerState {
    return {
      title: this.#options.title,
      items: this.#shown,
      allItems: this.#allItems,
      selectedIDs: this.#selected.map(({ channelID }) => channelID),
      inputValue: this.#inputValue,
      keyword: this.#keyword,
      activeTab: this.#tab,
      ...this.#candidates.stateOf(this.#tab),
      canConfirm: this.#canConfirm,
      grant: this.#grant?.state,
      botPreview: this.#grant?.botPreview,
      ...this.#actions,
    };
  }

  /** What follows the choice may leave the page before the picker has gone. */
  get isUnfinished(): boolean {
    return this.#selected.length > 0 && !this.#isConfirmed;
  }

  override didMount(): void {
    // The two cancels are among the stops so that no pause runs out after the picker has gone.
    this.#stops = [
      watchForwardScope(() => this.#followScope()),
      addCurrentImChannelInfoListener(() => this.#refreshSoon()),
      this.#refreshSoon.cancel,
      this.#searchSoon.cancel,
    ];
    this.#candidates.load();
    void this.#grant?.loadPreview();
    // The scope may have changed between the constructor and the watching above, and no listener
    // would have told of it.
    if (!this.#candidates.isCurrent) this.#followScope();
  }

  override didUnMount(): void {
    // `splice(0)` empties the list as it hands it over, so a second call stops nothing twice.
    for (const stop of this.#stops.splice(0)) stop();
    this.#grant?.stop();
  }

  override renew(): void {
    this.#candidates.retry(this.#tab);
    this.notifyListener();
  }

  /** The same functions for the picker's whole life, so that rows needn't be drawn again. */
  readonly #actions = {
    onInputChange: (text: string) => {
      this.#inputValue = text;
      this.#searchSoon();
      this.notifyListener();
    },
    onTabChange: (tab: ForwardTab) => {
      this.#tab = tab;
      this.#list();
    },
    onToggleSelect: (item: ForwardItem) => {
      // With a and b chosen, toggling a leaves one other, fewer than two, so a is taken out.
      // Toggling c leaves both, so c is added at the end.
      const others = this.#selected.filter(({ channelID }) => channelID !== item.channelID);
      this.#select(others.length < this.#selected.length ? others : [...others, item]);
      this.#publish();
    },
    onItemVisible: (item: ForwardItem) => this.#candidates.requestChannelInfoIfNeeded(item),
    onRetry: () => this.renew(),
    onConfirm: () => {
      // A change of scope that hasn't been noticed yet is caught here. It empties the choice, so
      // the next line ends the confirmation and no channel of the former scope is handed on.
      if (!this.#candidates.isCurrent) this.#followScope();
      if (!this.#canConfirm) return;
      // This is set before the callback, which may already ask to leave the page.
      this.#isConfirmed = true;
      this.#options.onFinished(this.#selected.map(channelOf), this.#grant?.payload);
    },
    onCancel: () => this.#options.onCancel(),
  };

  get #canConfirm(): boolean {
    // Without a grant the second part is undefined, so one chosen item is enough.
    return this.#selected.length > 0 && !this.#grant?.isUndecided;
  }

  #newCandidates(): ForwardCandidates {
    return new ForwardCandidates(() => this.#list());
  }

  #followScope(): void {
    // The kept keyword is searched again in the new scope. `#select` tells nobody of the emptied
    // choice; the refresh at the end does, by way of `#list`.
    if (!this.#candidates.isCurrent) {
      this.#candidates = this.#newCandidates();
      this.#candidates.load();
      this.#candidates.search(this.#keyword);
      this.#select([]);
    }
    this.#candidates.refresh();
  }

  #select(items: ForwardItem[]): void {
    this.#selected = items;
    // The grant depends on who is chosen, so the choice should be changed only through this
    // method.
    this.#grant?.setTargets(items);
  }

  #list(): void {
    this.#shown = filterByKeyword(this.#candidates.itemsOf(this.#tab), this.#keyword);
    this.#publish();
  }

  #publish(): void {
    const { all } = this.#candidates;
    // A chosen search hit may be missing from `all` after the next search, and its name would be
    // missing with it.
    this.#allItems = this.#selected.length > 0 ? mergeForwardSources(all, this.#selected) : all;
    this.notifyListener();
  }
}
