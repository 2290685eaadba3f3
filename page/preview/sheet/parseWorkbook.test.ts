import { utils, write } from '@e965/xlsx';
import { unzipSync, type Zippable, zipSync } from 'fflate';
import { expect, it, vi } from 'vitest';
import { rowAt } from '../table/table';
import { parseWorkbook } from './parseWorkbook';

const sheetsOf = (bytes: Uint8Array, isCsv = false) =>
  parseWorkbook({ bytes, isCsv }).map((sheet) => ({
    name: sheet.name,
    columns: sheet.columns,
    rows: Array.from(sheet.rowEnds, (_, index) => [...rowAt(sheet, index).values()]),
  }));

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
  const bytes = write(utils.book_new(utils.aoa_to_sheet([['名称'], ['中文']])), { type: 'array', bookType });
  const complain = vi.spyOn(console, 'error');
  expect(sheetsOf(new Uint8Array(bytes))).toMatchObject([{ columns: ['名称'], rows: [['中文']] }]);
  expect(complain).not.toHaveBeenCalled();
  complain.mockRestore();
});

it('reads a text in GBK too, and one in UTF-8 that a damaged character doesn’t make GBK', () => {
  const names = [0xd0, 0xd5, 0xc3, 0xfb, 0x2c, 0xb5, 0xe7, 0xbb, 0xb0];
  expect(sheetsOf(new Uint8Array(names), true)).toMatchObject([{ columns: ['姓名', '电话'] }]);
  const damaged = new TextEncoder().encode('姓名,电话').slice(1);
  expect(sheetsOf(damaged, true)).toMatchObject([{ columns: ['\ufffd\ufffd名', '电话'] }]);
});

it('shows cells as their sheet does', () => {
  const A3 = { t: 'n', v: 45_294.75, z: 'm/d/yy h:mm' };
  const sheet = { '!ref': 'A1:C3', A1: { t: 's', v: 'Share' }, A2: { t: 'n', v: 0.125, z: '0.0%' }, A3 };
  const bytes = write(utils.book_new(sheet, 'Plan'), { type: 'array', bookType: 'xlsx' });
  expect(sheetsOf(new Uint8Array(bytes))).toEqual([
    { name: 'Plan', columns: ['Share'], rows: [['12.5%'], ['2024/1/3 18:00']] },
  ]);
});

it.each(['<Row ss:Index="60000000"><Cell>', '<Row><Cell ss:Index="20000">'])(
  'refuses a cell as far out as %s',
  (cell) => {
    const table = `<Table>${cell}<Data ss:Type="Number">1</Data></Cell></Row></Table>`;
    const xml = `<?xml version="1.0"?><Workbook><Worksheet ss:Name="Far">${table}</Worksheet></Workbook>`;
    expect(() => parseWorkbook({ bytes: new TextEncoder().encode(xml) })).toThrow(RangeError);
  },
);

it.each(['Y1000000000;X1', 'Y1;X1000000000'])(
  'refuses one in a sheet of lines at %s, and reads a nearer one',
  (place) => {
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
  change(parts, 'xl/worksheets/sheet1.xml');
  return zipSync(parts);
}

it('tells a sheet that it can’t read from an empty one', () => {
  const sheets = parseWorkbook({ bytes: withFirstSheet((parts, path) => delete parts[path]) });
  expect(sheets.map(({ name, isUnreadable }) => [name, isUnreadable])).toEqual([
    ['One', true],
    ['Two', false],
  ]);
});

it('gives up a workbook that unpacks or adds up to more than fits, but not for its pictures', () => {
  const limit = 100_000;
  const much = new Uint8Array(limit);
  const bomb = withFirstSheet((parts, path) => Object.assign(parts, { [path]: much }));
  const repeated = utils.book_new(utils.aoa_to_sheet(Array(200).fill(['x'.repeat(1000)])));
  const echo = new Uint8Array(write(repeated, { type: 'array', bookType: 'xlsx', bookSST: true }));
  for (const bytes of [bomb, echo]) expect(() => parseWorkbook({ bytes }, limit)).toThrow(RangeError);
  const illustrated = withFirstSheet((parts) => Object.assign(parts, { 'xl/media/image1.bmp': much }));
  expect(parseWorkbook({ bytes: illustrated }, limit)).toHaveLength(2);
});

it('makes no cells of what a few letters say of billions', () => {
  const whole = 'A1:XFD1048576';
  const linked = withFirstSheet((parts, path) => {
    const sheet = new TextDecoder().decode(parts[path] as Uint8Array);
    const links = `<hyperlinks><hyperlink ref="${whole}" location="a"/></hyperlinks>`;
    const written = sheet.replace('</sheetData>', `</sheetData>${links}`).replace('Name', 'A hyperlink here');
    parts[path] = new TextEncoder().encode(written);
  });
  expect(parseWorkbook({ bytes: linked }).map(({ columns }) => columns)).toEqual([['A hyperlink here'], ['Name']]);
  const cell = '<table:table-cell table:number-columns-repeated="16384"><text:p>x</text:p></table:table-cell>';
  const repeated = `<table:table-row table:number-rows-repeated="1048576">${cell}</table:table-row>`;
  const foreign = `<office:document><table:table table:name="a">${repeated}</table:table></office:document>`;
  expect(() => parseWorkbook({ bytes: new TextEncoder().encode(foreign) })).toThrow();
});
