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

it('shows cells as their sheet does', () => {
  const sheet = { '!ref': 'A1:C3', A1: { t: 's', v: 'Share' }, A2: { t: 'n', v: 0.125, z: '0.0%' } };
  const bytes = write(utils.book_new(sheet, 'Plan'), { type: 'array', bookType: 'xlsx' });
  expect(sheetsOf(new Uint8Array(bytes))).toEqual([{ name: 'Plan', columns: ['Share'], rows: [['12.5%']] }]);
});

it.each(['<Row ss:Index="60000000"><Cell>', '<Row><Cell ss:Index="20000">'])(
  'refuses a cell as far out as %s',
  (cell) => {
    const table = `<Table>${cell}<Data ss:Type="Number">1</Data></Cell></Row></Table>`;
    const xml = `<?xml version="1.0"?><Workbook><Worksheet ss:Name="Far">${table}</Worksheet></Workbook>`;
    expect(() => parseWorkbook({ bytes: new TextEncoder().encode(xml) })).toThrow(RangeError);
  },
);
