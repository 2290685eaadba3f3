import { ProviderListener } from '@/framework/viewModel/providerListener';

interface Offer<Item> {
  items: readonly Item[];
  /** What the list floats beside. */
  anchor(): DOMRect | null;
  choose(item: Item): void;
}

let lastListNo = 0;

/** A list that floats beside the editor. The focus stays in the editor, which hands the list its keys. */
export class SuggestionList<Item> extends ProviderListener {
  readonly id = `suggestions-${++lastListNo}`;
  offer?: Offer<Item>;
  activeIndex = 0;
  /** The active item follows the keys, not the pointer: it has to be kept in view. */
  isLedByKeys = true;
  /** Offers what there is by now for what was typed. Only there while something is typed that could open the list. */
  lookAgain?: () => void;

  get activeOptionId(): string | undefined {
    return this.offer?.items.length ? this.optionId(this.activeIndex) : undefined;
  }

  optionId(index: number): string {
    return `${this.id}-${index}`;
  }

  open(offer: Offer<Item>, activeIndex = 0): void {
    this.offer = offer;
    this.#activate(activeIndex, true);
  }

  close(): void {
    if (!this.offer) return;
    this.offer = undefined;
    this.notifyListener();
  }

  /** Around the ends. */
  move(step: 1 | -1): void {
    const count = this.offer?.items.length;
    if (count) this.#activate((this.activeIndex + step + count) % count, true);
  }

  /** A list that the keys scroll under a resting pointer reports moves of no length, which take nothing over. */
  point(index: number, { movementX, movementY }: Pick<MouseEvent, 'movementX' | 'movementY'>): void {
    const isResting = Math.abs(movementX) <= 1 && Math.abs(movementY) <= 1;
    if (this.isLedByKeys ? !isResting : index !== this.activeIndex) this.#activate(index, false);
  }

  leave(): void {
    if (!this.isLedByKeys) this.#activate(0, false);
  }

  choose(index = this.activeIndex): void {
    const item = this.offer?.items[index];
    if (item !== undefined) this.offer?.choose(item);
  }

  #activate(index: number, isLedByKeys: boolean): void {
    this.activeIndex = index;
    this.isLedByKeys = isLedByKeys;
    this.notifyListener();
  }
}
