import type { Nodes as HtmlNodes, Root as HtmlRoot } from 'hast';
import type { Nodes, Root } from 'mdast';
import { htmlNodeText } from '@/framework/markdown/htmlNodeText';
import { classesOf, type Run, rangeOf, replaceNodes } from '@/framework/markdown/steps';
import { textIn } from '../textIn';
import { getMathContext, makeMathNode } from './mathContext';

const MATH_FENCE_CLASS = 'language-math';

/** Vets the formulas that the parser's own syntax has found. A rejected one is its source again. */
export const guardMarkdownMathPlugin = () => (tree: Root, run: Run) =>
  replaceNodes<Nodes>(tree, (node, parent) => {
    if (node.type !== 'math' && node.type !== 'inlineMath') return undefined;
    const display = node.type === 'math';
    if (getMathContext(run).tryAcceptMath(node.value, display)) return [makeMathNode(node.value, display)];
    const raw = String(run.value).slice(...(rangeOf(node) ?? [0, 0]));
    const [firstLine, ...others] = raw.split(/[\r\n]/);
    if (!display || others.length === 0) return [textIn(parent, raw)];
    // The later lines of the source carry the marks of whatever the block stands in.
    return [textIn(parent, `${firstLine}${node.value}${raw.trimEnd().endsWith('$$') ? '$$' : ''}`)];
  });

/** The typesetter takes every code block of the language "math". One that isn't accepted stays code. */
export const guardMathFencePlugin = () => (tree: HtmlRoot, run: Run) =>
  replaceNodes<HtmlNodes>(tree, (node) => {
    if (node.type !== 'element' || !classesOf(node).includes(MATH_FENCE_CLASS)) return undefined;
    if (!getMathContext(run).tryAcceptMath(htmlNodeText(node).trimEnd(), true)) {
      node.properties.className = classesOf(node).filter((name) => name !== MATH_FENCE_CLASS);
    }
    return [node];
  });

export const mathErrorToTextPlugin = () => (tree: HtmlRoot) =>
  replaceNodes<HtmlNodes>(tree, (node) => {
    const failed = node.type === 'element' && classesOf(node).includes('katex-error');
    return failed ? [{ type: 'text', value: htmlNodeText(node) }] : undefined;
  });
