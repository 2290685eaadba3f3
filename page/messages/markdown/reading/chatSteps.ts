import type { Nodes, Root } from 'mdast';
import { type Run, rangeOf, replaceNodes, type Steps } from '@/framework/markdown/steps';
import { alignedBlanksPlugin } from './alignedBlanks';
import { showSignsPlugin } from './standIns';

/** How a message is read. */
export const chatSteps = (...formulas: Steps): Steps => [
  ...formulas,
  showSignsPlugin,
  listNumbersPlugin,
  wholeRowsPlugin,
  alignedBlanksPlugin,
];

/** Whoever answers questions 1 and 3 has not answered the second. Numbers that are all the same mean "count for me". */
const listNumbersPlugin = () => (tree: Root, run: Run) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type !== 'list' || !node.ordered) return undefined;
    const numbers = node.children.map((item) => Number.parseInt(String(run.value).slice(...(rangeOf(item) ?? [])), 10));
    if (new Set(numbers).size < 2) return undefined;
    for (const [place, item] of node.children.entries()) item.data = { hProperties: { value: String(numbers[place]) } };
    return undefined;
  });

/** The head of a table would decide how many cells of a row are drawn. */
const wholeRowsPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type !== 'table') return undefined;
    const width = Math.max(...node.children.map(({ children }) => children.length));
    node.align = Array.from({ length: width }, (_, column) => node.align?.[column] ?? null);
    return undefined;
  });
