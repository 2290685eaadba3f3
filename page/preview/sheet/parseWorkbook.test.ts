import { utils, write } from '@e965/xlsx';
import { expect, it } from 'vitest';
import { parseWorkbook } from './parseWorkbook';

it.each([
  ['Name,Name,\n007,中文,1/2\n,,,,\n,,\n', ['Name', 'Name', ''], [['007', '中文', '1/2']]],
  [',\na,b\n\nc', ['', ''], [['a', 'b'], undefined, ['c']]],
  ['\ufeff__proto__,b', ['__proto__', 'b'], []],
  [',,\n,,', [], []],
])('reads the values %j as they are written', (csv, columns, rows) => {
  expect(parseWorkbook(new TextEncoder().encode(csv))).toEqual([{ name: 'Sheet1', columns, rows }]);
});

it('shows cells as their sheet does', () => {
  const sheet = { '!ref': 'A1:C3', A1: { t: 's', v: 'Share' }, A2: { t: 'n', v: 0.125, z: '0.0%' } };
  const bytes = write(utils.book_new(sheet, 'Plan'), { type: 'array', bookType: 'xlsx' });
  expect(parseWorkbook(new Uint8Array(bytes))).toEqual([{ name: 'Plan', columns: ['Share'], rows: [['12.5%']] }]);
});
