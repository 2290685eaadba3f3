// Markdown eats the backslash of "\{" and "\\" before a formula could see it, and makes "\$" a dollar like any other.
// So escapes are hidden behind sentinels, which are punctuation too and therefore leave the parse as it was.
import type { Nodes, Root } from 'mdast';
import type { Run } from '@/framework/markdown/steps';
import { getMathContext } from './mathContext';
import { collectRanges, isOffsetInRanges, type SourceRanges } from './ranges';

const ASCII_PUNCTUATION = '!"#$%&\'()*+,-./:;<=>?@[\\]^_`{|}~';
const SENTINEL_CODES = { first: 0xa1, last: 0x2e7f };
const ESCAPES = /&(?:#0{0,11}36|#x0{0,10}24|dollar);|(\\+)([!-/:-@[-`{-~]?)/gi;
const TEXT_FIELDS = ['value', 'url', 'title', 'alt', 'identifier', 'label'];

/** Parses the masked text in place of the written one. The offsets of all later steps refer to it. */
export function escapeMaskPlugin(this: { parse(text: string): unknown }) {
  return (tree: Root, run: Run) => {
    const source = String(run.value);
    if (source.search(ESCAPES) < 0) return;
    const context = getMathContext(run);
    const sentinels = pickMathSentinels(source, tree);
    if (!sentinels) {
      context.scanDisabled = true;
      return;
    }
    const hide = (character: string) => sentinels[ASCII_PUNCTUATION.indexOf(character)] ?? character;
    const masked = maskMarkdownEscapes(source, collectRanges(tree, source), hide);
    if (masked === source) return;
    context.escapeMap = new Map([...ASCII_PUNCTUATION].map((character) => [hide(character), character]));
    run.value = masked;
    tree.children = (this.parse(masked) as Root).children;
  };
}

/** One for each character that can be escaped, none of which the text holds, not even as a character reference. */
function pickMathSentinels(source: string, tree: Root): string[] | undefined {
  const taken = new Set(source);
  changeTexts(tree, (text) => {
    for (const character of text) taken.add(character);
    return text;
  });
  const sentinels: string[] = [];
  for (let code = SENTINEL_CODES.first; code <= SENTINEL_CODES.last; code++) {
    const character = String.fromCharCode(code);
    if (/\p{P}/u.test(character) && !taken.has(character)) sentinels.push(character);
    if (sentinels.length === ASCII_PUNCTUATION.length) return sentinels;
  }
  return undefined;
}

function maskMarkdownEscapes(source: string, ranges: SourceRanges, hide: (character: string) => string): string {
  const isLiteral = (offset: number) => isOffsetInRanges(offset, ranges.literal);
  const pattern = new RegExp(ESCAPES);
  let masked = '';
  let end = 0;
  for (let match = pattern.exec(source); match; match = pattern.exec(source)) {
    const { index, 1: backslashes, 2: next = '' } = match;
    const isOdd = backslashes !== undefined && backslashes.length % 2 === 1;
    const escaped = isOdd && !isLiteral(index + backslashes.length) ? next : '';
    // Only an escaped character belongs to the match; any other may begin the next one.
    if (backslashes) pattern.lastIndex = index + backslashes.length + escaped.length;

    if (isLiteral(index)) continue;
    if (backslashes && isOffsetInRanges(index, ranges.reference)) continue;
    if (backslashes && escaped !== '$' && !isOffsetInRanges(index, ranges.potential)) continue;

    masked += source.slice(end, index);
    if (!backslashes) masked += hide('$');
    else masked += hide('\\').repeat(backslashes.length >> 1) + (escaped ? hide(escaped) : isOdd ? '\\' : '');
    end = pattern.lastIndex;
  }
  return masked + source.slice(end);
}

/** Inside a formula a sentinel is the escape again. */
export function restoreMathEscapes(content: string, escapeMap: ReadonlyMap<string, string>): string {
  return unmask(content, escapeMap, '\\');
}

/** Everywhere else it is the character that Markdown would have shown. */
export const restoreSentinelPlugin = () => (tree: Root, run: Run) => {
  const { escapeMap } = getMathContext(run);
  if (escapeMap.size > 0) changeTexts(tree, (text) => unmask(text, escapeMap, ''));
};

function unmask(text: string, escapeMap: ReadonlyMap<string, string>, prefix: string): string {
  return text.replace(/\p{P}/gu, (mark) => (escapeMap.has(mark) ? prefix + escapeMap.get(mark) : mark));
}

function changeTexts(node: Nodes, change: (text: string) => string): void {
  for (const field of TEXT_FIELDS) {
    const text: unknown = Reflect.get(node, field);
    if (typeof text === 'string') Reflect.set(node, field, change(text));
  }
  if ('children' in node) for (const child of node.children) changeTexts(child, change);
}
