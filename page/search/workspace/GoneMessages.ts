import type { Unsubscribe } from '@/imClient/listeners';
import { onMessageGone } from '@/preview/panel/messageEvents';

/** What is recalled or deleted while a search lasts. It leaves the results, also those that are on their way. */
export class GoneMessages {
  readonly #onGone: (messageId: string) => void;
  #ids: ReadonlySet<string> = new Set();
  #left: { of: readonly unknown[]; ids: ReadonlySet<string>; items: readonly unknown[] } | undefined;
  #stopListening?: Unsubscribe;

  constructor(onGone: (messageId: string) => void) {
    this.#onGone = onGone;
  }

  /** A search begins, or there is none. */
  start(isSearching: boolean): void {
    this.#stopListening?.();
    this.#ids = new Set();
    this.#stopListening = isSearching
      ? onMessageGone((messageId) => {
          this.#ids = new Set([...this.#ids, messageId]);
          this.#onGone(messageId);
        })
      : undefined;
  }

  has(messageId: string | undefined): boolean {
    return messageId !== undefined && this.#ids.has(messageId);
  }

  /** The same list until something changes, since the views compare it. */
  without<Item>(found: readonly Item[], idOf: (item: Item) => string | undefined): readonly Item[] {
    if (this.#ids.size === 0) return found;
    if (this.#left?.of !== found || this.#left.ids !== this.#ids)
      this.#left = { of: found, ids: this.#ids, items: found.filter((item) => !this.has(idOf(item))) };
    return this.#left.items as readonly Item[];
  }
}
