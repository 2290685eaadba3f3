/*
 * Loads the user's own bots and those of the space together, and keeps the chosen tab and the bot
 * whose details are open. Changing the tab therefore needs no request, while closing the details
 * reloads both lists after a short delay.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { debounce } from '@/framework/timing/debounce';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { SpaceDataVM } from '../lists/SpaceDataVM';
import { type BotEntry, fetchMyBots, fetchSpaceBots } from './botLists';

/** Lets the service finish what was asked for in a bot's details. */
const RELOAD_DELAY_MS = 500;

type Tab = 'my' | 'store';

export class BotStoreVM extends SpaceDataVM<Record<Tab, BotEntry[]>> {
  activeTab: Tab = 'store';
  /** Whose details are open. */
  botDetailUid: string | undefined;

  readonly #reloadSoon = debounce(() => void this.load(), RELOAD_DELAY_MS);

  protected async fetch() {
    const { currentSpaceId } = ZERuv.shared;
    // Both requests use the space id read once above. If either fails, the whole fetch fails and
    // neither list is handed on.
    const [my, store] = await Promise.all([fetchMyBots(currentSpaceId), fetchSpaceBots(currentSpaceId)]);
    return { my, store };
  }

  /**
   * Gives the base class the means to drop a reload that is still waiting.
   */
  protected override follow() {
    return [this.#reloadSoon.cancel];
  }

  readonly selectTab = (tab: Tab): void => {
    this.activeTab = tab;
    this.notifyListener();
  };

  chatWith(uid: string): void {
    ZERuv.endpoints.showConversation(new Channel(uid, CHANNEL_TYPE_PERSON));
  }

  showDetail(uid: string): void {
    this.botDetailUid = uid;
    this.notifyListener();
  }

  readonly closeDetail = (): void => {
    this.botDetailUid = undefined;
    this.notifyListener();
    this.#reloadSoon();
  };
}
