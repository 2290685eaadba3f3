/*
 * Pins down which texts are too costly to parse: the first table holds texts whose cost outgrows
 * their length, the second long but ordinary ones that must stay within every limit.
 */
import { expect, it } from 'vitest';
import { isTooCostlyToParse } from './parseCost';

// The marks without partners form one paragraph of 1500 lines with two marks each: 3000 squared
// exceeds the 2000 squared steps allowed, though 3000 marks are well below the total of 8000.
it.each([
  ['a deep nesting', `${'> - 1. '.repeat(7)}a`],
  ['many nestings', `${'> - '.repeat(9)}a\n\n`.repeat(200)],
  ['many lines', 'a\n=\n'.repeat(2000)],
  ['many blocks of code behind words', 'a```\nb```'.repeat(1000)],
  ['marks without partners', '*a_ \n'.repeat(1500)],
  ['many marks, in small paragraphs', `${'*a* '.repeat(10)}\n\n`.repeat(500)],
  ['much code in a sentence', '`a` b '.repeat(5000)],
  ['comments without ends', 'a<!--'.repeat(1000)],
  ['link titles without ends', `${'[a](b ('.repeat(300)}${'c'.repeat(40_000)}`],
  ['a wide head over short rows', `${'|a'.repeat(100)}\n${'|-'.repeat(100)}\n${'a\n'.repeat(100)}`],
  ['an endless row', `a|b\n-|-\n${'|a'.repeat(10_000)}`],
  ['code without an end', '\\``a '.repeat(1000)],
  ['images inside images', `${'!['.repeat(500)}a${'](x)'.repeat(500)}`],
  ['addresses inside an address', 'www.a_'.repeat(1000)],
  ['words after an open bracket', `[${'h^'.repeat(24_000)}`],
  ['an address of dots', `https://a.io/${'.'.repeat(5000)}a`],
])('%s: too costly', (_, text) => {
  expect(isTooCostlyToParse(text)).toBe(true);
});

// The program comes close: two brackets on each of 900 lines make 1800 squared, 3.24 of 4 million
// steps. Its underscores stand inside words and are not counted.
it.each([
  ['report', 'Some **prose** (and an aside) with a [link](https://a.io/x?y=1).\n\n'.repeat(600)],
  ['list', '- **Done**: a task\n  - see [it](https://a.io)\n'.repeat(250)],
  ['table', `|a|b|c|d|\n|-|-|-|-|\n${'|**one**|two|three|four|\n'.repeat(400)}`],
  ['array', `[${'12, '.repeat(5000)}12]`],
  ['manual', '- Run ```npm i``` first:\n  ```sh\n  npm start\n  ```\n'.repeat(300)],
  ['program', `\`\`\`py\n${'        row_count = max_of(old_rows[0])\n'.repeat(900)}\`\`\``],
])('a long %s is still read', (_, text) => {
  expect(isTooCostlyToParse(text)).toBe(false);
});
