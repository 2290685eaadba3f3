// @vitest-environment node
import type { Nodes } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { expect, it } from 'vitest';
import { rangeOf } from '@/framework/markdown/steps';
import { normalizeFormulas } from './formulas';
import { cutIntoSections } from './outline';

/**
 * Without formulas, this one tells what counts as code in the text as it was written.
 */
const parser = unified().use(remarkParse).use(remarkGfm);
/**
 * Calling a processor gives a copy with the same plugins, so adding the formulas here leaves the
 * plain parser as it was.
 */
const mathParser = parser().use(remarkMath);

const BLOCKS = [
  '## Words `and\n## more`',
  '```sh\n## no\n\necho $A $B\n```',
  '~~~~\n~~~\n## no\n~~~~~',
  '    ## no $A $B\n\n\techo $A $B',
  '- a\n    - b for $5 or $6\n\n          echo $A $B',
  '- ```\n  ## no\n\n  $A $B\n  ```\n- b',
  '1. a\n\n   ~~~\n   ## no\n   ~~~\n\n   costs $5 or $6',
  '[^1]: Note\n\n    ```\n    ## no\n    ```',
  '> ```\n> ## no',
  '<!--\n## no\n\n## no\n-->',
  '$$\n## no\n\n$$',
  '$$\\begin{a}\n## no\n\\end{a}$$',
  '$$ dear',
];

const sourceOf = (node: Nodes, text: string) => text.slice(...(rangeOf(node) ?? []));

/**
 * Goes down into lists, quotes and footnotes, and takes a code block whole. Inline code is of
 * another type and doesn't count.
 */
const codeIn = (node: Nodes, text: string): string[] =>
  node.type === 'code'
    ? [sourceOf(node, text)]
    : 'children' in node
      ? node.children.flatMap((child) => codeIn(child, text))
      : [];

// Each block is tried after all thirteen, itself included, because a fence, list or formula left
// open changes what the next lines mean. The heading at the end shows whether the reader found its
// way out again.
it.each(BLOCKS)('finds the headings and keeps the code that the parser finds around %j', (block) => {
  for (const before of BLOCKS) {
    const text = `${before}\n\n${block}\n\n## Last`;
    const written = normalizeFormulas(text);
    const tree = mathParser.parse(written);
    const headings = tree.children.filter(({ type }) => type === 'heading').map((node) => sourceOf(node, written));
    // The blocks hold no headings but those of level two, so the fixed "## " gives back their
    // source.
    expect(cutIntoSections(text).flatMap(({ item }) => (item ? `## ${item.text}` : []))).toEqual(headings);
    // The rewritten text goes to the parser with formulas and the untouched one to the plain
    // parser. Equal lists mean that no dollar inside code was changed or taken for a formula.
    expect(codeIn(tree, written)).toEqual(codeIn(parser.parse(text), text));
  }
});

// Only the first footnote is cited by the section itself. It leads to [Ann] and the second
// footnote, and that one to the site, whose label also differs in case and has a line break where
// it is cited.
it('gives a section what its footnotes cite, and all that they say', () => {
  const definitions = ['[^1]: By [Ann],\nand [^2]', '[^2]: See [the site]', '[ann]: https://a.test'];
  const [first] = cutIntoSections(`## a\nSo[^1] says [the\nsite]\n## b\n${definitions.join('\n\n')}\n\n[The site]: /b`);
  for (const definition of [...definitions, '[The site]: /b']) expect(first?.text).toContain(`${definition}\n\n`);
});

// 80,000 list items with dollars, then 400,000 dollars in front of as many letters. The last
// argument is the time limit in milliseconds, which a search that starts over at every sign would
// overrun.
it.each(['- $$\n\n'.repeat(80_000), `a${'$'.repeat(400_000)}${'b'.repeat(400_000)}`])(
  'reads a document of marks that nothing closes in one go',
  (text) => {
    expect(cutIntoSections(text).length).toBeGreaterThan(0);
  },
  5000,
);
