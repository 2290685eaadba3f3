import type { Nodes } from 'mdast';

const HOLDS_BLOCKS = ['root', 'blockquote', 'listItem', 'footnoteDefinition'];

/** A text that takes another node's place: among blocks it is a paragraph of its own. */
export function textIn(parent: Nodes, value: string): Nodes {
  const text = { type: 'text', value } as const;
  return HOLDS_BLOCKS.includes(parent.type) ? { type: 'paragraph', children: [text] } : text;
}
