import type { Nodes } from 'mdast';
import { startsAsAddress } from '@/framework/markdown/linkify';
import { rangeOf } from '@/framework/markdown/steps';
import { mayOpenNextBlock } from './geometry';

/** Of source offsets, without its end. Lists of them are in the order of the text. */
export type Range = [start: number, end: number];

/** A link that the parser found after the parse has no offsets, and is always a bare address. */
function isAutoLinkNode(node: Nodes, source: string): boolean {
  if (node.type !== 'link') return false;
  const range = rangeOf(node);
  return !range || source[range[0]] === '<' || startsAsAddress(source.slice(...range));
}

function isReference({ type }: Nodes): boolean {
  return type === 'linkReference' || type === 'imageReference' || type === 'definition';
}

export function isMathScanExcluded(node: Nodes, source: string): boolean {
  return isReference(node) || isAutoLinkNode(node, source);
}

export interface SourceRanges {
  /** Where a backslash is no escape: code, markup and bare addresses. */
  literal: Range[];
  /** Where a changed character would part a reference from its definition. */
  reference: Range[];
  /** Where a formula may be. It takes in too much rather than too little. */
  potential: Range[];
}

export function collectRanges(tree: Nodes, source: string): SourceRanges {
  const isLiteral = (node: Nodes) => ['code', 'inlineCode', 'html'].includes(node.type) || isAutoLinkNode(node, source);
  const literal = rangesOf(tree, isLiteral);
  const texts = rangesOf(
    tree,
    (node) => node.type === 'text' && node.value.includes('$'),
    (node) => isMathScanExcluded(node, source),
  );
  // No text node overlaps a literal range, so their dollars need no further test.
  return {
    literal,
    reference: rangesOf(tree, isReference),
    potential: texts.flatMap((text) => betweenDollars(source, text)),
  };
}

function rangesOf(node: Nodes, wanted: (node: Nodes) => boolean, skipped?: (node: Nodes) => boolean): Range[] {
  if (skipped?.(node)) return [];
  if (!wanted(node))
    return 'children' in node ? node.children.flatMap((child) => rangesOf(child, wanted, skipped)) : [];
  const range = rangeOf(node);
  return range ? [range] : [];
}

function betweenDollars(source: string, [start, end]: Range): Range[] {
  const isDollar = (at: number) => at < end && source[at] === '$' && !isEscapedAt(source, at);
  const isDouble = (at: number) => at + 1 < end && source[at + 1] === '$';

  function findCloser(from: number, double: boolean): number | undefined {
    const stops = double ? ['\n\n', '\r\n\r\n'] : ['\n', '\r'];
    for (let at = from; at < end && !stops.some((stop) => source.startsWith(stop, at)); at++) {
      if (isDollar(at) && (!double || isDouble(at))) return at;
    }
    return undefined;
  }

  const ranges: Range[] = [];
  for (let at = start; at < end; ) {
    if (!isDollar(at)) {
      at++;
      continue;
    }
    const double = isDouble(at);
    const from = at + (double ? 2 : 1);
    const closer = findCloser(from, double);
    if (closer !== undefined) ranges.push([from, closer]);
    // A single closer is tried as the next opener.
    if (closer === undefined || !double) at = from;
    else at = mayOpenNextBlock(source, at, closer) ? closer : closer + 2;
  }
  return ranges;
}

function isEscapedAt(text: string, position: number): boolean {
  let start = position;
  while (text[start - 1] === '\\') start--;
  return (position - start) % 2 === 1;
}

export function isOffsetInRanges(offset: number, ranges: readonly Range[]): boolean {
  for (let low = 0, high = ranges.length; low < high; ) {
    const middle = (low + high) >> 1;
    const [start, end] = ranges[middle] as Range;
    if (offset < start) high = middle;
    else if (offset >= end) low = middle + 1;
    else return true;
  }
  return false;
}
