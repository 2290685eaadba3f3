import type { Nodes, Root } from 'mdast';
import { leavesPage } from '@/framework/format/security';
import { type Run, rangeOf, replaceNodes, type Steps } from '@/framework/markdown/steps';
import { textIn } from '../textIn';
import { alignedBlanksPlugin } from './alignedBlanks';
import { showSignsPlugin } from './standIns';

/** How a message is read. */
export const chatSteps = (...formulas: Steps): Steps => [
  ...formulas,
  showSignsPlugin,
  looseNotesPlugin,
  listNumbersPlugin,
  wholeRowsPlugin,
  alignedBlanksPlugin,
];

/** A note is shown only where the text cites it from. Any other is no note, as "[Li]: ok". */
const looseNotesPlugin = () => (tree: Root, run: Run) => {
  const cited = new Set<string>();
  const keyOf = ({ type, identifier }: { type: string; identifier: string }) =>
    type.startsWith('footnote') ? `^${identifier}` : identifier;
  replaceNodes<Nodes>(tree, (node) => {
    if (/Reference$/.test(node.type) && 'identifier' in node) cited.add(keyOf(node));
    return node.type === 'footnoteDefinition' ? [node] : undefined;
  });
  replaceNodes<Nodes>(tree, (node, parent) => {
    if (node.type !== 'definition' && node.type !== 'footnoteDefinition') return undefined;
    const isNote = cited.delete(keyOf(node)) && (node.type !== 'definition' || leavesPage(node.url));
    return isNote ? undefined : [textIn(parent, String(run.value).slice(...(rangeOf(node) ?? [0, 0])))];
  });
};

/** Whoever answers questions 1 and 3 has not answered the second. All 0 or all 1, they mean "count for me". */
const listNumbersPlugin = () => (tree: Root, run: Run) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type !== 'list' || !node.ordered) return undefined;
    const numbers = node.children.map((item) => Number.parseInt(String(run.value).slice(...(rangeOf(item) ?? [])), 10));
    if ([0, 1].some((same) => numbers.every((number) => number === same))) return undefined;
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
