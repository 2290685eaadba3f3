/**
 * Where returning content goes: ahead of what was written since, but behind what came back before it, for as long as
 * that still stands unchanged at the start. So failed sends come back in the order in which they were written.
 */
export class RestoredPrefix<Item> {
  readonly #isSame: (a: Item, b: Item) => boolean;
  #items: readonly Item[] = [];

  constructor(isSame: (a: Item, b: Item) => boolean) {
    this.#isSame = isSame;
  }

  /** Answers the index in `current` at which the caller inserts the returning items. */
  place(current: readonly Item[], returning: readonly Item[]): number {
    const changed = this.#items.findIndex((item, index) => !current[index] || !this.#isSame(item, current[index]));
    const index = changed < 0 ? this.#items.length : changed;
    this.#items = [...current.slice(0, index), ...returning];
    return index;
  }

  reset(): void {
    this.#items = [];
  }
}
