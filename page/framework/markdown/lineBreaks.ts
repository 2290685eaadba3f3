import type { Nodes, Root } from 'mdast';
import { replaceNodes } from './steps';

/** People who type a line break mean one. */
export const lineBreaksPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node) =>
    node.type === 'text' && /[\r\n]/.test(node.value) ? splitLines(node.value) : undefined,
  );

export const splitLines = (text: string): Nodes[] =>
  text
    .split(/\r\n?|\n/)
    .flatMap((value, line): Nodes[] =>
      line === 0 ? [{ type: 'text', value }] : [{ type: 'break' }, { type: 'text', value }],
    );
