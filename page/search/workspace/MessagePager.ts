/*
 * Pages through message hits and hides those recalled or deleted since the search began.
 * `ChangedMessages` filters what the base class holds, and an edit by the sender of a listed hit
 * has the results read again.
 */
import { type SearchItem, type SearchPage, searchItemKey } from '../service/searchRecords';
import { ChangedMessages } from './ChangedMessages';
import { type PageSearch, SearchPager } from './SearchPager';

/** A search for messages. */
export class MessagePager extends SearchPager<SearchItem> {
  readonly #changed = new ChangedMessages({
    onGone: () => this.notifyListener(),
    has: (channelId, uid) => this.items.some((item) => item.channelId === channelId && item.senderUid === uid),
    readAgain: () => this.readAgain(),
  });

  constructor(quietMs?: number) {
    super(searchItemKey, quietMs);
  }

  override get items(): readonly SearchItem[] {
    return this.#changed.without(super.items, ({ messageId }) => messageId);
  }

  override start(search: PageSearch<SearchItem> | undefined, onFirstPage?: (page: SearchPage) => void): void {
    // Comes first, so that the last search's gone ids are forgotten before the list is cleared.
    this.#changed.start(search !== undefined);
    super.start(search, onFirstPage);
  }
}
