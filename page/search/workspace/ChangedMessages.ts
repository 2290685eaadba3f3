import { debounce } from '@/framework/timing/debounce';
import type { Unsubscribe } from '@/imClient/listeners';
import { onMessageEdited, onMessageGone } from '@/preview/panel/messageEvents';

/** A bot may edit its message several times a second, and the service's index needs a moment. */
const EDITED_FOR_MS = 1000;

interface Results {
  onGone(): void;
  /** Whether a hit was written there by this user. */
  has(channelId: string, senderUid: string): boolean;
  readAgain(): void;
}

/**
 * What happens to messages while a search lasts. One that is recalled or deleted leaves the results, also those that
 * are on their way; an edited one has them read again.
 */
export class ChangedMessages {
  readonly #results: Results;
  readonly #readAgainSoon = debounce(() => this.#results.readAgain(), EDITED_FOR_MS);
  #ids: ReadonlySet<string> = new Set();
  #left: { of: readonly unknown[]; ids: ReadonlySet<string>; items: readonly unknown[] } | undefined;
  #stops: Unsubscribe[] = [];

  constructor(results: Results) {
    this.#results = results;
  }

  /** A search begins, or there is none. */
  start(isSearching: boolean): void {
    for (const stop of this.#stops) stop();
    this.#readAgainSoon.cancel();
    this.#ids = new Set();
    this.#stops = isSearching ? this.#listen() : [];
  }

  #listen(): Unsubscribe[] {
    return [
      onMessageGone((messageId) => {
        this.#ids = new Set([...this.#ids, messageId]);
        this.#results.onGone();
      }),
      onMessageEdited((channelId, uid) => {
        if (this.#results.has(channelId, uid)) this.#readAgainSoon();
      }),
    ];
  }

  isGone(messageId: string | undefined): boolean {
    return messageId !== undefined && this.#ids.has(messageId);
  }

  /** The same list until something changes, since the views compare it. */
  without<Item>(found: readonly Item[], idOf: (item: Item) => string | undefined): readonly Item[] {
    if (this.#ids.size === 0) return found;
    if (this.#left?.of !== found || this.#left.ids !== this.#ids)
      this.#left = { of: found, ids: this.#ids, items: found.filter((item) => !this.isGone(idOf(item))) };
    return this.#left.items as readonly Item[];
  }
}
