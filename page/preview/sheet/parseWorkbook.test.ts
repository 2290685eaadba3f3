import { utils, write } from '@e965/xlsx';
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
