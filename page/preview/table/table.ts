import { withoutPiles } from '@/imClient/foreignJson';
import { FILE_SIZE_THRESHOLD } from '../sizeRules';

/**
 * Cells are known by their place, since titles may repeat. The rows lie in one text, which leaves a worker in one copy.
 * As arrays they would be built anew one by one on the page's thread, each with room for all its empty cells.
 */
export interface Table {
  columns: string[];
  cells: string;
  /** Where each row ends in `cells`. */
  rowEnds: Uint32Array;
}

/** The index of the row above the first. */
export const TITLES = -1;

export type Cell = [column: number, text: string];

/** The columns of the widest sheet, and the lines of the largest text. A tiny file may name a cell far beyond both. */
export const TABLE_LIMIT = { columns: 16_384, rows: FILE_SIZE_THRESHOLD.CONTENT };

/** More than this fits neither into a cell nor into its tooltip. */
const LONGEST_CELL = 1000;
const LONGEST_COPY = 5 * FILE_SIZE_THRESHOLD.CONTENT;
const SAMPLE_ROWS = 50;
/** The padding leaves room for a fraction of a pixel. */
const WIDTH = { min: 64, max: 280, padding: 21 };
/** From here on characters are about twice as wide as a digit. */
const FIRST_WIDE = '\u2e80';
const NARROW = new Set(" .,:;'|!()[]-/ijltfrI");
const BROAD = new Set('mwMW@%');
/** Even of the narrowest letters no more fit into a column. */
const FITTING = 100;
/** To measure a text in some scripts takes a tenth of a millisecond, so beyond so many columns its length must do. */
const MAX_MEASURED = 1000;

/** A workbook and the numbered letters of JSON bring their texts here as they were written. */
const shown = (text: string) => withoutPiles(text.slice(0, LONGEST_CELL));

export function packRow(cells: Cell[]): string {
  return JSON.stringify(cells.map(([column, text]) => [column, shown(text)]));
}

/** The rows come from `packRow`. An empty one may be a hole. */
export function packTable(titles: string[], rows: string[]): Table {
  const rowEnds = new Uint32Array(rows.length);
  for (let index = 0, end = 0; index < rows.length; index++) {
    end += rows[index]?.length ?? 0;
    rowEnds[index] = end;
  }
  return { columns: titles.map(shown), cells: rows.join(''), rowEnds };
}

export function rowAt({ cells, rowEnds }: Table, index: number): Map<number, string> {
  return new Map(JSON.parse(cells.slice(rowEnds[index - 1], rowEnds[index]) || '[]'));
}

/** As a spreadsheet pastes them. Undefined where a tiny file has cells too far apart for that. */
export function copyRows(table: Table, first: number, last: number): string | undefined {
  let text = '';
  for (let index = first; index <= last; index++) {
    const cells: string[] = [];
    const row = index === TITLES ? table.columns.entries() : rowAt(table, index);
    for (const [column, cell] of row) cells[column] = cell.replace(/[\t\r\n]+/g, ' ');
    text += (index > first ? '\n' : '') + cells.join('\t');
    if (text.length > LONGEST_COPY) return undefined;
  }
  return text;
}

export function cellText(value: string | undefined): string {
  return value?.trim() ? value : '-';
}

/** Set once, so that they stay while the table scrolls, and from both ends, since numbers grow. */
export function columnWidths(table: Table, measure: (text: string) => number): number[] {
  const longest = table.columns.map(() => ({ text: '', length: 0 }));
  const count = table.rowEnds.length;
  for (let index = 0; index < Math.min(SAMPLE_ROWS, count); index++) {
    for (const [column, text] of [...rowAt(table, index), ...rowAt(table, count - 1 - index)]) {
      const length = lengthOf(text);
      if (length > (longest[column]?.length ?? 0)) longest[column] = { text, length };
    }
  }
  const digit = measure('0');
  return table.columns.map((title, column) => {
    const widthOf = (text: string) =>
      column < MAX_MEASURED ? measure(text.slice(0, FITTING)) : lengthOf(text) * digit;
    const widest = Math.max(...[title, longest[column]?.text ?? ''].map(widthOf));
    return Math.min(WIDTH.max, Math.max(WIDTH.min, Math.ceil(widest) + WIDTH.padding));
  });
}

/** In digits. */
function lengthOf(text: string): number {
  let length = 0;
  for (const character of text.slice(0, FITTING)) {
    if (character >= FIRST_WIDE) length += 2;
    else if (NARROW.has(character)) length += 0.5;
    else length += BROAD.has(character) ? 1.5 : 1;
  }
  return length;
}
