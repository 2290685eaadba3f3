import type { Nodes, Root } from 'mdast';
import { splitLines } from '@/framework/markdown/lineBreaks';
import { replaceNodes } from '@/framework/markdown/steps';

export const ALIGNED_CLASS = 'vz-markdown__aligned';

const INDENTED = /^[ \t]+\S/;
/** A tab, or blanks in a row, but not the two that some put between sentences. */
export const ALIGNED = /\t|[^\s.!?…] {2,}\S/;

/** Keeps the blanks of code and columns that stand in a text without a fence. */
export const alignedBlanksPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node, parent) => {
    if (node.type !== 'text' || !/[ \t]{2}|\n[ \t]|^[ \t]|\t/.test(node.value)) return undefined;
    const startsLine = 'children' in parent && parent.children[0] === node;
    return splitLines(node.value).flatMap((line, place) => {
      if (line.type !== 'text') return line;
      const isAligned = ALIGNED.test(line.value) || ((place > 0 || startsLine) && INDENTED.test(line.value));
      return isAligned ? withBlanks(line.value) : line;
    });
  });

/** The renderer trims the texts of the tree, and whatever follows a line break. */
function withBlanks(value: string): Nodes[] {
  const hChildren = [{ type: 'text', value } as const];
  const data = { hName: 'span', hProperties: { className: [ALIGNED_CLASS] }, hChildren };
  return [
    { type: 'text', value: '' },
    { type: 'text', value, data },
  ];
}
