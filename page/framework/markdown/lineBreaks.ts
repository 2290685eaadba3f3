import type { Nodes, Root } from 'mdast';
import { replaceNodes } from './steps';

/** People who type a line break mean one. */
export const lineBreaksPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type === 'text' && /[\r\n]/.test(node.value)) return splitLines(node.value);
    return writtenBreak(node);
  });

export const splitLines = (text: string): Nodes[] =>
  text
    .split(/\r\n?|\n/)
    .flatMap((value, line): Nodes[] =>
      line === 0 ? [{ type: 'text', value }] : [{ type: 'break' }, { type: 'text', value }],
    );

/** For "<br>", which is all that can begin another line in a table's cell. */
export function writtenBreak(node: Nodes): Nodes[] | undefined {
  const { position } = node;
  return node.type === 'html' && /^<br\s*\/?>$/i.test(node.value) ? [{ type: 'break', position }] : undefined;
}
