const MAX_QUOTE_LENGTH = 180;
/** Anybody's message is read here, and the patterns below would take long over an endless line. */
const MAX_LINE_LENGTH = 1000;

/** Signs of Markdown that stand before a line's words. */
const LINE_SIGNS = /^\s*(?:(?:>|#{1,6}|[-*+]|\d+[.)])\s+|\[[ x]\]\s+)*/i;
/** A row of a table, or the edge of a piece of code. */
const NO_STATEMENT = /^\s*(\|.*\||```.*|~~~.*)\s*$/;
const FENCED = /^[ \t]*(```|~~~)[\s\S]*?^[ \t]*\1.*$/gm;

/**
 * One line of a text without its Markdown, so that it reads well as plain text and can't change what stands around
 * it. A number in brackets would count as a marker, hence the other brackets.
 */
export function plainLine(line: string): string {
  return line
    .slice(0, MAX_LINE_LENGTH)
    .replace(LINE_SIGNS, '')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/(\*\*|__|~~|`+)/g, '')
    .replace(/(?<![\w*])([*_])(?=\S)([^*_]+)(?<=\S)\1(?![\w*])/g, '$2')
    .replace(/[[【［](\s*P?[\d０-９][^\]】］]*)[\]】］]/gi, '($1)')
    .replace(/\s+/g, ' ')
    .trim()
    .replaceAll('<', '\\<');
}

export function withoutCode(text: string): string {
  return text.replace(FENCED, '');
}

/** The line of a text with the most weight, by default the longest. Code is quoted only where there is nothing else. */
export function quotableLine(text: string, weight: (line: string) => number = () => 0): string {
  const prose = withoutCode(text);
  const lines = (prose.trim() ? prose : text)
    .split('\n')
    .filter((line) => !NO_STATEMENT.test(line))
    .map((line) => ({ plain: plainLine(line), weight: weight(line) }))
    .filter(({ plain }) => plain !== '')
    .sort((a, b) => b.weight - a.weight || b.plain.length - a.plain.length);
  return shorten(lines[0]?.plain ?? plainLine(text), MAX_QUOTE_LENGTH);
}

export function shorten(text: string, length: number): string {
  const characters = [...text];
  if (characters.length <= length) return text;
  const cut = characters.slice(0, length - 1).join('');
  return `${cut.replace(/\s+\S*$/, '')}…`;
}
