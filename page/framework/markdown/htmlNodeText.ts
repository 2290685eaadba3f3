import type { Nodes } from 'hast';

/** All text under a node of the HTML tree, with its white space as it is. */
export function htmlNodeText(node: Nodes): string {
  if (node.type === 'text') return node.value;
  return 'children' in node ? node.children.map(htmlNodeText).join('') : '';
}
