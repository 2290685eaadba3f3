import { type CellObject, read, utils, type WorkSheet } from '@e965/xlsx';
import { type Cell, packRow, packTable, TABLE_LIMIT, type Table } from '../table/table';

/** Every binary format has a zero among its first bytes. */
const HEAD_BYTES = 512;

export interface Sheet extends Table {
  name: string;
}

/** The sheets of a workbook or of a file of comma-separated values, each cell as the sheet shows it. */
export function parseWorkbook(bytes: Uint8Array): Sheet[] {
  // Text is decoded here: told a code page, the reader complains that it has no tables for them.
  const isText = !bytes.subarray(0, HEAD_BYTES).includes(0);
  const workbook = read(isText ? new TextDecoder().decode(bytes) : bytes, {
    type: isText ? 'string' : 'array',
    dense: true,
    // In a text file 007 stays 007.
    raw: true,
    // A tiny file may claim a million rows.
    nodim: true,
    cellFormula: false,
    cellHTML: false,
  });
  return workbook.SheetNames.map((name) => ({ name, ...tableOf(workbook.Sheets[name]) }));
}

/** Only filled cells are visited and kept, so the empty rows and columns at the end fall away. */
function tableOf(sheet: WorkSheet | undefined): Table {
  const rows: (CellObject[] | undefined)[] = sheet?.['!data'] ?? [];
  const packed: string[] = [];
  let titles = new Map<number, string>();
  let width = 0;

  for (const [place, row] of Object.entries(rows)) {
    const cells = filledCellsOf(row);
    const [last] = cells.at(-1) ?? [];
    if (last === undefined) continue;
    const index = Number(place);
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
