const FENCED = /(```[\s\S]*?```)/;
const LABEL = /\[[^[\]\n]{1,999}\]/g;
/** A definition's label, or a code block, even one that is still being written. */
const DEFINED_LABEL_OR_CODE =
  /(```|(?<=^[ >]{0,9})~~~)[\s\S]*?(?:\1|(?![\s\S]))|(?<=^ {0,3})\[[^[\]\n]{1,999}\](?=:)/gm;
/** What begins a list, a heading or a quotation, with nothing behind it; or a face, as ">_<". */
const LONE_MARK = /^(?:[-+*]|#{1,6}|\d{1,9}[.)]|>[^\s\p{L}\p{N}]{0,3})$/u;

/** Two dollars around a backslash, a power or an index; double dollars; a code block of mathematics. */
export const MAY_HOLD_FORMULA = /\$[^$\\^_]*[\\^_][^$]*\$|\$\$|(?:```|~~~)[ \t]*math/;

/**
 * Sets each line of dashes, stars or underscores apart, so that it is a rule and never the underline of a heading. In a
 * chat an address that is given like a footnote stays in sight, though nothing refers to it.
 */
export function normalizeContent(text: string, isChat = false): string {
  return (isChat ? keepUnusedDefinitions(text) : text)
    .split(FENCED)
    .map((stretch, place) => (place % 2 === 1 ? stretch : setRulesApart(stretch)))
    .join('')
    .trim();
}

function setRulesApart(text: string): string {
  return text.replace(/(?<=^|\n)[-*_]{3,}(?=\n|$)/g, '\n\n$&\n\n').replace(/\n{3,}/g, '\n\n');
}

/** "[Plan]: https://a.example" is a definition to Markdown, which shows only what refers to it. */
function keepUnusedDefinitions(text: string): string {
  const used = new Set(text.replace(DEFINED_LABEL_OR_CODE, '').toLowerCase().match(LABEL));
  return text.replace(DEFINED_LABEL_OR_CODE, (found, fence) =>
    fence || used.has(found.toLowerCase()) ? found : `\\${found}`,
  );
}

/**
 * One line with nothing in it that the parser would read: no mark, no list or heading, no address of any kind. Or a mark
 * alone, of which the parser would leave nothing to see.
 */
export function isPlainLine(text: string): boolean {
  return LONE_MARK.test(text) || !/[\n\r\\`*_~[<&$]|^[-+#>]|^\d+[.)]|:\/\/|www\.|[\w.+-]@/i.test(text);
}
