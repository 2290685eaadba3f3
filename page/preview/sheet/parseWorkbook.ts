import { type CellObject, read, utils, type WorkSheet } from '@e965/xlsx';
import { type Cell, packRow, packTable, TABLE_LIMIT, type Table } from '../table/table';

/** Every binary format has a zero among its first bytes. */
const HEAD_BYTES = 512;
/** The reader goes by a text's first letters, and takes "TABLE_NAME" or "<date>" for the beginning of another format. */
const GUARD_ROW = 'csv\n';

export interface Sheet extends Table {
  name: string;
}

export interface WorkbookFile {
  bytes: Uint8Array;
  /** It holds comma-separated values, whatever they look like. */
  isCsv?: boolean;
}

/** The sheets of a workbook or of a file of comma-separated values, each cell as the sheet shows it. */
export function parseWorkbook({ bytes, isCsv }: WorkbookFile): Sheet[] {
  // Text is decoded here: told a code page, the reader complains that it has no tables for them.
  const isText = !bytes.subarray(0, HEAD_BYTES).includes(0);
  const text = isText ? new TextDecoder().decode(bytes) : '';
  // A first line that names the separator must stay the first.
  const guard = isText && isCsv && !text.startsWith('sep=') ? GUARD_ROW : '';
  const workbook = read(isText ? guard + text : bytes, {
    type: isText ? 'string' : 'array',
    dense: true,
    // In a text file 007 stays 007.
    raw: true,
    // A tiny file may claim a million rows.
    nodim: true,
    cellFormula: false,
    cellHTML: false,
  });
  return workbook.SheetNames.map((name) => ({ name, ...tableOf(workbook.Sheets[name], guard ? 1 : 0) }));
}

/** Only filled cells are visited and kept, so the empty rows and columns at the end fall away. */
function tableOf(sheet: WorkSheet | undefined, firstRow: number): Table {
  const rows: (CellObject[] | undefined)[] = sheet?.['!data'] ?? [];
  const packed: string[] = [];
  let titles = new Map<number, string>();
  let width = 0;

  for (const [place, row] of Object.entries(rows)) {
    const index = Number(place) - firstRow;
    const cells = filledCellsOf(row);
    const [last] = cells.at(-1) ?? [];
    if (last === undefined || index === -1) continue;
    // Without a message, so that the view says it in the reader's language.
    if (index > TABLE_LIMIT.rows || last >= TABLE_LIMIT.columns) throw new RangeError();
    width = Math.max(width, last + 1);
    if (index === 0) titles = new Map(cells);
    else if (index > 0) packed[index - 1] = packRow(cells);
  }

  const columns = Array.from({ length: width }, (_, column) => titles.get(column) ?? '');
  return packTable(columns, packed);
}

function filledCellsOf(row: CellObject[] | undefined): Cell[] {
  return Object.entries(row ?? [])
    .map(([column, cell]): Cell => [Number(column), cell && utils.format_cell(cell)])
    .filter(([column, text]) => column >= 0 && text);
}
