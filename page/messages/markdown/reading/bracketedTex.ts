// Language models write formulas as "\( x \)" in a line, and as "\[ x \]" on lines of their own.

/** Each bracket ends the search for the other half of the one before it. */
export const BRACKETED =
  /(?<![\w/\\'"]|\\ )\\\(((?:(?!\\[()]).)+)\\\)|^[ \t]*\\\[((?:(?!\\[[\]]|\n\s*\n)[\s\S])+)\\\][ \t]*$/gm;

const COMMAND = /\\[a-z]{2}|[_^]\{/i;
/** A word, or what patterns are made of, as in "\(see below\)" and "\([0-9]*\)" */
const NO_TEX = /\p{L}{3}|\p{sc=Han}|\\[a-z|+?.<>]|[?"]|(?<!\^)[*+](?!\s*[\w(\\])|\.(?!\d)|\[(?:[:^]|.-)|\w\\\{/iu;

/** Whether a formula was meant. In "\[1\]", a program has but escaped the brackets. */
export const isBracketedTex = (inline: string | undefined, block = '') =>
  (inline !== undefined || /^\s|[=\\^_]/.test(block)) &&
  (COMMAND.test(inline ?? block) || !NO_TEX.test(inline ?? block));
