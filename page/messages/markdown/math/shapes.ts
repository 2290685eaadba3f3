// Whether what stands between dollars looks like a formula, and not like prices, shell variables, paths or prose.

export const MAX_INLINE_MATH_LEN = 200;
export const MAX_BLOCK_MATH_LEN = 4096;
const MAX_INLINE_MATH_COMPLEXITY_SCORE = 512;
const MAX_DISPLAY_MATH_COMPLEXITY_SCORE = 2048;

const MATH_ISH_CHAR = /[\\^_{}]/;
const OPERATOR = /[=+\-*/<>]/;
const CJK_SCRIPT_CHAR = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\uff00-\uffef]/u;
const MULTI_LETTER_TEX_CMD = /\\[A-Za-z]{2,}/;
const SINGLE_LETTER_BACKSLASH = /\\[A-Za-z](?![A-Za-z])/;
const TEX_SUPERSCRIPT = /\^[{A-Za-z0-9\\]/;
/**
 * The sign before the underscore must stand alone, so "x_1" has an index and "row_count" is a
 * name.
 */
const TEX_SINGLE_CHAR_SUBSCRIPT = /(?<![A-Za-z0-9])[A-Za-z0-9]_[{A-Za-z0-9\\]/;
const TWO_WORDS = /[A-Za-z]{2}[^A-Za-z].*[A-Za-z]{2}/s;

const WEIGHTS: Record<string, number> = { '\\': 3, '&': 3, '{': 2, '}': 2, '^': 1, _: 1 };

export function isAcceptableInlineMath(content: string, whitespaceAllowed: boolean): boolean {
  if (content.length > MAX_INLINE_MATH_LEN || /[\r\n]/.test(content)) return false;
  const formula = content.trim();
  if (!whitespaceAllowed && formula !== content) return false;
  // These refusals come before the look for commands, so even "\frac{a}{b}/2" fails for its slash.
  if (formula.startsWith('{') || /[/:]/.test(formula) || SINGLE_LETTER_BACKSLASH.test(formula)) return false;
  // A command such as "\alpha" settles it; the doubts below about quotes, CJK and prose concern
  // only bare powers and indices.
  if (MULTI_LETTER_TEX_CMD.test(formula)) return true;
  const hasScript = TEX_SUPERSCRIPT.test(formula) || TEX_SINGLE_CHAR_SUBSCRIPT.test(formula);
  return hasScript && !formula.includes('"') && !CJK_SCRIPT_CHAR.test(formula) && !TWO_WORDS.test(formula);
}

export function isAcceptableDisplayMath(content: string): boolean {
  // One such sign or operator is enough, as in "a + b"; empty content has neither and fails.
  return content.length <= MAX_BLOCK_MATH_LEN && (MATH_ISH_CHAR.test(content) || OPERATOR.test(content));
}

/** A guess at the typesetter's work, made without asking it. */
export function exceedsMathComplexity(content: string, display: boolean): boolean {
  // Each six characters cost a point, rounded up, and markup adds its weight: "x^{2}" scores 1 + 1
  // + 2 + 2 = 6.
  const score = [...content].reduce((sum, character) => sum + (WEIGHTS[character] ?? 0), Math.ceil(content.length / 6));
  return score > (display ? MAX_DISPLAY_MATH_COMPLEXITY_SCORE : MAX_INLINE_MATH_COMPLEXITY_SCORE);
}
