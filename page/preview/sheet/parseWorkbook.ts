import { type CellObject, read, SSF, utils, type WorkSheet } from '@e965/xlsx';
import { decodeText } from '../decodeText';
import { type Cell, packRow, packTable, TABLE_LIMIT, type Table } from '../table/table';

/** Every binary format has a zero among its first bytes. */
const HEAD_BYTES = 512;
/** The reader goes by a text's first letters, and takes "TABLE_NAME" or "<date>" for the beginning of another format. */
const GUARD_ROW = 'csv\n';
/** The usual formats follow the country of whoever reads the sheet. The American ones could be read either way round. */
const DATE_FORMATS = new Map([
  ['m/d/yy', 'yyyy/m/d'],
  ['m/d/yy h:mm', 'yyyy/m/d h:mm'],
]);
/** In the order in which they are preferred. */
const SEPARATORS = [',', '\t', ';', '|'];
const SAMPLE_LENGTH = 10_000;

export interface Sheet extends Table {
  name: string;
}

export interface WorkbookFile {
  bytes: Uint8Array;
  /** It holds comma-separated values, whatever they look like. */
  isCsv?: boolean;
}

type TextOfCell = (cell: CellObject) => string;

/** The sheets of a workbook or of a file of comma-separated values, each cell as the sheet shows it. */
export function parseWorkbook({ bytes, isCsv }: WorkbookFile): Sheet[] {
  // Text is decoded here: told a code page, the reader complains that it has no tables for them.
  const isText = !bytes.subarray(0, HEAD_BYTES).includes(0);
  const text = isText ? decodeText(bytes) : '';
  // A first line that names the separator must stay the first.
  const guard = isText && isCsv && !text.startsWith('sep=') ? GUARD_ROW : '';
  const workbook = read(isText ? guard + text : bytes, {
    type: isText ? 'string' : 'array',
    FS: isCsv ? separatorOf(text) : undefined,
    dense: true,
    // In a text file 007 stays 007.
    raw: true,
    cellNF: true,
    // A tiny file may claim a million rows.
    nodim: true,
    cellFormula: false,
    cellHTML: false,
  });
  const date1904 = workbook.Workbook?.WBProps?.date1904;
  const textOf = (cell: CellObject): string => {
    const format = DATE_FORMATS.get(String(cell.z));
    return format && cell.t === 'n' ? SSF.format(format, cell.v, { date1904 }) : utils.format_cell(cell);
  };
  return workbook.SheetNames.map((name) => ({ name, ...tableOf(workbook.Sheets[name], guard ? 1 : 0, textOf) }));
}

/**
 * The one that most lines hold equally often. The reader takes the most frequent one, which tears a column apart whose
 * cells are lists: "1,a;b;c".
 */
function separatorOf(csv: string): string | undefined {
  const lines = csv
    .slice(0, SAMPLE_LENGTH)
    .replace(/"[^"]*"/g, '')
    .split(/[\r\n]+/);
  const candidates = SEPARATORS.flatMap((separator) => {
    const linesByCount = new Map<number, number>();
    for (const line of lines) {
      const count = line.split(separator).length - 1;
      if (count > 0) linesByCount.set(count, (linesByCount.get(count) ?? 0) + 1);
    }
    return [...linesByCount].map(([count, agreeing]) => ({ separator, count, agreeing }));
  });
  return candidates.sort((a, b) => b.agreeing - a.agreeing || b.count - a.count)[0]?.separator;
}

/** Only filled cells are visited and kept, so the empty rows and columns at the end fall away. */
function tableOf(sheet: WorkSheet | undefined, firstRow: number, textOf: TextOfCell): Table {
  const rows: (CellObject[] | undefined)[] = sheet?.['!data'] ?? [];
  const packed: string[] = [];
  let titles = new Map<number, string>();
  let width = 0;

  for (const [place, row] of Object.entries(rows)) {
    const index = Number(place) - firstRow;
    const cells = filledCellsOf(row, textOf);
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

function filledCellsOf(row: CellObject[] | undefined, textOf: TextOfCell): Cell[] {
  return Object.entries(row ?? [])
    .map(([column, cell]): Cell => [Number(column), cell && textOf(cell)])
    .filter(([column, text]) => column >= 0 && text);
}
