// The field holds lines of text and nothing else. What a page shows by its layout (lines, bullets, numbers, columns,
// quotations) becomes the signs that somebody would type for it, so that it is read in the chat as it was copied.
import { parseForeignHtml } from '@/framework/format/foreignHtml';
import { isSafeUrl } from '@/framework/format/security';
import { isList, marksOf } from '@/messages/clipboard/listMarks';
import { showsItsAddress } from '@/messages/clipboard/writtenLinks';
import { LineWriter } from './LineWriter';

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
/** A name in a sentence is often such a box. What stands in it is a part of its line, however that is shown itself. */
const LINE_STYLE = /display:\s*(?:inline-|flex)/;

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

/** Clipboard HTML as the field's own: a paragraph for each line, with its links, mentions and attachments. */
export function pastedLines(html: string): Element[] {
  const { body } = parseForeignHtml(html);
  return new PageReader(body, TIGHT_SHEET.test(html) && !SPACED_SHEET.test(html)).lines();
}

export function htmlOfLines([first, ...others]: readonly Element[]): string {
  // With it the editor takes every blank as it is.
  first?.setAttribute('data-pm-slice', '1 1 []');
  return [first, ...others].map((line) => line?.outerHTML).join('');
}

class PageReader {
  readonly #body: HTMLElement;
  readonly #isTight: boolean;
  /** Editors like ours write blanks as they are, and a paragraph without text for an empty line. */
  readonly #isEditor: boolean;
  readonly #writer: LineWriter;
  /** Of the item before, from the outermost list on. */
  #wordMarks: string[] = [];

  constructor(body: HTMLElement, isTight: boolean) {
    this.#body = body;
    this.#isTight = isTight;
    this.#isEditor = body.querySelector('[data-pm-slice]') !== null;
    this.#writer = new LineWriter(body.ownerDocument);
  }

  lines(): Element[] {
    this.#readAll(this.#body, this.#isEditor ? 'preserve' : 'collapse');
    // Browsers copy a line break behind the last paragraph.
    return this.#writer.finish({ keepsBlankEnd: this.#isEditor });
  }

  #readAll(parent: Node, space: WhiteSpace): void {
    const [style, outer] = [styleOf(parent), styleOf(parent.parentElement)];
    const display = BLOCK_STYLE.exec(style)?.[1];
    const hasLines = display === 'grid' || (display === 'flex' && COLUMN_STYLE.test(style));
    const isInLine = space !== 'preserve' && LINE_STYLE.test(outer) && !COLUMN_STYLE.test(outer);
    const isBlock = display !== undefined && !isInLine;
    if (isBlock) this.#writer.endLine();
    for (const node of parent.childNodes) {
      if (hasLines && node instanceof Text && !node.data.trim()) continue;
      this.#read(node, space);
      if (hasLines) this.#writer.endLine();
      // Code has its own blanks.
      else if (display === 'flex' && space !== 'preserve' && node.nextSibling) this.#writer.addCollapsed(' ');
    }
    if (isBlock) this.#writer.endLine();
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

    if (element.matches(OWN_NODES)) this.#writer.place(element.cloneNode(true));
    else if (tag === 'br') this.#writer.breakLine();
    else if (tag === 'img') this.#readPicture(element);
    else if (tag === 'a') this.#readLink(element, space);
    else if (tag === 'tr') this.#readRow(element, space);
    else if (WORD_LEVEL.test(style)) this.#readWordItem(element, style, space);
    else if (SPACED.has(tag) || BLOCKS.has(tag)) this.#readBlock(element, style, space);
    else if (SLIDE_MARK.test(style)) this.#writer.addMark(markWrittenIn(element));
    else this.#readAll(element, space);
  }

  #readBlock(element: HTMLElement, style: string, space: WhiteSpace): void {
    const { localName: tag, parentElement } = element;
    const isInList = /^(?:li|ol|ul|menu)$/.test(parentElement?.localName ?? '');
    const isLineOfItem = isInList && (isList(element) || parentElement?.firstElementChild === element);
    const isSpaced = SPACED.has(tag) && !isLineOfItem && !hasNoMargin(style) && !(this.#isTight && tag === 'p');
    this.#wordMarks = [];
    this.#writer.endLine();
    this.#writer.isSpaced ||= isSpaced;
    if (isList(element)) this.#readList(element, space);
    else if (tag === 'hr') this.#writer.add('---');
    else if (tag === 'blockquote') this.#writer.within('> ', '> ', () => this.#readAll(element, space));
    else this.#readAll(element, space);
    if (this.#isEditor && tag === 'p' && !element.hasChildNodes()) this.#writer.openLine();
    this.#writer.endLine();
    this.#writer.isSpaced ||= isSpaced;
  }

  #readList(list: Element, space: WhiteSpace): void {
    const marks = marksOf(list);
    // Only below an item that was copied with it is a list moved in.
    let width = 0;
    for (const child of list.childNodes) {
      const mark = child instanceof Element && !beginsWithList(child) ? marks.get(child) : undefined;
      if (mark === undefined) {
        // Some nest a list in the list itself, behind the item that it belongs to, or in an item of its own.
        this.#writer.within('', ' '.repeat(width), () => this.#read(child, space));
        continue;
      }
      width = mark.replace(/\[.\] $/, '').length;
      this.#writer.within(mark, ' '.repeat(width), () => {
        this.#readAll(child, space);
        this.#writer.openMarkedLine();
      });
    }
  }

  #readWordItem(element: HTMLElement, style: string, space: WhiteSpace): void {
    const written = [...element.querySelectorAll('[style]')].find((each) =>
      WORD_MARK.test(each.getAttribute('style') ?? ''),
    );
    const mark = markWrittenIn(written);
    written?.remove();
    this.#writer.endLine();
    if (this.#wordMarks.length > 0) this.#writer.isSpaced = false;
    const outer = this.#wordMarks.slice(0, Number(WORD_LEVEL.exec(style)?.[1]) - 1);
    this.#wordMarks = [...outer, mark];
    const indent = ' '.repeat(outer.join('').length);
    this.#writer.within(indent + mark, indent + ' '.repeat(mark.length), () => this.#readAll(element, space));
  }

  #readRow(row: Element, space: WhiteSpace): void {
    this.#writer.writeRow([...row.children], (cell) => this.#readAll(cell, whiteSpaceOf(cell, space)));
  }

  /** What only shows its address is text, and so is what a message showed as a link without its being one. */
  #readLink(link: HTMLElement, space: WhiteSpace): void {
    const address = link.getAttribute('href') ?? '';
    // The chat draws an indented line of code as it was typed, with the signs of each link.
    const isInCode = space === 'preserve' && !this.#isEditor && this.#writer.isMovedIn;
    const isText = isInCode || showsItsAddress(link.textContent.trim(), address, link.nextSibling?.textContent ?? '');
    const read = () => this.#readAll(link, space);
    if (isSafeUrl(address) && !isText && link.dataset.zunoAutolink !== 'true') this.#writer.writeLink(address, read);
    else read();
  }

  #readPicture(picture: Element): void {
    const text = picture.getAttribute('alt') ?? '';
    if (picture.classList.contains('vz-emoji') || EMOJI.test(text)) this.#writer.add(text);
  }

  #readText(text: string, space: WhiteSpace): void {
    const lines = space === 'collapse' ? [text] : text.split(/\r\n?|\n/);
    for (const [index, line] of lines.entries()) {
      if (index > 0) this.#writer.breakLine();
      if (space === 'preserve') this.#writer.add(line);
      else this.#writer.addCollapsed(line);
    }
  }
}

/** The item's own text wasn't copied, or it has none. */
function beginsWithList(item: Element): boolean {
  const first = [...item.childNodes].find((node) => node instanceof Element || node.textContent?.trim());
  return first instanceof Element && (isList(first) || beginsWithList(first));
}

const styleOf = (node: Node | null) => (node instanceof Element && node.getAttribute('style')) || '';

function markWrittenIn(element?: Element): string {
  const typed = element?.textContent.trim() ?? '';
  return WORD_BULLET.test(typed) ? '- ' : `${typed} `;
}

function hasNoMargin(style: string): boolean {
  const margins = [...style.matchAll(/(?:^|[;\s])margin(?:-top|-bottom|-block(?:-start|-end)?)?:\s*([^;]+)/g)];
  const lengths = margins.flatMap(([, value = '']) => {
    const [top = '', , bottom = top] = value.split(/\s+/);
    return [top, bottom];
  });
  return lengths.length > 0 && lengths.every((length) => Number.parseFloat(length) < 0.01);
}
