import type { Element, Nodes, Root } from 'hast';
import { languageOf } from '@/framework/markdown/fencedCode';
import { classesOf, type Run } from '@/framework/markdown/steps';
import { ALIGNED_CLASS } from './alignedBlanks';
import { asSigns } from './typedSigns';

/** The marks that an element has taken the place of, apart from the backslashes of escapes. */
const MARKS: Record<string, string> = {
  a: '<>',
  em: '*_',
  strong: '*_',
  del: '~',
  code: '`~',
  h1: '#=',
  blockquote: '>',
  ul: '-+*[]xX',
  ol: '0123456789.)[]xX',
  hr: '-*_',
  table: '|:-',
};
/** What a block uses without showing it: "&#42;" for a star, and definitions of links and footnotes. */
const UNSEEN = /&(?:#|dollar;)|^[ \t>*+-]*\[[^\]\n]+\]:/im;

/**
 * The last guard of what somebody typed: should the rules before it miss something, a block that lacks a sign of its
 * source shows that source instead.
 */
export const nothingLostPlugin = () => (tree: Root, run: Run) => {
  const source = String(run.value);
  tree.children = tree.children.map((block) => {
    const [start, end] = edgesOf(block);
    if (block.type !== 'element' || start === undefined || end === undefined) return block;
    const written = source.slice(start, end);
    return UNSEEN.test(written) || isWhole(block, source) ? block : asTyped(asSigns(written));
  });
};

const edgesOf = (node: Nodes | undefined) => [node?.position?.start.offset, node?.position?.end.offset] as const;

function isWhole(block: Element, source: string): boolean {
  let marks = '\\\\';
  let [shown, written] = ['', ''];
  const [start = 0, end] = edgesOf(block);
  let read = start;
  /** Pictures, line breaks, addresses and labels are used, not read. */
  const skip = (from = read, to = from) => {
    written += source.slice(read, from);
    read = to;
  };
  const visit = (node: Nodes) => {
    if (node.type === 'text') shown += node.value;
    if (node.type !== 'element') return;
    const [from, to] = edgesOf(node);
    if (/^(?:img|sup|br)$/.test(node.tagName)) return skip(from, to);
    marks += MARKS[node.tagName.replace(/^h\d/, 'h1')] ?? '';
    if (classesOf(node).includes('math')) marks += '$';
    if (node.tagName === 'code') shown += languageOf(node);
    const typed = node.tagName === 'a' ? source.slice(from, to) : '';
    if (from === undefined || !typed.startsWith('[')) return node.children.forEach(visit);
    // "[words](address)", "[words][label]" and "[words]"
    const wordsEnd = Math.max(typed.lastIndexOf(']('), typed.lastIndexOf(']['));
    skip(from, from + 1);
    node.children.forEach(visit);
    skip(from + (wordsEnd > 0 ? wordsEnd : typed.length - 1), to);
  };
  visit(block);
  skip(end);
  const unread = new RegExp(`[\\s${marks.replace(/[\]\-^]/g, '\\$&')}]+`, 'g');
  const signsIn = (text: string) => text.replace(unread, '').replaceAll('&amp;', '&');
  return signsIn(shown) === signsIn(asSigns(written));
}

function asTyped(value: string): Element {
  const line: Element = { type: 'element', tagName: 'span', properties: { className: [ALIGNED_CLASS] }, children: [] };
  line.children.push({ type: 'text', value });
  return { type: 'element', tagName: 'p', properties: {}, children: [line] };
}
