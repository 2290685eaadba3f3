/*
 * Supplies the chat selector with its rows, from the chats on offer and the sidebar's followed and
 * recent lists. `load` fetches all three into one directory, and `listRows` then filters that
 * directory by tab and keyword without another request. Switching tabs or searching thus works on
 * what is already loaded, while including archived chats loads anew.
 */
import { forwardSources } from '@/base/forward/ForwardSource';
import { Zoz } from '@/framework/analytics/zoz';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { followKeyOf, type SidebarItem } from '@/im/sidebar/sidebarRecords';
import { getChatCandidates } from '../../service/calls/tasks';
import type { ChatCandidate } from '../../service/records';
import { ChoiceVM } from './ChoiceVM';
import { type ChatDirectory, type ChatTab, type ChoiceRow, listChats } from './chatRows';

const TABS = ['followed', 'recent', 'group', 'direct'] as const satisfies ChatTab[];

interface ChatChoiceOptions {
  selected: readonly ChatCandidate[];
  maxSelect: number;
  groupOnly: boolean;
}

export class ChatChoiceVM extends ChoiceVM<ChatTab> {
  readonly tabs: readonly ChatTab[];
  includesArchived = false;

  readonly #groupOnly: boolean;
  readonly #latest = new LatestAnswer();
  #directory: ChatDirectory = { chats: [], followed: new Set(), recent: new Map() };

  constructor({ selected, maxSelect, groupOnly }: ChatChoiceOptions) {
    // The first tab has to be one of `tabs`, which for groups holds only 'group'. The base
    // constructor must not list rows, since the fields here are set after it.
    super({ chosen: selected, maxSelect, tab: groupOnly ? 'group' : 'followed' });
    this.#groupOnly = groupOnly;
    this.tabs = groupOnly ? ['group'] : TABS;
  }

  override didUnMount(): void {
    // A request can still be under way when the dialog closes.
    this.#latest.drop();
  }

  /** Only these tabs list threads by their groups. */
  get offersArchived(): boolean {
    return this.tab === 'followed' || this.tab === 'group';
  }

  readonly includeArchived = (includesArchived: boolean): void => {
    this.includesArchived = includesArchived;
    this.load();
  };

  /** What is listed stays until the answer, and through a failure. */
  readonly load = (): void => {
    this.status = 'loading';
    this.notifyListener();
    void this.#latest.run(
      () => loadDirectory(this.includesArchived),
      (directory) => {
        // Must be set before `refresh`, which lists the rows from it.
        this.#directory = directory;
        this.status = 'ready';
        this.refresh();
      },
      () => {
        this.status = 'failed';
        this.notifyListener();
      },
    );
  };

  protected override onChosen(): void {
    // Runs for an added chat and not for a removed one, after `chosen` has changed: adding a third
    // chat reports 3.
    Zoz.shared.track('smart_summary_scope_channel_selected', { channel_count: this.chosen.length });
  }

  protected listRows(): ChoiceRow[] {
    const { chats } = this.#directory;
    // Filters only the chats; the followed and recent lists may still hold keys of chats that are
    // not offered.
    const offered = this.#groupOnly ? chats.filter(({ chat_type }) => chat_type === 'group') : chats;
    return listChats({ ...this.#directory, chats: offered }, this.tab, this.keyword);
  }
}

/**
 * Fails only if the chats themselves cannot be loaded.
 */
async function loadDirectory(withArchived: boolean): Promise<ChatDirectory> {
  // Without the sidebar's lists their two tabs are empty, and the others still work.
  const [chats, followed, recent] = await Promise.all([
    getChatCandidates(withArchived ? { include_archived: true } : {}),
    forwardSources.follow.load().catch(() => []),
    forwardSources.recent.load().catch(() => []),
  ]);
  // Both lists use the keys of `followKeyOf`, so they can be matched with each other. A recent
  // item without a timestamp counts as 0, the oldest.
  return {
    chats,
    followed: new Set(followed.filter(({ is_followed }) => is_followed).map(followKeyOf)),
    recent: new Map(recent.map((item: SidebarItem) => [followKeyOf(item), item.timestamp ?? 0])),
  };
}
