const FENCED = /(```[\s\S]*?```)/;

/** Two dollars around a backslash, a power or an index; double dollars; a code block of mathematics. */
export const MAY_HOLD_FORMULA = /\$[^$\\^_]*[\\^_][^$]*\$|\$\$|(?:```|~~~)[ \t]*math/;

/** Sets each line of dashes, stars or underscores apart, so that it is a rule and never the underline of a heading. */
export function normalizeContent(text: string): string {
  return text
    .split(FENCED)
    .map((stretch, place) => (place % 2 === 1 ? stretch : setRulesApart(stretch)))
    .join('')
    .trim();
}

function setRulesApart(text: string): string {
  return text.replace(/(?<=^|\n)[-*_]{3,}(?=\n|$)/g, '\n\n$&\n\n').replace(/\n{3,}/g, '\n\n');
}

/** One line with nothing in it that the parser would read: no mark, no list or heading, no address of any kind. */
export function isPlainLine(text: string): boolean {
  return !/[\n\r\\`*_~[<&$]|^[-+#>]|^\d+[.)]|:\/\/|www\.|[\w.+-]@/i.test(text);
}
