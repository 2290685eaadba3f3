import { ProviderListener } from '@/framework/viewModel/providerListener';

/** What is chosen in one opening of a selector, up to a limit. */
export abstract class SelectionVM<Item> extends ProviderListener {
  readonly maxSelect: number;
  /** In the order in which they were chosen. Some may not be on offer. */
  chosen: readonly Item[];
  /** What the user has added or removed, but not both. */
  readonly #changed = new Set<string>();

  constructor(chosen: readonly Item[], maxSelect: number) {
    super();
    this.chosen = chosen;
    this.maxSelect = maxSelect;
  }

  protected abstract idOf(item: Item): string;

  get isFull(): boolean {
    return this.chosen.length >= this.maxSelect;
  }

  get isChanged(): boolean {
    return this.#changed.size > 0;
  }

  isChosen(item: Item): boolean {
    return this.chosen.some((other) => this.idOf(other) === this.idOf(item));
  }

  readonly toggle = (item: Item): void => {
    const id = this.idOf(item);
    if (this.isChosen(item)) {
      this.chosen = this.chosen.filter((other) => this.idOf(other) !== id);
    } else {
      if (this.isFull) return;
      this.chosen = [...this.chosen, item];
      this.onChosen();
    }
    if (!this.#changed.delete(id)) this.#changed.add(id);
    this.notifyListener();
  };

  protected onChosen(): void {}
}
