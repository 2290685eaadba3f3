// Where the signs of a document mean something. The parser knows that too, but takes some fifty times as long, and far
// longer for a text that was written to that end. A test holds the two together.

export interface Stretch {
  kind: 'prose' | 'code' | 'dollars';
  text: string;
}

/** Code, a comment or a formula, perhaps in a list: all that follows belongs to it until it is closed. */
const OPENER = /^\s*(?:(?:[-+*]|\d+[.)])\s+)*(`{3,}(?=[^`]*$)|~{3,}|<!--(?!.*-->)|\$\$+(?=[^$]*$))/;
/** A footnote holds indented blocks like any item. */
const LIST_ITEM = /^\s*(?:[-+*]|\d+[.)]|\[\^.+\]:)\s+/;

/** Joined by line breaks, they are the document again. */
export function readStretches(document: string): Stretch[] {
  const lines = document.split(/\r\n?|\n/);
  const stretches: Stretch[] = [];
  let [isAfterBlank, listIndent] = [true, 0];

  for (let start = 0, end = 0; start < lines.length; start = end) {
    const line = lines[start] ?? '';
    const indent = line.replaceAll('\t', '    ').search(/\S/);
    if (isAfterBlank && indent === 0) listIndent = 0;
    const isIndentedCode = isAfterBlank && indent >= listIndent + 4;
    if (!isIndentedCode) listIndent = LIST_ITEM.exec(line)?.[0].length ?? listIndent;
    isAfterBlank = isIndentedCode || indent < 0;

    const mark = (!isIndentedCode && OPENER.exec(line)?.[1]) || '';
    end = mark ? endOf(mark, lines, start) : start + 1;
    const kind = mark.startsWith('$') ? 'dollars' : mark || isIndentedCode ? 'code' : 'prose';
    const text = lines.slice(start, end).join('\n');
    const last = stretches.at(-1);
    if (kind === 'prose' && last?.kind === kind) last.text += `\n${text}`;
    else stretches.push({ kind, text });
  }
  return stretches;
}

function endOf(mark: string, lines: string[], start: number): number {
  const closer = closerOf(mark, lines[start] ?? '');
  let last = start + 1;
  while (last < lines.length && !closer.test(lines[last] ?? '')) last++;
  const isPrice = mark.startsWith('$') && lines[last]?.split('$$')[1]?.trim() !== '';
  return isPrice ? start + 1 : last + 1;
}

function closerOf(mark: string, opener: string): RegExp {
  if (mark === '<!--') return /-->/;
  if (!mark.startsWith('$')) return new RegExp(`^\\s*${mark[0]}{${mark.length},}\\s*$`);
  // No formula of TeX holds a blank line, but the parser allows it one below dollars on their own line.
  return opener.trimEnd().endsWith('$$') ? /\$\$/ : /\$\$|^\s*$/;
}
