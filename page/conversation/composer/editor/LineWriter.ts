import { ITEM } from '@/messages/markdown/reading/chatBlocks';

interface Line {
  element: Element;
  /** What each further line of the same item or quotation begins with. */
  indent: string;
  isSpaced: boolean;
  /** Begins with the mark of an item or a quotation. */
  isMarked: boolean;
  /**
   * What still counts as written last. Behind a blank, or at the start of a line or cell, the browser shows no further
   * one. At a line's end it shows none.
   */
  last: 'nothing' | 'blank' | 'text';
  /** Read once, at its first link: a line may have thousands. */
  isMovedIn?: boolean;
}

/** Writes a paragraph for each line, with the marks, indentations, blanks and tabs that show how a page was laid out. */
export class LineWriter {
  /** Whether the page has room above the next line. */
  isSpaced = false;
  /** The pasted page's own, in which nothing is fetched. */
  readonly #document: Document;
  readonly #lines: Line[] = [];
  /** The one that is being written. */
  #line?: Line;
  #indent = '';
  /** Takes the place of the indentation in the next line. */
  #mark?: string;
  #link?: string;
  /** A row of several cells is one line. */
  #isInRow = false;
  /** How the line began that those below it are moved in from. */
  #outerStart = '';

  constructor(document: Document) {
    this.#document = document;
  }

  /** Whether the chat will draw this line as it was typed: it is moved in below another one, and belongs to no list. */
  get isMovedIn(): boolean {
    const line = this.#line;
    if (!line) return false;
    const isBelowWords = !this.#isInRow && this.#outerStart !== '' && !ITEM.test(this.#outerStart);
    line.isMovedIn ??= isBelowWords && /^[ \t]+(?![ \t>])/.test(startOf(line)) && !ITEM.test(startOf(line));
    return line.isMovedIn;
  }

  openLine(): Line {
    if (!this.#line) {
      const element = this.#element('p', this.#mark ?? this.#indent);
      const isMarked = this.#mark !== undefined;
      this.#line = { element, indent: this.#indent, isSpaced: this.isSpaced, isMarked, last: 'nothing' };
      this.#lines.push(this.#line);
      this.#mark = undefined;
      this.isSpaced = false;
    }
    return this.#line;
  }

  endLine(): void {
    if (this.#isInRow) {
      this.addCollapsed(' ');
      return;
    }
    this.#dropLastBlank();
    const start = this.#line ? startOf(this.#line).trimEnd() : '';
    if (!this.#outerStart || /^\S/.test(start) || ITEM.test(start)) this.#outerStart = start;
    this.#line = undefined;
  }

  /** At the start of a line this makes a blank one, else it only ends the line. */
  breakLine(): void {
    this.openLine();
    this.endLine();
  }

  place(content: Node | string): void {
    const line = this.openLine();
    line.element.append(content);
    line.last = 'text';
  }

  add(text: string): void {
    if (!text) return;
    const written = text.replaceAll('\u00a0', ' ');
    if (!this.#link) {
      this.place(written);
      return;
    }
    const link = this.#element('a', written);
    link.setAttribute('href', this.#link);
    this.place(link);
  }

  /** Adds a text as a browser shows it, with one blank for several. */
  addCollapsed(text: string): void {
    const hidesBlank = this.#line?.last !== 'text' && /^[ \t\n\r\f]/.test(text);
    const shown = text.replace(/[ \t\n\r\f]+/g, ' ').slice(hidesBlank ? 1 : 0);
    this.add(shown);
    if (shown.endsWith(' ')) this.openLine().last = 'blank';
  }

  /** Writes lines of which the first begins with a mark, and each other one with an indentation. */
  within(mark: string, indent: string, write: () => void): void {
    const outer = this.#indent;
    this.endLine();
    if (mark && this.#isInRow) this.add(mark);
    else if (mark) this.#mark = (this.#mark ?? outer) + mark;
    this.#indent += indent;
    write();
    this.endLine();
    this.#indent = outer;
    this.#mark = undefined;
  }

  /** An item without text still shows its mark. */
  openMarkedLine(): void {
    if (this.#mark) this.openLine();
  }

  /** For an item whose mark is a part of its text. It isn't apart from the item before. */
  addMark(mark: string): void {
    if (this.#lines.at(-1)?.isMarked) this.isSpaced = false;
    this.addCollapsed(mark);
    this.openLine().isMarked = true;
  }

  writeLink(address: string, write: () => void): void {
    const outer = this.#link;
    this.#link = address;
    write();
    this.#link = outer;
  }

  writeRow(cells: readonly Element[], write: (cell: Element) => void): void {
    const wasInRow = this.#isInRow;
    this.endLine();
    this.#isInRow ||= cells.length > 1;
    if (this.#isInRow) this.openLine();
    for (const [place, cell] of cells.entries()) {
      if (place > 0) {
        this.add('\t');
        this.openLine().last = 'nothing';
      }
      write(cell);
      this.#dropLastBlank();
    }
    if (this.#isInRow) this.isSpaced = false;
    this.#isInRow = wasInRow;
    this.endLine();
  }

  /** All lines, with a blank one between those that are apart. */
  finish({ keepsBlankEnd }: { keepsBlankEnd: boolean }): Element[] {
    this.endLine();
    const count = keepsBlankEnd ? this.#lines.length : this.#lines.findLastIndex((line) => !isBlank(line)) + 1;
    return this.#lines.slice(0, Math.max(1, count)).flatMap((line, index) => {
      // A blank that was copied alone stays.
      if (isBlank(line) && this.#lines.length > 1) line.element.replaceChildren();
      const last = this.#lines[index - 1];
      // Without a blank line, what follows a list or a quotation would be read as a part of it.
      const isApart = line.isSpaced || (!line.isMarked && last && last.indent.length > line.indent.length);
      if (!last || !isApart || isBlank(last) || isBlank(line)) return [line.element];
      const shared = last.indent.length < line.indent.length ? last.indent : line.indent;
      return [this.#element('p', shared.trimEnd()), line.element];
    });
  }

  #dropLastBlank(): void {
    const last = this.#line?.element.lastChild;
    if (!last?.textContent || this.#line?.last !== 'blank') return;
    last.textContent = last.textContent.slice(0, -1);
    this.#line.last = 'nothing';
  }

  #element(name: string, text: string): Element {
    const element = this.#document.createElement(name);
    if (text) element.append(text);
    return element;
  }
}

const startOf = ({ element }: Line) => element.textContent.slice(0, 100);
const isBlank = ({ element }: Line) => element.childElementCount === 0 && !element.textContent.trim();
