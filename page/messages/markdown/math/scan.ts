import type { Nodes, Root, Text } from 'mdast';
import { startsAsAddress } from '@/framework/markdown/linkify';
import { type Run, rangeOf, replaceNodes } from '@/framework/markdown/steps';
import { BRACKETED, isBracketedTex } from '../reading/bracketedTex';
import { asSigns } from '../reading/standIns';
import { isAnchoredDisplay, mayOpenNextBlock } from './geometry';
import { quotedJsonValuesOf } from './jsonValues';
import { getMathContext, type MathContext, makeMathNode } from './mathContext';
import { isAcceptableDisplayMath, isAcceptableInlineMath } from './shapes';

/** Finds the formulas of a chat text, in which most dollars are something else. */
export const mathScanPlugin = () => (tree: Root, run: Run) => {
  const context = getMathContext(run);
  const source = String(run.value);
  replaceNodes<Nodes>(tree, (node) => {
    if (isAddress(node, source)) return [node];
    return node.type === 'text' && node.value.includes('$') ? scanTextForMath(node, context, source) : undefined;
  });
};

/** Finds those between the brackets that language models write. */
export const bracketScanPlugin = () => (tree: Root, run: Run) => {
  const context = getMathContext(run);
  const source = String(run.value);
  replaceNodes<Nodes>(tree, (node) => {
    if (isAddress(node, source)) return [node];
    if (node.type !== 'text') return undefined;
    const nodes: Nodes[] = [];
    let emitted = 0;
    for (const { 0: written, 1: inline, 2: block = '', index } of asSigns(node.value).matchAll(BRACKETED)) {
      // A bare "%" would hide the rest of the line.
      const [content, display] = [(inline ?? block).replace(/(?<=\d\s?)%/g, '\\%'), inline === undefined];
      if (!isBracketedTex(inline, block) || !context.tryAcceptMath(content, display)) continue;
      nodes.push({ type: 'text', value: node.value.slice(emitted, index) }, makeMathNode(content, display));
      emitted = index + written.length;
    }
    return emitted ? [...nodes, { type: 'text', value: node.value.slice(emitted) }] : undefined;
  });
};

/** A reference, or a bare address. One that the parser found after the parse has no offsets. */
function isAddress(node: Nodes, source: string): boolean {
  if (/^(?:linkReference|imageReference|definition)$/.test(node.type)) return true;
  if (node.type !== 'link') return false;
  const range = rangeOf(node);
  return !range || source[range[0]] === '<' || startsAsAddress(source.slice(...range));
}

function scanTextForMath(node: Text, context: MathContext, source: string): Nodes[] {
  const written = node.value;
  const text = asSigns(written);
  const sourceOffsetOf = locateDoubleDollars(node, source);
  const isQuotedJsonValue = quotedJsonValuesOf(text);
  const nodes: Nodes[] = [];
  let emitted = 0;

  // An escaped dollar is none: it is still hidden.
  for (let opener = written.indexOf('$'), next = 0; opener >= 0; opener = written.indexOf('$', next)) {
    const dollars = written.startsWith('$$', opener) ? '$$' : '$';
    const double = dollars === '$$';
    next = opener + dollars.length;
    const closer = findCloser(written, next, dollars);
    if (closer === undefined) continue;

    const end = closer + dollars.length;
    const content = text.slice(next, closer);
    const [from, to] = double ? [sourceOffsetOf(opener), sourceOffsetOf(closer)] : [];
    const isLocated = from !== undefined && to !== undefined;
    const display = isLocated && isAnchoredDisplay(source, from, to);
    const isAcceptable = display
      ? isAcceptableDisplayMath(content)
      : !isGlued(text, opener, end) && !isQuotedJsonValue(opener, end) && isAcceptableInlineMath(content, double);

    if (isAcceptable && context.tryAcceptMath(content, display)) {
      if (opener > emitted) nodes.push({ type: 'text', value: written.slice(emitted, opener) });
      nodes.push(makeMathNode(content, display));
      emitted = end;
      next = end;
    } else if (double && !(isLocated && mayOpenNextBlock(source, from, to))) {
      // Only the closer of a single dollar is tried as an opener in its turn.
      next = end;
    }
  }

  if (emitted === 0) return [node];
  return emitted < text.length ? [...nodes, { type: 'text', value: written.slice(emitted) }] : nodes;
}

function findCloser(text: string, from: number, dollars: '$' | '$$'): number | undefined {
  const closer = text.indexOf(dollars, from);
  const limit = dollars === '$' ? '\n' : '\n\n';
  return closer < 0 || text.slice(from, closer).includes(limit) ? undefined : closer;
}

/** Part of a word, as in "US$5" or "$HOME$PATH". */
function isGlued(text: string, start: number, end: number): boolean {
  return /[A-Za-z0-9]/.test(text.charAt(start - 1)) || /\w/.test(text.charAt(end));
}

/**
 * The source offset of a dollar of the text. The text lacks the source's indentation and quotation marks, but has the
 * same dollars in the same order.
 */
function locateDoubleDollars(node: Text, source: string): (index: number) => number | undefined {
  const range = rangeOf(node);
  if (!range || !node.value.includes('$$')) return () => undefined;
  const dollarsOf = (text: string) => [...text.matchAll(/\$/g)].map(({ index }) => index);
  const written = dollarsOf(source.slice(...range));
  const offsets = new Map(dollarsOf(node.value).map((index, place) => [index, written[place]]));
  return (index) => {
    const offset = offsets.get(index);
    return offset === undefined ? undefined : range[0] + offset;
  };
}
