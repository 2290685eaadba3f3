/*
 * Checks parseWorkbook on files that are written by the spreadsheet library, altered inside their
 * archive, or spelled out as text. The first tests cover values, encodings and formats as a reader
 * sees them. The later ones cover damaged files and small files that claim huge contents, which
 * must be refused or read without making all those cells.
 */
import { utils, write } from '@e965/xlsx';
import { unzipSync, type Zippable, zipSync } from 'fflate';
import { expect, it, vi } from 'vitest';
import { rowAt } from '../table/table';
import { parseWorkbook } from './parseWorkbook';

/**
 * Rows hold filled cells only, so a blank line between others becomes an empty list, and a gap
 * inside a row can't be seen here.
 */
const sheetsOf = (bytes: Uint8Array, isCsv = false) =>
  parseWorkbook({ bytes, isCsv }).map((sheet) => ({
    name: sheet.name,
    columns: sheet.columns,
    rows: Array.from(sheet.rowEnds, (_, index) => [...rowAt(sheet, index).values()]),
  }));

// In the first case the third title is empty because a data row is wider than the title row. In
// the last, two semicolons stand on both lines but two commas on only one, so the semicolon parts
// the columns. "1,a;b;c" goes the other way: one comma on both lines beats two semicolons on one.
it.each([
  ['Name,Name,\n007,中文,1/2\n,,,,\n,,\n', ['Name', 'Name', ''], [['007', '中文', '1/2']]],
  [',\na,b\n\nc', ['', ''], [['a', 'b'], [], ['c']]],
  ['\ufeff__proto__,b', ['__proto__', 'b'], []],
  [',,\n,,', [], []],
  ['TABLE_NAME\nusers', ['TABLE_NAME'], [['users']]],
  ['<date>;a\r1;2', ['<date>', 'a'], [['1', '2']]],
  ['sep=|\na,b|c', ['a,b', 'c'], []],
  ['id,tags\n1,a;b;c', ['id', 'tags'], [['1', 'a;b;c']]],
  ['a;b;c\n1,5;2,5;x', ['a', 'b', 'c'], [['1,5', '2,5', 'x']]],
])('reads the values %j as they are written', (csv, columns, rows) => {
  expect(sheetsOf(new TextEncoder().encode(csv), true)).toEqual([{ name: 'Sheet1', columns, rows }]);
});

it.each(['xlsx', 'xls', 'xlml', 'csv'] as const)('reads Chinese from %s without a complaint', (bookType) => {
  // No isCsv is passed, even for the CSV file, so the reader must tell each format by its content.
  const bytes = write(utils.book_new(utils.aoa_to_sheet([['名称'], ['中文']])), { type: 'array', bookType });
  const complain = vi.spyOn(console, 'error');
  expect(sheetsOf(new Uint8Array(bytes))).toMatchObject([{ columns: ['名称'], rows: [['中文']] }]);
  expect(complain).not.toHaveBeenCalled();
  complain.mockRestore();
});

it('reads a text in GBK or Windows-1252 too, and one in UTF-8 that a damaged character doesn’t make either', () => {
  const names = [0xd0, 0xd5, 0xc3, 0xfb, 0x2c, 0xb5, 0xe7, 0xbb, 0xb0];
  expect(sheetsOf(new Uint8Array(names), true)).toMatchObject([{ columns: ['姓名', '电话'] }]);
  // Writes each letter as one byte, which works for codes up to 255 only.
  const written = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
  expect(sheetsOf(written('Größe,Müller,café'), true)).toMatchObject([{ columns: ['Größe', 'Müller', 'café'] }]);
  expect(sheetsOf(written('size,T\xd0\xf4,colour'), true)).toMatchObject([{ columns: ['size', 'T恤', 'colour'] }]);
  // Without its first byte, the first character leaves two stray bytes, and each becomes a
  // replacement character. The rest must still be read as UTF-8.
  const damaged = new TextEncoder().encode('姓名,电话').slice(1);
  expect(sheetsOf(damaged, true)).toMatchObject([{ columns: ['\ufffd\ufffd名', '电话'] }]);
});

/** Reads a sheet of one column that holds numbers in these formats, below a title. */
function shownTexts(
  cells: [format: string, value: number][],
  change: (styles: string) => string = String,
  date1904 = false,
) {
  // Whole cell objects instead of plain values, so that each number carries its format.
  const column = cells.map(([z, v]) => [{ t: 'n', v, z }]);
  const book = utils.book_new(utils.aoa_to_sheet([['Title'], ...column]), 'Plan');
  book.Workbook = { WBProps: { date1904 } };
  // The styles are changed after writing, because the test needs format numbers that the writer
  // wouldn't choose itself. By default String hands them back as they are.
  const parts = unzipSync(new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' })));
  const styles = new TextDecoder().decode(parts['xl/styles.xml']);
  const bytes = zipSync({ ...parts, 'xl/styles.xml': new TextEncoder().encode(change(styles)) });
  return sheetsOf(bytes)[0]?.rows.flat();
}

it('shows numbers as their sheet does', () => {
  // The fraction .75 of a day is 18:00, and -1.5 days are -36 hours. The format with 上午/下午 is left
  // to the reader's own text. The last format has 200,000 letters, far over the 255 that
  // cellPrinter accepts, so it too falls back to that text.
  const cells: [format: string, value: number, text: string][] = [
    ['0.0%', 0.125, '12.5%'],
    ['#,##0.00', 13.065, '13.07'],
    ['#,##0.00;[Red](#,##0.00)', -1234.565, '(1,234.57)'],
    ['0\\.0,"万"', 1_234_567, '123.5万'],
    ['[$-804]0.00%', 0.125, '12.50%'],
    ['#,##0.00\\ [$€-407]', 1234.5, '1,234.50 €'],
    ['[Magenta]0 kg" g"', 3, '3 kg g'],
    ['m/d/yy', 45_294.75, '2024/1/3'],
    ['m/d/yy h:mm', 45_294.75, '2024/1/3 18:00'],
    ['dd.mm.yyyy', 45_294.75, '03.01.2024'],
    ['yyyy年m月d日', 45_294.75, '2024年1月3日'],
    ['[$-804]aaaa', 45_294.75, '星期三'],
    ['[$-804]上午/下午h"时"mm"分"', 45_294.75, '下午6时00分'],
    ['[h]:mm', -1.5, '-36:00'],
    ['General', 13.065, '13.065'],
    ['G/通用格式', 13.065, '13.065'],
    // For minutes the formatter would look for its end.
    ['[$'.repeat(100_000), 13.065, '13.065'],
  ];
  expect(shownTexts(cells.map(([format, value]) => [format, value]))).toEqual(cells.map(([, , text]) => text));
});

it('counts the days from 1904 on where a workbook does, but no hours', () => {
  // 43,832 and the 1,462 days between the two calendars make 45,294, which is 2024-01-03. A
  // duration gets no such days: 1.5 stays 36 hours.
  const cells: [string, number][] = [
    ['yyyy-mm-dd', 43_832],
    ['m/d/yy', 43_832],
    ['[h]:mm', 1.5],
  ];
  expect(shownTexts(cells, String, true)).toEqual(['2024-01-03', '2024/1/3', '36:00']);
});

it('shows the first date like the others where its format is known by a number only', () => {
  // Two cells, because only the first of them arrives without its format. Its format is then found
  // by comparing the reader's text with what the known date formats would give.
  const cells: [string, number][] = [
    ['m/d/yy', 45_294],
    ['m/d/yy', 45_295],
  ];
  const numbered = (styles: string) => styles.replaceAll('numFmtId="14"', 'numFmtId="31"');
  expect(shownTexts(cells, numbered)).toEqual(['2024/1/3', '2024/1/4']);
});

it.each(['<Row ss:Index="60000000"><Cell>', '<Row><Cell ss:Index="20000">'])(
  'refuses a cell as far out as %s',
  (cell) => {
    const table = `<Table>${cell}<Data ss:Type="Number">1</Data></Cell></Row></Table>`;
    const xml = `<?xml version="1.0"?><Workbook><Worksheet ss:Name="Far">${table}</Worksheet></Workbook>`;
    // The reader gets through these files, and tableOf refuses the cell because its row or column
    // lies beyond TABLE_LIMIT.
    expect(() => parseWorkbook({ bytes: new TextEncoder().encode(xml) })).toThrow(RangeError);
  },
);

it.each(['Y1000000000;X1', 'Y1;X1000000000'])(
  'refuses one in a sheet of lines at %s, and reads a nearer one',
  (place) => {
    // FAR_LINE looks for seven digits in a row after ";Y" or ";X", before the reader starts. The
    // title "Year 2024" has a Y too, but no semicolon before it, so the nearer cell is still read.
    const sheetWith = (cell: string) => new TextEncoder().encode(`ID;PWXL;N;E\nC;Y1;X1;K"Year 2024"\nC;${cell};K1\nE`);
    expect(() => parseWorkbook({ bytes: sheetWith(place) })).toThrow(RangeError);
    expect(sheetsOf(sheetWith('Y2;X1'))).toMatchObject([{ columns: ['Year 2024'], rows: [['1']] }]);
  },
);

/** A workbook of two sheets with the first one's part in the archive changed. */
function withFirstSheet(change: (parts: Zippable, path: string) => void): Uint8Array {
  const book = utils.book_new(utils.aoa_to_sheet([['Name'], ['Ann']]), 'One');
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Name'], ['Bo']]), 'Two');
  const parts: Zippable = unzipSync(new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' })));
  // The path belongs to the sheet named "One"; "Two" stays as written and shows whether the rest
  // can still be read.
  change(parts, 'xl/worksheets/sheet1.xml');
  return zipSync(parts);
}

it('tells a sheet that it can’t read from an empty one', () => {
  // The workbook's list still names the sheet, so it must appear in the result although its part
  // is gone.
  const sheets = parseWorkbook({ bytes: withFirstSheet((parts, path) => delete parts[path]) });
  expect(sheets.map(({ name, isUnreadable }) => [name, isUnreadable])).toEqual([
    ['One', true],
    ['Two', false],
  ]);
});

it('cuts a name that would fill the window', () => {
  const bytes = withFirstSheet((parts) => {
    const workbook = new TextDecoder().decode(parts['xl/workbook.xml'] as Uint8Array);
    // 3,000 letters, of which LONGEST_NAME leaves 100.
    const written = workbook.replace('name="One"', `name="${'One'.repeat(1000)}"`);
    parts['xl/workbook.xml'] = new TextEncoder().encode(written);
  });
  expect(parseWorkbook({ bytes }).map(({ name }) => name.length)).toEqual([100, 3]);
});

it('gives up a workbook that unpacks or adds up to more than fits, but not for its pictures', () => {
  const limit = 100_000;
  const much = new Uint8Array(limit);
  // The part alone fills the whole limit, and the other parts of the archive push the sum over it.
  const bomb = withFirstSheet((parts, path) => Object.assign(parts, { [path]: much }));
  const repeated = utils.book_new(utils.aoa_to_sheet(Array(200).fill(['x'.repeat(1000)])));
  // With bookSST the text is stored once and shared by 200 cells, so the file unpacks to little.
  // The sum of cell texts passes 100,000 at the 101st cell.
  const echo = new Uint8Array(write(repeated, { type: 'array', bookType: 'xlsx', bookSST: true }));
  for (const bytes of [bomb, echo]) expect(() => parseWorkbook({ bytes }, limit)).toThrow(RangeError);
  // Pictures are dropped before anything is unpacked, so the same bytes don't count here.
  const illustrated = withFirstSheet((parts) => Object.assign(parts, { 'xl/media/image1.bmp': much }));
  expect(parseWorkbook({ bytes: illustrated }, limit)).toHaveLength(2);
});

it('makes no cells of what a few letters say of billions', () => {
  // 16,384 columns by 1,048,576 rows, about 17 billion cells.
  const whole = 'A1:XFD1048576';
  const linked = withFirstSheet((parts, path) => {
    const sheet = new TextDecoder().decode(parts[path] as Uint8Array);
    const links = `<hyperlinks><hyperlink ref="${whole}" location="a"/></hyperlinks>`;
    // The title holds the word "hyperlink " as well. withoutLinks may change it only right after
    // the start of a tag, so the title must come out whole.
    const written = sheet.replace('</sheetData>', `</sheetData>${links}`).replace('Name', 'A hyperlink here');
    parts[path] = new TextEncoder().encode(written);
  });
  expect(parseWorkbook({ bytes: linked }).map(({ columns }) => columns)).toEqual([['A hyperlink here'], ['Name']]);
  const cell = '<table:table-cell table:number-columns-repeated="16384"><text:p>x</text:p></table:table-cell>';
  const repeated = `<table:table-row table:number-rows-repeated="1048576">${cell}</table:table-row>`;
  const foreign = `<office:document><table:table table:name="a">${repeated}</table:table></office:document>`;
  // The office:document tag alone has the text refused before the reader could repeat the cell.
  expect(() => parseWorkbook({ bytes: new TextEncoder().encode(foreign) })).toThrow();
});
