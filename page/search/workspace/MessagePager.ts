import type { Unsubscribe } from '@/imClient/listeners';
import { onMessageGone } from '@/preview/panel/messageEvents';
import { type SearchItem, type SearchPage, searchItemKey } from '../service/searchRecords';
import { type PageSearch, SearchPager } from './SearchPager';

/** A search for messages. One that is recalled or deleted meanwhile leaves the results, also those on their way. */
export class MessagePager extends SearchPager<SearchItem> {
  #gone: ReadonlySet<string> = new Set();
  #left: { of: readonly SearchItem[]; gone: ReadonlySet<string>; items: readonly SearchItem[] } | undefined;
  #stopListening?: Unsubscribe;

  constructor(quietMs?: number) {
    super(searchItemKey, quietMs);
  }

  /** The same list until something changes, since the views compare it. */
  override get items(): readonly SearchItem[] {
    const [found, gone] = [super.items, this.#gone];
    if (gone.size === 0) return found;
    if (this.#left?.of !== found || this.#left.gone !== gone)
      this.#left = { of: found, gone, items: found.filter(({ messageId }) => !gone.has(messageId)) };
    return this.#left.items;
  }

  override start(search: PageSearch<SearchItem> | undefined, onFirstPage?: (page: SearchPage) => void): void {
    this.#stopListening?.();
    this.#stopListening = search && onMessageGone((messageId) => this.#drop(messageId));
    this.#gone = new Set();
    super.start(search, onFirstPage);
  }

  #drop(messageId: string): void {
    this.#gone = new Set([...this.#gone, messageId]);
    this.notifyListener();
  }
}
