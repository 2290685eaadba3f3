import type { Element } from 'hast';
import type { Nodes } from 'mdast';
import type { Options } from 'react-markdown';
import type {} from 'remark-parse';
import type { Data, Processor } from 'unified';

export type Steps = NonNullable<Options['remarkPlugins']>;

/** Tells the parser a rule of its own. */
export type Syntax = NonNullable<Data['micromarkExtensions']>[number];
/** Tells what the parser's finds become in the tree. */
export type TreeBuilding = Exclude<NonNullable<Data['fromMarkdownExtensions']>[number], unknown[]>;

export function extendParser(processor: Processor, syntax: Syntax[], treeBuilding: TreeBuilding[] = []): void {
  const data = processor.data();
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), ...syntax];
  data.fromMarkdownExtensions = [...(data.fromMarkdownExtensions ?? []), ...treeBuilding];
}

/** What the parser itself does at a character. It asks the rules that were added before its own. */
export function parserRule(rules: Syntax['text'], character: number) {
  const [rule] = [rules?.[character] ?? []].flat().slice(-1);
  if (!rule) throw new Error(`The parser has no rule for ${String.fromCharCode(character)}`);
  return rule;
}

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
