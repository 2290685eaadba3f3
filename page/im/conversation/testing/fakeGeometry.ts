import type { MessageWrap } from '../../message/messageWrap';
import type { ListGeometry } from '../listGeometry';

const ROW_HEIGHT = 40;
const VISIBLE_ROWS = 10;

/** A list of equal rows, ten of which show. Like the real one it keeps its place, and stays at the end. */
export class FakeGeometry implements ListGeometry {
  /** Where the model has sent it, oldest first: "end", "end, animated" or "<sequence>+<offset>". */
  readonly moves: string[] = [];
  readonly #rows: () => readonly MessageWrap[];
  readonly #hasNewer: () => boolean;
  /** Nothing for the end. */
  #top?: { row: MessageWrap; offsetY: number };

  constructor(rows: () => readonly MessageWrap[], hasNewer = () => false) {
    this.#rows = rows;
    this.#hasNewer = hasNewer;
  }

  firstVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages()[0];
  }

  lastVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages().at(-1);
  }

  lastSeenMessage(): MessageWrap | undefined {
    return this.lastVisibleMessage();
  }

  visibleMessages(): MessageWrap[] {
    const top = this.#topIndex();
    return this.#rows()
      .slice(top, top + VISIBLE_ROWS + Math.ceil(this.#offsetY / ROW_HEIGHT))
      .filter(({ messageSeq }) => messageSeq > 0);
  }

  isBeingRead(message: MessageWrap): boolean {
    return this.visibleMessages().includes(message);
  }

  scrolledPast(message: MessageWrap): number {
    return Math.max(0, (this.#topIndex() - this.#rows().indexOf(message)) * ROW_HEIGHT + this.#offsetY);
  }

  distanceToEnd(): number {
    return Math.max(0, (this.#rows().length - this.#topIndex() - VISIBLE_ROWS) * ROW_HEIGHT - this.#offsetY);
  }

  expectGrowth(): void {}

  scrollToMessage(row: MessageWrap, offsetY: number): void {
    this.moves.push(`${row.messageSeq}+${offsetY}`);
    this.#goTo(row, offsetY);
  }

  scrollToEnd(animated: boolean): void {
    this.moves.push(animated ? 'end, animated' : 'end');
    this.#goTo(this.#rows().at(-VISIBLE_ROWS), 0);
  }

  #goTo(row: MessageWrap | undefined, offsetY: number): void {
    this.#top = row && { row, offsetY };
    // The end of the rows is not the end of the conversation while newer pages lie beyond.
    if (!this.#hasNewer() && this.distanceToEnd() === 0) this.#top = undefined;
  }

  get #offsetY(): number {
    return this.#top?.offsetY ?? 0;
  }

  #topIndex(): number {
    const rows = this.#rows();
    const index = this.#top ? rows.lastIndexOf(this.#top.row) : rows.length;
    return Math.max(0, Math.min(index, rows.length - VISIBLE_ROWS));
  }
}
