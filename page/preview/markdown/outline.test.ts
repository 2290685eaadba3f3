/*
 * Checks how a document is cut into sections, from the ids and labels of its headings to the
 * formulas and definitions in its text. The cases are small documents written out with the exact
 * result, and they need neither a browser nor the Markdown parser.
 */
import { expect, it } from 'vitest';
import { normalizeFormulas } from './formulas';
import { cutIntoSections, hasOutline, labelOf } from './outline';

/**
 * Text ahead of the first heading makes a section without an item, which is dropped here.
 */
const itemsOf = (text: string) => cutIntoSections(text).flatMap(({ item }) => item ?? []);

// The number at the end of an id counts the headings from 0, so equal titles still differ, and a
// title without usable characters becomes "heading". The second row has none that count: wrong
// level, no space, indented or without a title.
it.each([
  ['## Hello World!\r\n### 你好 世界\r## ?!', ['hello-world-0', '你好-世界-1', 'heading-2']],
  ['# a\n##b\n#### c\n ## d\n##  ', []],
  ['```\n## a\n```\n## b\n```sh\n## c', ['b-0']],
  ['````\n```\n## a\n````\n~~~\n## b\n~~~\n```inline``` and $$x$$\n## c', ['c-0']],
  ['- ```\n  code\n  ```\n## a', ['a-0']],
  ['$$\\begin{aligned}\r\na\r\n\\end{aligned}$$\r\n## b\r\n$$ dear\r\n## c', ['b-0', 'c-1']],
])('finds the headings of %j', (text, ids) => {
  expect(itemsOf(text).map(({ id }) => id)).toEqual(ids);
});

// Dollars around several lines get lines of their own, indented as far as the list item's text.
// Those of prices are escaped, while code and closed formulas stay as they are.
it.each([
  ['- $$a\n  +b$$\n- c', '- $$\n  a\n  +b\n  $$\n- c'],
  ['```\n$$a\nb$$\n```\n$$$ dear', '```\n$$a\nb$$\n```\n\\$\\$\\$ dear'],
  ['$5 or $6 for $x$, `$a $b` and $$c$$', '\\$5 or \\$6 for $x$, `$a $b` and $$c$$'],
  ['$ a $ costs US$3-$4 in $HOME', '$ a $ costs US\\$3-\\$4 in $HOME'],
  ['$$\na\n\n\\text{if $b$}\n$$\n$$c$$', '$$\na\n\n\\text{if $b$}\n$$\n$$c$$'],
])('writes the formulas of %j as the parser reads them', (text, written) => {
  expect(normalizeFormulas(text)).toBe(written);
});

// The first document has four headings but only two of level two, and level three doesn't count
// towards the three.
it('has an outline from three chapters on, whose entries read like their headings', () => {
  expect(hasOutline(itemsOf('## a\n## b\n### c\n### d'))).toBe(false);
  const items = itemsOf('## The **card**\n## [`run()`](https://a.test) ##\n## snake_case * 2');
  expect([hasOutline(items), ...items.map(labelOf)]).toEqual([true, 'The card', 'run()', 'snake_case * 2']);
});

// The first section cites [note] too, but the words after its colon are no address with a title,
// so nothing is copied for it.
it('gives each section the definitions that it cites', () => {
  const text =
    '## a\n[Ann][] says[^1] [note]\n## b\n[ann]: https://a.test\n[^1]: One\n    and more\n\n[note]: not a link';
  const [first, second] = cutIntoSections(text);
  expect(first?.text).toBe('[ann]: https://a.test\n\n[^1]: One\n    and more\n\n## a\n[Ann][] says[^1] [note]\n');
  expect(second?.text).toMatch(/^## b/);
});

it.each(['[s]:\n  https://a.test', '[s]:\n<https://a.test/b c>\n  "The site"', '[s]: https://a.test (The site)'])(
  'finds the definition %j',
  (definition) => {
    const [first] = cutIntoSections(`## a\nSee [the site][s].\n## b\n${definition}`);
    expect(first?.text).toBe(`${definition}\n\n## a\nSee [the site][s].\n`);
  },
);

// The paragraphs come to 13,000 characters against a limit of 4000 for a section. Inside a fence
// the same text counts as one line and offers no place to cut.
it('cuts a long stretch between its paragraphs, never inside code', () => {
  const paragraphs = 'Some words.\n\n'.repeat(1000);
  expect(cutIntoSections(paragraphs).length).toBeGreaterThan(2);
  expect(cutIntoSections(`\`\`\`\n${paragraphs}\`\`\``)).toHaveLength(1);
});
