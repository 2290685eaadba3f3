import type { MessageWrap } from '../../message/messageWrap';
import type { ListGeometry } from '../listGeometry';

const ROW_HEIGHT = 40;
const VISIBLE_ROWS = 10;

/** A list of equal rows, ten of which show. Like the real one it keeps its place when older pages come in. */
export class FakeGeometry implements ListGeometry {
  /** Where the model has sent it, oldest first: "end", "end, animated" or "<sequence>+<offset>". */
  readonly moves: string[] = [];
  readonly #rows: () => readonly MessageWrap[];
  #top?: { row: MessageWrap | undefined; offsetY: number };

  constructor(rows: () => readonly MessageWrap[]) {
    this.#rows = rows;
  }

  firstVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages()[0];
  }

  lastVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages().at(-1);
  }

  visibleMessages(): MessageWrap[] {
    const top = this.#topIndex();
    return this.#rows()
      .slice(top, top + VISIBLE_ROWS)
      .filter(({ messageSeq }) => messageSeq > 0);
  }

  scrolledPast(message: MessageWrap): number {
    return Math.max(0, (this.#topIndex() - this.#rows().indexOf(message)) * ROW_HEIGHT + (this.#top?.offsetY ?? 0));
  }

  distanceToEnd(): number {
    return Math.max(0, this.#rows().length - this.#topIndex() - VISIBLE_ROWS) * ROW_HEIGHT;
  }

  scrollToMessage(row: MessageWrap, offsetY: number): void {
    this.moves.push(`${row.messageSeq}+${offsetY}`);
    this.#top = { row, offsetY };
  }

  scrollToEnd(animated: boolean): void {
    this.moves.push(animated ? 'end, animated' : 'end');
    this.#top = { row: this.#rows().at(-VISIBLE_ROWS), offsetY: 0 };
  }

  #topIndex(): number {
    const rows = this.#rows();
    const index = this.#top?.row ? rows.lastIndexOf(this.#top.row) : 0;
    return Math.max(0, Math.min(index, rows.length - VISIBLE_ROWS));
  }
}
