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

export type Cell = [column: number, text: string];

/** The columns of the widest sheet, and the lines of the largest text. A tiny file may name a cell far beyond both. */
export const TABLE_LIMIT = { columns: 16_384, rows: FILE_SIZE_THRESHOLD.CONTENT };

/** More than this fits neither into a cell nor into its tooltip. */
const LONGEST_CELL = 1000;
const SAMPLE_ROWS = 50;
const WIDTH = { min: 64, max: 280, padding: 24, character: 7.5 };
/** From here on characters are about twice as wide. */
const FIRST_WIDE = '\u2e80';
/** Headings are often written in capitals alone. */
const CAPITAL = { pattern: /[A-Z]/, width: 1.3 };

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

export function cellText(value: string | undefined): string {
  return value?.trim() ? value : '-';
}

/** In pixels. Guessed once, so that they stay while the table scrolls, and from both ends, since numbers grow. */
export function columnWidths(table: Table): number[] {
  const lengths = table.columns.map(lengthOf);
  const count = table.rowEnds.length;
  for (let index = 0; index < Math.min(SAMPLE_ROWS, count); index++) {
    const cells = [...rowAt(table, index), ...rowAt(table, count - 1 - index)];
    for (const [column, text] of cells) lengths[column] = Math.max(lengths[column] ?? 0, lengthOf(text));
  }
  return lengths.map((length) =>
    Math.min(WIDTH.max, Math.max(WIDTH.min, Math.ceil(length * WIDTH.character) + WIDTH.padding)),
  );
}

function lengthOf(text: string): number {
  let length = 0;
  for (const character of text.slice(0, WIDTH.max / WIDTH.character)) {
    if (character >= FIRST_WIDE) length += 2;
    else length += CAPITAL.pattern.test(character) ? CAPITAL.width : 1;
  }
  return length;
}
