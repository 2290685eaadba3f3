import { messageKeyOf } from '@/im/conversation/list/messageOrder';
import type { RenderItem } from '@/im/conversation/list/renderItems';
import type { MessageWrap } from '@/im/message/messageWrap';

/** Stands for a row that has never been drawn. */
const ESTIMATED_HEIGHT = 40;

export interface Row {
  readonly key: string;
  readonly index: number;
  readonly item: RenderItem;
  top: number;
  height: number;
}

/** The client's own rows have negative types, and numbers that a message could have too. */
export function rowKeyOf(message: MessageWrap): string {
  return `${Math.min(message.contentType, 0)} ${messageKeyOf(message)}`;
}

/** Where each row of the list lies. Like the model's lists it changes at the edge, so one more row costs little. */
export class RowTable {
  readonly #rows: Row[] = [];
  #followed?: readonly RenderItem[];
  readonly #byKey = new Map<string, Row>();
  readonly #measured: Map<string, number>;

  /** The heights that were measured, by key. They outlive their rows, and the view of a chat that the user comes back to. */
  constructor(measured: Map<string, number>) {
    this.#measured = measured;
  }

  get rows(): readonly Row[] {
    return this.#rows;
  }

  get height(): number {
    const last = this.#rows.at(-1);
    return last ? last.top + last.height : 0;
  }

  withKey(key: string | undefined): Row | undefined {
    return key === undefined ? undefined : this.#byKey.get(key);
  }

  hasMeasured({ key }: Row): boolean {
    return this.#measured.has(key);
  }

  /** Takes over what has changed in the items. True when their beginning has. */
  follow(items: readonly RenderItem[]): boolean {
    const rows = this.#rows;
    // A list that is still the same has changed at its end only, where nothing comes back: each new item is a new object.
    let same = items === this.#followed ? Math.min(rows.length, items.length) : 0;
    this.#followed = items;
    while (same > 0 && rows[same - 1]?.item !== items[same - 1]) same--;
    while (same < rows.length && rows[same]?.item === items[same]) same++;
    // The first item is a day marker, which may stay while older messages of that day come in behind it.
    const beginsAnew = same <= 1 && same < rows.length;
    for (const { key } of rows.splice(same)) this.#byKey.delete(key);
    for (const item of items.slice(same)) this.#push(item);
    return beginsAnew;
  }

  setHeights(heights: Iterable<[key: string, height: number]>): void {
    const rows = this.#rows;
    let firstChanged = rows.length;
    for (const [key, height] of heights) {
      const row = this.#byKey.get(key);
      this.#measured.set(key, height);
      if (!row || row.height === height) continue;
      row.height = height;
      firstChanged = Math.min(firstChanged, row.index);
    }
    let top = rows[firstChanged]?.top ?? 0;
    for (const row of rows.slice(firstChanged)) {
      row.top = top;
      top += row.height;
    }
  }

  /** The rows that reach into the stretch. The first is found by halving. */
  between(from: number, to: number): Row[] {
    const rows = this.#rows;
    let [low, high] = [0, rows.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      const row = rows[middle];
      if (row && row.top + row.height > from) high = middle;
      else low = middle + 1;
    }
    const found: Row[] = [];
    for (let row = rows[low]; row && row.top < to; row = rows[row.index + 1]) found.push(row);
    return found;
  }

  #push(item: RenderItem): void {
    const index = this.#rows.length;
    const name = item.type === 'message' ? rowKeyOf(item.message) : item.session.sessionId;
    // Senders' clocks can jump back and forth between two days, and so repeat a day marker.
    const key = this.#byKey.has(name) ? `${name} ${index}` : name;
    const row = { key, index, item, top: this.height, height: this.#measured.get(key) ?? ESTIMATED_HEIGHT };
    this.#rows.push(row);
    this.#byKey.set(key, row);
  }
}
