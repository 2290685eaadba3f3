import { type CellObject, read, type WorkSheet } from '@e965/xlsx';
import { zipSync } from 'fflate';
import { inflateCapped, readZipDirectory } from '@/framework/format/zipArchive';
import { decodeText } from '../decodeText';
import { type Cell, packRow, packTable, TABLE_LIMIT, type Table } from '../table/table';
import { cellPrinter } from './cellPrinter';

/** Every binary format has a zero among its first bytes. */
const HEAD_BYTES = 512;
/** The reader goes by a text's first letters, and takes "TABLE_NAME" or "<date>" for the beginning of another format. */
const GUARD_ROW = 'csv\n';
/** In the order in which they are preferred. */
const SEPARATORS = [',', '\t', ';', '|'];
const SAMPLE_LENGTH = 10_000;

/** Of all that a workbook unpacks to, and of the texts in its cells. In memory they take about ten times as much. */
const MAX_SIZE = 64 * 1024 ** 2;
const MAX_PARTS = 10_000;
/** Of a damaged workbook the reader takes millions of letters for a sheet's name. */
const LONGEST_NAME = 100;
/** Parts without cells: pictures, whole documents and the like. */
const UNREAD_PART = /(?:^|\/)(?:media|embeddings|drawings|printerSettings|Pictures|Thumbnails)\//;
/** By these the reader knows workbooks of other programs, in which a few letters fill billions of cells. */
const OTHER_PROGRAM = /^(?:META-INF|Index)[\\/]|^objectdata\.xml$/i;
const OTHER_PROGRAM_TEXT = /<(?:[\w.-]+:)?(?:document|uof)[\s>]/i;
/** In a sheet that is written line by line, the reader makes all that lies before the row or column that a line names. */
const FAR_LINE = /^ID[\s\S]*?;[WXY][ \d]*\d{7}/;
const LINK = new TextEncoder().encode('hyperlink ');
const LETTER_H = 0x68;
const TAG_START = 0x3c;

export interface Sheet extends Table {
  name: string;
  /** The workbook names it, but its part is missing or damaged. */
  isUnreadable: boolean;
}

export interface WorkbookFile {
  bytes: Uint8Array;
  /** It holds comma-separated values, whatever they look like. */
  isCsv?: boolean;
}

type TextOfCell = (cell: CellObject) => string;

/** The sheets of a workbook or of a file of comma-separated values, each cell as the sheet shows it. */
export function parseWorkbook({ bytes, isCsv }: WorkbookFile, maxSize = MAX_SIZE): Sheet[] {
  // Text is decoded here: told a code page, the reader complains that it has no tables for them.
  const isText = !bytes.subarray(0, HEAD_BYTES).includes(0);
  const text = isText ? decodeText(bytes) : '';
  if (!isCsv && OTHER_PROGRAM_TEXT.test(text)) throw new Error();
  if (!isCsv && FAR_LINE.test(text)) throw new RangeError();
  // A first line that names the separator must stay the first.
  const guard = isText && isCsv && !text.startsWith('sep=') ? GUARD_ROW : '';
  const workbook = read(isText ? guard + text : repack(bytes, maxSize), {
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
  const print = cellPrinter(workbook.Workbook?.WBProps?.date1904);
  let size = 0;
  const textOf = (cell: CellObject): string => {
    const text = print(cell);
    // Thousands of cells may share one long text.
    size += text.length;
    if (size > maxSize) throw new RangeError();
    return text;
  };
  return workbook.SheetNames.map((name) => ({
    name: name.slice(0, LONGEST_NAME),
    isUnreadable: !workbook.Sheets[name],
    ...tableOf(workbook.Sheets[name], guard ? 1 : 0, textOf),
  }));
}

/** The reader unpacks whatever an archive holds, so it gets one in which all lies unpacked. */
function repack(bytes: Uint8Array, room: number): Uint8Array {
  const isArchive = bytes[0] === 0x50 && bytes[1] === 0x4b;
  if (!isArchive) return bytes;
  const parts = readZipDirectory(bytes, MAX_PARTS).filter(
    ({ path }) => !UNREAD_PART.test(path) && !OTHER_PROGRAM.test(path),
  );
  const unpacked = parts.map((part) => {
    const content = inflateCapped(bytes, part, room);
    if (!content) throw new RangeError();
    room -= content.length;
    withoutLinks(content);
    return [part.path, content];
  });
  return zipSync(Object.fromEntries(unpacked), { level: 0 });
}

/** The reader makes a cell of each that a link covers, which can be all of a sheet. The table shows no links. */
function withoutLinks(part: Uint8Array): void {
  for (let at = part.indexOf(LETTER_H); at >= 0; at = part.indexOf(LETTER_H, at + 1)) {
    if (!LINK.every((byte, place) => part[at + place] === byte)) continue;
    let start = at;
    while (/[\w:]/.test(String.fromCharCode(part[start - 1] ?? 0))) start--;
    // Elsewhere it is a word of a text.
    if (part[start - 1] === TAG_START) part[at] = LETTER_H + 1;
  }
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
