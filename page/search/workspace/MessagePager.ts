import { type SearchItem, type SearchPage, searchItemKey } from '../service/searchRecords';
import { GoneMessages } from './GoneMessages';
import { type PageSearch, SearchPager } from './SearchPager';

/** A search for messages. */
export class MessagePager extends SearchPager<SearchItem> {
  readonly #gone = new GoneMessages(() => this.notifyListener());

  constructor(quietMs?: number) {
    super(searchItemKey, quietMs);
  }

  override get items(): readonly SearchItem[] {
    return this.#gone.without(super.items, ({ messageId }) => messageId);
  }

  override start(search: PageSearch<SearchItem> | undefined, onFirstPage?: (page: SearchPage) => void): void {
    this.#gone.start(search !== undefined);
    super.start(search, onFirstPage);
  }
}
