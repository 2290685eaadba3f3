import { readStretches, type Stretch } from './stretches';

/**
 * Code, an escaped sign, a dollar whose next one can't close a formula, and last a formula. Both have a limit, or a file of
 * nothing but their signs would take for ever.
 */
const INLINE =
  /(?<!`)(`+)(?!`)[\s\S]{0,1000}?(?<!`)\1(?!`)|\\.|(?<!\$)\$(?!\$)(?=[^$]*(?:\s\$[\w\\{($]|\$\d))|(\${1,20})[^$]*\2/g;

const WRITE: Record<Stretch['kind'], (text: string) => string> = {
  prose: (text) => text.replace(INLINE, (found) => (found === '$' ? '\\$' : found)),
  code: (text) => text,
  dollars(text) {
    const [lead = '', formula = '', end] = text.split('$$');
    const indent = lead.replace(/\S/g, ' ');
    return end === undefined ? text.replaceAll('$', '\\$&') : `${lead}$$\n${indent}${formula.trim()}\n${indent}$$`;
  },
};

/**
 * A document with its formulas as the parser reads them. It knows dollars around several lines only on lines of their own,
 * or takes all that follows for the formula. To it "$5 or $6" is one too.
 */
export function readDocument(markdown: string): Stretch[] {
  return readStretches(markdown).map(({ kind, text }) => ({ kind, text: WRITE[kind](text) }));
}

export function normalizeFormulas(markdown: string): string {
  return readDocument(markdown)
    .map(({ text }) => text)
    .join('\n');
}
