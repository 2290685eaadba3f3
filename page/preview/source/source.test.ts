/*
 * Checks the text functions behind the source views without drawing anything: indenting JSON,
 * parsing JSON Lines, cutting blocks and colouring lines.
 */
import { expect, it } from 'vitest';
import { cutIntoBlocks } from '@/framework/format/textBlocks';
import { rowAt } from '../table/table';
import { colourLines } from './colourLines';
import { parseJsonl } from './jsonl';
import { indentJson } from './jsonTokens';

it('indents JSON as the platform does, but keeps the numbers that the file holds', () => {
  const value = { a: [1, {}, [], { 'b"\\': 'c: {d}, \\' }], e: null, f: [[true]] };
  expect(indentJson(` ${JSON.stringify(value, null, '\t')}\r\n`)).toBe(JSON.stringify(value, null, 2));
  // Escaped letters come out readable, but the newline and the lone surrogate stay escaped.
  expect(indentJson('["\\u5f20\\u4e09", "e\\u0301\\u0301\\u0301\\n", "\\ud83d"]'.replaceAll(' ', ''))).toBe(
    '[\n  "张三",\n  "e\u0301\u0301\u0301\\n",\n  "\\ud83d"\n]',
  );
  // Parsed and printed again, these would become 9223372036854776000, null and 1.1.
  expect(indentJson('[9223372036854775807,1e999,1.10]')).toBe('[\n  9223372036854775807,\n  1e999,\n  1.10\n]');
});

it.each([
  ['is none', '{"a":1,}'],
  ['would swell beyond all bounds', '['.repeat(5000) + ']'.repeat(5000)],
])('leaves JSON alone that %s', (_, text) => {
  // The second text has 10,000 characters but would take about 50 million once indented, far past
  // its limit of 1,000,000.
  expect(indentJson(text)).toBe(text);
});

it('makes a table of the valid lines, and keeps all in the code', () => {
  const lines = ['{"b":9223372036854775807,"__proto__":[1, {"x":"\\u4e2d"}],"2":null}', '5', '', 'oops', 'null', '{}'];
  const { code, ...table } = parseJsonl(lines.join('\r\n'));
  // Key 2 comes first because objects list integer-like keys before others, and value last because
  // the bare 5 stands on a later line. The blank line isn't counted, which leaves 5.
  expect(table).toMatchObject({ columns: ['2', 'b', '__proto__', 'value'], lineCount: 5, hasTable: true });
  // The lines oops and null make no row, while {} makes an empty one.
  expect(Array.from(table.rowEnds, (_, index) => Object.fromEntries(rowAt(table, index)))).toEqual([
    { 0: '', 1: '9223372036854775807', 2: '[1,{"x":"中"}]' },
    { 3: '5' },
    {},
  ]);
  expect(code.split('\n\n// ---\n\n').slice(1)).toEqual(['5', 'oops', 'null', '{}']);
});

it('draws no pile of marks that the file holds by their numbers', () => {
  const pile = `"e${'\\u0301'.repeat(1000)}"`;
  const table = parseJsonl(`{${pile}:${pile}}`);
  // Of 1001 characters 31 are left, in title and cell alike.
  expect([table.columns[0]?.length, rowAt(table, 0).get(0)?.length]).toEqual([31, 31]);
});

it.each([
  ['bare values', ['1', '"two"', '[3]']],
  ['more keys than any sheet', Array.from({ length: 17_000 }, (_, key) => `{"k${key}":1}`)],
])('counts the records but has no table for %s', (_, lines) => {
  // The second case has 17,000 different keys, over the limit of 16,384 columns.
  const { hasTable, rowEnds } = parseJsonl(lines.join('\n'));
  expect([hasTable, rowEnds.length]).toEqual([false, lines.length]);
});

it.each([
  ['a\nb\nc\n', ['a\nb\n', 'c\n']],
  ['a\n\n\nlast', ['a\n\n', '\nlast']],
  ['a\n1234567890123\nb', ['a\n', '123456', '789012', '3\nb']],
  ['12345😀6', ['12345', '😀6']],
  ['12 345 6789', ['12 ', '345 ', '6789']],
])('cuts %j into blocks', (text, blocks) => {
  // A block holds at most 2 lines and 6 characters. In the fourth text a cut after 6 would split
  // the emoji, so it falls after 5.
  expect(cutIntoBlocks(text, 2, 6).map(({ start, end }) => text.slice(start, end))).toEqual(blocks);
});

it('carries a colour across lines, and knows no colours for an unknown language', () => {
  // The comment is one stretch to the highlighter; each line gets its own part of it with the same
  // class.
  const text = '/* a\nb */ let';
  expect(colourLines({ text, language: 'javascript' })).toEqual([
    [['/* a', 'hljs-comment']],
    [
      ['b */', 'hljs-comment'],
      [' ', ''],
      ['let', 'hljs-keyword'],
    ],
  ]);
  expect(colourLines({ text, language: 'none' })).toEqual([]);
});
