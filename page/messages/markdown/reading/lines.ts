/** The lines of a text, at the one that is to be read next. */
export class Lines {
  /** Whether the block that is being read belongs to a list. */
  isInList = false;
  #at = 0;
  readonly #all: readonly string[];
  readonly #lastTildes: number;

  constructor(all: readonly string[]) {
    this.#all = all;
    this.#lastTildes = all.findLastIndex((line) => line.trim() === '~~~');
  }

  get isAtEnd(): boolean {
    return this.#at >= this.#all.length;
  }

  get isOnlyOne(): boolean {
    return this.#all.length === 1;
  }

  get line(): string {
    return this.#all[this.#at] ?? '';
  }

  get below(): string {
    return this.#all[this.#at + 1] ?? '';
  }

  get above(): string {
    return this.#all[this.#at - 1] ?? '';
  }

  get secondAbove(): string {
    return this.#all[this.#at - 2] ?? '';
  }

  /** Whether a "~~~" further down can end what one begins here. */
  get hasTildesBelow(): boolean {
    return this.#at < this.#lastTildes;
  }

  take(): string {
    const { line } = this;
    this.#at++;
    return line;
  }

  takeWhile(belongs: (line: string, below: string) => boolean): string[] {
    const start = this.#at;
    while (!this.isAtEnd && belongs(this.line, this.below)) this.#at++;
    return this.#all.slice(start, this.#at);
  }
}

export const indentOf = (line: string) => /^[ \t]*/.exec(line)?.[0].length ?? 0;
export const isIndented = (line: string) => indentOf(line) > 0;
