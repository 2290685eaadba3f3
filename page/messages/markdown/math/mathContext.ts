/*
 * Decides which formulas of a text may be typeset and keeps the running cost for that text. Steps
 * that hold the same run get the same context, so the guards for dollars and for fenced code draw
 * on one budget.
 */
import type { Nodes } from 'mdast';
import type { Run } from '@/framework/markdown/steps';
import { getMathRenderedLength } from './renderedLength';
import { exceedsMathComplexity, MAX_BLOCK_MATH_LEN, MAX_INLINE_MATH_LEN } from './shapes';

const MAX_FORMULAS_PER_MESSAGE = 32;
const MAX_RENDERED_MATH_LEN = 60_000;
const MAX_RENDERED_MATH_PER_MESSAGE = 120_000;

const TRUST_GATED_TEX_CMD = /\\(?:href|url|includegraphics|htmlClass|htmlId|htmlStyle|htmlData)\b/;
const MACRO_DEFINITION_TEX_CMD = /\\(?:[gex]?def|let|futurelet|(?:new|renew|provide)command|global)\b/;

/** What the steps of one run share: above all, how much typesetting the text may still cost. */
export class MathContext {
  #attempts = 0;
  #renderedLength = 0;
  #budgetExhausted = false;

  /** The last gate before the typesetter. An attempt counts before it is judged. */
  tryAcceptMath(content: string, display: boolean): boolean {
    if (!content.trim() || content.length > (display ? MAX_BLOCK_MATH_LEN : MAX_INLINE_MATH_LEN)) return false;
    // Blank or overlong content has returned already and costs no attempt. The 32nd attempt passes
    // this count, the 33rd fails.
    if (++this.#attempts > MAX_FORMULAS_PER_MESSAGE || this.#budgetExhausted) return false;
    if (TRUST_GATED_TEX_CMD.test(content) || MACRO_DEFINITION_TEX_CMD.test(content)) return false;
    if (exceedsMathComplexity(content, display)) return false;

    const length = getMathRenderedLength(content, display);
    if (length < 0 || length > MAX_RENDERED_MATH_LEN) return false;
    // With three formulas of 50,000 the sum goes to 100,000, then 150,000: the third is refused,
    // and so is every later one, since the flag stays set.
    this.#renderedLength += length;
    this.#budgetExhausted = this.#renderedLength > MAX_RENDERED_MATH_PER_MESSAGE;
    return !this.#budgetExhausted;
  }
}

const contexts = new WeakMap<Run, MathContext>();

export function getMathContext(run: Run): MathContext {
  const context = contexts.get(run) ?? new MathContext();
  contexts.set(run, context);
  return context;
}

/** Becomes the element that the typesetter looks for. */
export function makeMathNode(value: string, display: boolean): Nodes {
  // The class names have to match those that the allow list in MarkdownContent lets through for
  // span and div.
  const data = {
    hName: display ? 'div' : 'span',
    hProperties: { className: ['math', display ? 'math-display' : 'math-inline'] },
    hChildren: [{ type: 'text' as const, value }],
  };
  return { type: display ? 'math' : 'inlineMath', value, data };
}
