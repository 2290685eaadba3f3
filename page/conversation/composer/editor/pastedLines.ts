// The field holds lines of text and nothing else. What a page shows by its layout (lines, bullets, numbers, columns,
// quotations) becomes the signs that somebody would type for it, so that it is read in the chat as it was copied.
import { parseForeignHtml } from '@/framework/format/foreignHtml';
import { isSafeUrl } from '@/framework/format/security';
import { isList, marksOf } from '@/messages/clipboard/listMarks';
import { showsItsAddress } from '@/messages/clipboard/writtenLinks';

const setOf = (names: string) => new Set(names.split(' '));

/** The browser keeps these a line apart from what stands before and behind them, unless the page says otherwise. */
const SPACED = setOf('blockquote dl figure h1 h2 h3 h4 h5 h6 hr menu ol p pre ul');
const BLOCKS = setOf(
  'address article aside body caption center dd details dialog div dt fieldset figcaption footer form header li main ' +
    'nav section summary table tbody tfoot thead tr',
);
/** Blanks between their parts are none of the text. */
const PARTED = setOf('dl menu ol table tbody tfoot thead tr ul');
const UNSEEN = setOf('datalist head noscript object select');
/** The field's own. Whether they can be trusted is decided later. */
const OWN_NODES = '[data-type="mention"], [data-type="attachment"]';
/** Other pictures are no text. */
const EMOJI = /^[\p{Extended_Pictographic}\p{Regional_Indicator}][^\p{L}\p{N}\s]*$/u;

/** Outlook and a Mac's notes have a paragraph for each line, and say only in a style sheet that they aren't apart. */
const TIGHT_SHEET = /\.(?:MsoNormal[^{}]{0,200}|p1 )\{(?:[^{}]{0,500}[\s;])?margin:\s*0/;
/** Other texts of a Mac have room above or below some of their paragraphs. */
const SPACED_SHEET = /\.p\d+ \{margin: (?!0\.0px \S+ 0\.0px)/;
/** Word and slides write lists as paragraphs that look like items. A bullet may be a letter of a font of signs. */
const WORD_LEVEL = /mso-list:[^;]{0,50}\blevel(\d)/;
const WORD_MARK = /mso-list:\s*Ignore/i;
const WORD_BULLET = /^(?:[^\p{N}]|[^\p{L}\p{N}]*)$/u;
const SLIDE_MARK = /mso-special-format:\s*["']?(?:num)?bullet/;

/** A browser's copy tells what the page's style sheet made a block. One that lies outside the text ends no line. */
const BLOCK_STYLE = /^(?!.*position:\s*(?:absolute|fixed)).*display:\s*(block|flex|grid|table|table-row)(?![\w-])/s;
const COLUMN_STYLE = /flex-(?:direction|flow):[^;]{0,20}column/;

type WhiteSpace = 'collapse' | 'breaks' | 'preserve';

const WHITE_SPACE: Record<string, WhiteSpace> = {
  ...{ normal: 'collapse', nowrap: 'collapse', collapse: 'collapse' },
  ...{ 'pre-line': 'breaks', 'preserve-breaks': 'breaks' },
  ...{ pre: 'preserve', 'pre-wrap': 'preserve', 'break-spaces': 'preserve', preserve: 'preserve' },
};

function whiteSpaceOf(element: Element, inherited: WhiteSpace): WhiteSpace {
  const stated = /white-space(?:-collapse)?:\s*([\w-]+)/.exec(element.getAttribute('style') ?? '')?.[1] ?? '';
  return WHITE_SPACE[stated] ?? (element.localName === 'pre' ? 'preserve' : inherited);
}

interface Line {
  element: Element;
  /** What each further line of the same item or quotation begins with. */
  indent: string;
  isSpaced: boolean;
  /** Begins with the mark of an item or a quotation. */
  isMarked: boolean;
}

/** Clipboard HTML as the field's own: a paragraph for each line, with its links, mentions and attachments. */
export function pastedLines(html: string): Element[] {
  const { body } = parseForeignHtml(html);
  return new LineReader(body, TIGHT_SHEET.test(html) && !SPACED_SHEET.test(html)).lines();
}

export function htmlOfLines([first, ...others]: readonly Element[]): string {
  // With it the editor takes every blank as it is.
  first?.setAttribute('data-pm-slice', '1 1 []');
  return [first, ...others].map((line) => line?.outerHTML).join('');
}

class LineReader {
  readonly #body: HTMLElement;
  readonly #isTight: boolean;
  /** Editors like ours write blanks as they are, and a paragraph without text for an empty line. */
  readonly #isEditor: boolean;
  readonly #lines: Line[] = [];
  #line?: Line;
  #indent = '';
  /** Takes the place of the indentation in the next line. */
  #mark?: string;
  #isSpaced = false;
  /** Behind a blank, or at the start of a line, the browser shows no other. At the end it shows none. */
  #hidesBlank = true;
  #lastBlank?: Text;
  #link?: string;
  /** A row of several cells is one line. */
  #isInRow = false;
  /** Of the item before, from the outermost list on. */
  #wordMarks: string[] = [];

  constructor(body: HTMLElement, isTight: boolean) {
    this.#body = body;
    this.#isTight = isTight;
    this.#isEditor = body.querySelector('[data-pm-slice]') !== null;
  }

  lines(): Element[] {
    this.#readAll(this.#body, this.#isEditor ? 'preserve' : 'collapse');
    this.#endLine();
    // Browsers copy a line break behind the last paragraph.
    const end = this.#isEditor ? this.#lines.length : this.#lines.findLastIndex((line) => !isBlank(line)) + 1;
    return this.#lines.slice(0, Math.max(1, end)).flatMap((line, index) => {
      if (isBlank(line) && this.#lines.length > 1) line.element.replaceChildren();
      const last = this.#lines[index - 1];
      // Without a blank line, what follows a list or a quotation would be read as a part of it.
      const isApart = line.isSpaced || (!line.isMarked && last && last.indent.length > line.indent.length);
      if (!last || !isApart || isBlank(last) || isBlank(line)) return [line.element];
      const shared = last.indent.length < line.indent.length ? last.indent : line.indent;
      return [this.#paragraph(shared.trimEnd()), line.element];
    });
  }

  #readAll(parent: Node, space: WhiteSpace): void {
    const style = (parent instanceof Element && parent.getAttribute('style')) || '';
    const display = BLOCK_STYLE.exec(style)?.[1];
    const hasLines = display === 'grid' || (display === 'flex' && COLUMN_STYLE.test(style));
    if (display) this.#endLine();
    for (const node of parent.childNodes) {
      if (hasLines && node instanceof Text && !node.data.trim()) continue;
      this.#read(node, space);
      if (hasLines) this.#endLine();
      // Code has its own blanks.
      else if (display === 'flex' && space !== 'preserve') this.#addCollapsed(' ');
    }
    if (display) this.#endLine();
  }

  #read(node: Node, space: WhiteSpace): void {
    if (node instanceof HTMLElement) this.#readElement(node, space);
    else if (node instanceof Text && (node.data.trim() || !PARTED.has(node.parentElement?.localName ?? ''))) {
      this.#readText(node.data, space);
    }
  }

  #readElement(element: HTMLElement, inherited: WhiteSpace): void {
    const { localName: tag } = element;
    const style = element.getAttribute('style') ?? '';
    if (UNSEEN.has(tag) || /display:\s*none/.test(style)) return;
    const space = whiteSpaceOf(element, inherited);

    if (element.matches(OWN_NODES)) this.#place(element.cloneNode(true));
    else if (tag === 'br') this.#breakLine();
    else if (tag === 'img') this.#readPicture(element);
    else if (tag === 'a') this.#readLink(element, space);
    else if (tag === 'tr') this.#readRow(element, space);
    else if (WORD_LEVEL.test(style)) this.#readWordItem(element, style, space);
    else if (SPACED.has(tag) || BLOCKS.has(tag)) this.#readBlock(element, style, space);
    else if (SLIDE_MARK.test(style)) this.#readSlideMark(element);
    else this.#readAll(element, space);
  }

  #readBlock(element: HTMLElement, style: string, space: WhiteSpace): void {
    const { localName: tag, parentElement } = element;
    const isInList = /^(?:li|ol|ul|menu)$/.test(parentElement?.localName ?? '');
    const isLineOfItem = isInList && (isList(element) || parentElement?.firstElementChild === element);
    const isSpaced = SPACED.has(tag) && !isLineOfItem && !hasNoMargin(style) && !(this.#isTight && tag === 'p');
    this.#wordMarks = [];
    this.#endLine();
    this.#isSpaced ||= isSpaced;
    if (isList(element)) this.#readList(element, space);
    else if (tag === 'hr') this.#add('---');
    else if (tag === 'blockquote') this.#within('> ', '> ', () => this.#readAll(element, space));
    else this.#readAll(element, space);
    if (this.#isEditor && tag === 'p' && !element.hasChildNodes()) this.#openLine();
    this.#endLine();
    this.#isSpaced ||= isSpaced;
  }

  #readList(list: Element, space: WhiteSpace): void {
    const marks = marksOf(list);
    // Only below an item that was copied with it is a list moved in.
    let width = 0;
    for (const child of list.childNodes) {
      const mark = child instanceof Element && !beginsWithList(child) ? marks.get(child) : undefined;
      if (mark === undefined) {
        // Some nest a list in the list itself, behind the item that it belongs to, or in an item of its own.
        this.#within('', ' '.repeat(width), () => this.#read(child, space));
        continue;
      }
      width = mark.replace(/\[.\] $/, '').length;
      this.#within(mark, ' '.repeat(width), () => {
        this.#readAll(child, space);
        if (this.#mark) this.#openLine();
      });
    }
  }

  #readWordItem(element: HTMLElement, style: string, space: WhiteSpace): void {
    const written = [...element.querySelectorAll('[style]')].find((each) =>
      WORD_MARK.test(each.getAttribute('style') ?? ''),
    );
    const mark = markWrittenIn(written);
    written?.remove();
    this.#endLine();
    if (this.#wordMarks.length > 0) this.#isSpaced = false;
    const outer = this.#wordMarks.slice(0, Number(WORD_LEVEL.exec(style)?.[1]) - 1);
    this.#wordMarks = [...outer, mark];
    const indent = ' '.repeat(outer.join('').length);
    this.#within(indent + mark, indent + ' '.repeat(mark.length), () => this.#readAll(element, space));
  }

  #readSlideMark(element: Element): void {
    if (this.#lines.at(-1)?.isMarked) this.#isSpaced = false;
    this.#addCollapsed(markWrittenIn(element));
    if (this.#line) this.#line.isMarked = true;
  }

  /** Reads lines of which the first begins with a mark, and each other one with an indentation. */
  #within(mark: string, indent: string, read: () => void): void {
    const outer = this.#indent;
    this.#endLine();
    if (mark && this.#isInRow) this.#add(mark);
    else if (mark) this.#mark = (this.#mark ?? outer) + mark;
    this.#indent += indent;
    read();
    this.#endLine();
    this.#indent = outer;
    this.#mark = undefined;
  }

  #readRow(row: HTMLElement, space: WhiteSpace): void {
    const cells = [...row.children];
    const wasInRow = this.#isInRow;
    this.#endLine();
    this.#isInRow ||= cells.length > 1;
    for (const [place, cell] of cells.entries()) {
      if (this.#isInRow) this.#openLine();
      if (place > 0) this.#add('\t');
      this.#hidesBlank = true;
      this.#readAll(cell, whiteSpaceOf(cell, space));
      this.#dropLastBlank();
    }
    if (this.#isInRow) this.#isSpaced = false;
    this.#isInRow = wasInRow;
    this.#endLine();
  }

  /** What only shows its address is text, and so is what a message showed as a link without its being one. */
  #readLink(link: HTMLElement, space: WhiteSpace): void {
    const outer = this.#link;
    const address = link.getAttribute('href') ?? '';
    const isText = showsItsAddress(link.textContent.trim(), address, link.nextSibling?.textContent ?? '');
    if (isSafeUrl(address) && !isText && link.dataset.zunoAutolink !== 'true') this.#link = address;
    this.#readAll(link, space);
    this.#link = outer;
  }

  #readPicture(picture: Element): void {
    const text = picture.getAttribute('alt') ?? '';
    if (picture.classList.contains('vz-emoji') || EMOJI.test(text)) this.#add(text);
  }

  #readText(text: string, space: WhiteSpace): void {
    const lines = space === 'collapse' ? [text] : text.split(/\r\n?|\n/);
    for (const [index, line] of lines.entries()) {
      if (index > 0) this.#breakLine();
      if (space === 'preserve') this.#add(line);
      else this.#addCollapsed(line);
    }
  }

  #addCollapsed(text: string): void {
    const shown = text.replace(/[ \t\n\r\f]+/g, ' ').slice(this.#hidesBlank && /^[ \t\n\r\f]/.test(text) ? 1 : 0);
    const added = this.#add(shown);
    if (!added || !shown.endsWith(' ')) return;
    this.#hidesBlank = true;
    this.#lastBlank = added;
  }

  #add(text: string): Text | undefined {
    if (!text) return undefined;
    const { ownerDocument } = this.#body;
    const added = ownerDocument.createTextNode(text.replaceAll('\u00a0', ' '));
    const link = this.#link ? ownerDocument.createElement('a') : undefined;
    link?.setAttribute('href', this.#link ?? '');
    link?.append(added);
    this.#place(link ?? added);
    return added;
  }

  #place(node: Node): void {
    this.#openLine().append(node);
    this.#hidesBlank = false;
    this.#lastBlank = undefined;
  }

  #openLine(): Element {
    if (!this.#line) {
      const element = this.#paragraph(this.#mark ?? this.#indent);
      const isMarked = this.#mark !== undefined;
      this.#line = { element, indent: this.#indent, isSpaced: this.#isSpaced, isMarked };
      this.#lines.push(this.#line);
      this.#mark = undefined;
      this.#isSpaced = false;
    }
    return this.#line.element;
  }

  /** An element that ends its line doesn't open one. */
  #breakLine(): void {
    if (!this.#isInRow) this.#openLine();
    this.#endLine();
  }

  #endLine(): void {
    if (this.#isInRow) {
      this.#addCollapsed(' ');
      return;
    }
    this.#dropLastBlank();
    this.#line = undefined;
    this.#hidesBlank = true;
  }

  #dropLastBlank(): void {
    if (this.#lastBlank) this.#lastBlank.data = this.#lastBlank.data.slice(0, -1);
    this.#lastBlank = undefined;
  }

  #paragraph(text: string): Element {
    const paragraph = this.#body.ownerDocument.createElement('p');
    if (text) paragraph.append(text);
    return paragraph;
  }
}

/** The item's own text wasn't copied, or it has none. */
function beginsWithList(item: Element): boolean {
  const first = [...item.childNodes].find((node) => node instanceof Element || node.textContent?.trim());
  return first instanceof Element && (isList(first) || beginsWithList(first));
}

function markWrittenIn(element?: Element): string {
  const typed = element?.textContent.trim() ?? '';
  return WORD_BULLET.test(typed) ? '- ' : `${typed} `;
}

const isBlank = ({ element }: Line) => element.childElementCount === 0 && !element.textContent.trim();

function hasNoMargin(style: string): boolean {
  const margins = [...style.matchAll(/(?:^|[;\s])margin(?:-top|-bottom|-block(?:-start|-end)?)?:\s*([^;]+)/g)];
  const lengths = margins.flatMap(([, value = '']) => {
    const [top = '', , bottom = top] = value.split(/\s+/);
    return [top, bottom];
  });
  return lengths.length > 0 && lengths.every((length) => Number.parseFloat(length) < 0.01);
}
