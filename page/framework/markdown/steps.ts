import type { Element } from 'hast';
import type { Nodes } from 'mdast';
import type { Options } from 'react-markdown';

export type Steps = NonNullable<Options['remarkPlugins']>;

/** One pass of the toolchain over one text. The offsets of the nodes refer to `value`. */
export interface Run {
  value: unknown;
}

/** Where a node stands in the source. A node that a step has made stands nowhere. */
export function rangeOf({ position }: Nodes): [start: number, end: number] | undefined {
  const [start, end] = [position?.start.offset, position?.end.offset];
  return start === undefined || end === undefined ? undefined : [start, end];
}

/**
 * Replaces, anywhere under a node and in the order of the text, each node for which `replace` answers a list. Neither
 * such a node nor its replacements are entered, so answering the node itself skips it.
 */
export function replaceNodes<Node extends object>(
  parent: Node,
  replace: (node: Node, parent: Node) => Node[] | undefined,
): void {
  if (!('children' in parent)) return;
  parent.children = (parent.children as Node[]).flatMap((child) => {
    const replacements = replace(child, parent);
    if (!replacements) replaceNodes(child, replace);
    return replacements ?? child;
  });
}

export function classesOf({ properties: { className } }: Element): string[] {
  return Array.isArray(className) ? className.map(String) : [];
}
