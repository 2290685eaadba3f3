/*
 * Runs `readFrontMatter` on small heads and compares the fields and the body that come out. The
 * table puts one way of writing a value between two plain fields, so a value that ends too early
 * or too late shows up in its neighbours. The last test covers nesting, Windows line ends and what
 * is left of the text.
 */
import { expect, it } from 'vitest';
import { readFrontMatter } from './frontMatter';

/**
 * Adds the fences and drops `isNested`, which the last test checks.
 */
const read = (...lines: string[]) =>
  readFrontMatter(`---\n${lines.join('\n')}\n---\nBody`).fields.map(({ key, value }) => [key, value]);

it.each<[string, string[], string | string[]]>([
  [
    'a folded text',
    ['>- # folded', '  Reads tables', '  and: charts.', '', '  # Also', '  maps.'],
    'Reads tables and: charts.\n# Also maps.',
  ],
  [
    'a text with its line breaks',
    ['|', '  Use for:', '    - tables', '', '  name: not this'],
    'Use for:\n  - tables\n\nname: not this',
  ],
  ['an unquoted text over several lines', ['Reads tables', '  and: charts'], 'Reads tables and: charts'],
  ['a text below its key', ['', '  Reads tables', '  and charts'], 'Reads tables and charts'],
  ['a colon, which YAML forbids there', ['Use when: asked'], 'Use when: asked'],
  ['an address below its key', ['', '  https://a.test/b'], 'https://a.test/b'],
  ['a remark', ['C# # and more'], 'C#'],
  ['a quoted text', ['"a \\"b\\": # \\u4e2d\\U0001F600\\n', '  c" # d'], 'a "b": # 中😀\n c'],
  ['a broken quoted text', ['"中\\', '  文"'], '中文'],
  ['a text in single quotes', ["'it''s [a]'"], "it's [a]"],
  ['a quote within a text', ['"a" or "b"'], '"a" or "b"'],
  ['a list in brackets', ['[a, "b, c", \'d\'] # e'], ['a', 'b, c', 'd']],
  ['a list in brackets over several lines', ['[', '  a,', '  b', ']'], ['a', 'b']],
  ['brackets that are no list', ['[file] [options]'], '[file] [options]'],
  ['a list of lines', ['# two', '  - a # b', '', '  # c', '  - "d: e"'], ['a', 'd: e']],
  ['a list that isn’t indented', ['', '- a: b', '  c: d', '- e'], ['a: b c: d', 'e']],
])('reads %s', (_, [first = '', ...more], value) => {
  // The first string stands on the key's own line, the others follow with their indentation as
  // written. `name: demo` at depth 0 must end the value, whereas the indented `name: not this`
  // above must stay within it.
  expect(read('version: 1', `key: ${first}`, ...more, 'name: demo')).toEqual([
    ['version', '1'],
    ['key', value],
    ['name', 'demo'],
  ]);
});

it('tells what is nested from what the skill is', () => {
  const { fields, body } = readFrontMatter(
    '\uFEFF---\r\nmetadata:\r\n  name: inner\r\nname:demo\r\ntags: []\r\n---\r\n\r\nBody',
  );
  // `metadata` has no value of its own and `tags` has an empty list, so neither is returned.
  // `name:demo` counts although no space follows the colon.
  expect(fields).toEqual([
    { key: 'name', value: 'inner', isNested: true },
    { key: 'name', value: 'demo', isNested: false },
  ]);
  expect(body).toBe('Body');
});
