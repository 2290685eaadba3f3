/** The blocks that the parser reads to their end, however far that is. Each may stand in a list. */
const BLOCK = new RegExp(
  `^(?<lead>[ \\t]*(?:(?:[-+*]|\\d+[.)]) +)?)(?:${[
    /(?<fence>`{3,}(?=[^`\n]*$)|~{3,})[\s\S]*?(?:^[ \t]*\k<fence>|(?![\s\S]))/,
    // No formula of TeX holds a blank line, but the parser allows it one between dollars on their own lines.
    /\$\$(?<formula>(?:[^$\n]*\n(?![ \t]*\n))+[^$\n]*)\$\$[ \t]*$/,
    /\$\$[ \t]*\n[\s\S]*?^[ \t]*\$\$[ \t]*$/,
    /(?<price>\$\$+)(?=[^$\n]*$)/,
  ]
    .map(({ source }) => source)
    .join('|')})`,
  'gm',
);

/**
 * Code, an escaped sign, a dollar whose next one can't close a formula, and last a formula. Code has a limit, or a file of
 * nothing but backticks would take for ever.
 */
const INLINE =
  /(?<!`)(`+)(?!`)[\s\S]{0,1000}?(?<!`)\1(?!`)|\\.|(?<!\$)\$(?!\$)(?=[^$]*(?:\s\$[\w\\{($]|\$\d))|(\$+)[^$]*\2/g;

/**
 * Writes a document's formulas as the parser reads them. It knows dollars around several lines only on lines of their
 * own, and would take all that follows "$$\begin{aligned}" for the formula. To it "$5 or $6" is one too.
 */
export function normalizeFormulas(markdown: string): string {
  let written = '';
  let end = 0;
  for (const { 0: block, index, groups: { lead = '', formula, price } = {} } of markdown.matchAll(BLOCK)) {
    const indent = lead.replace(/\S/g, ' ');
    written += withPricesEscaped(markdown.slice(end, index));
    if (formula) written += `${lead}$$\n${indent}${formula.trim()}\n${indent}$$`;
    else written += price ? lead + price.replaceAll('$', '\\$&') : block;
    end = index + block.length;
  }
  return written + withPricesEscaped(markdown.slice(end));
}

function withPricesEscaped(text: string): string {
  return text.replace(INLINE, (found) => (found === '$' ? '\\$' : found));
}
