// Where double dollars stand in their line of the source.

/** Nothing but the marks of a quotation and indentation stand before the position. */
function startsLine(source: string, position: number): boolean {
  let start = position;
  while (start > 0 && ' \t>'.includes(source.charAt(start - 1))) start--;
  return start === 0 || source[start - 1] === '\n';
}

function endsLine(source: string, dollars: number): boolean {
  const rest = /[ \t]*(?:[\r\n]|$)/y;
  rest.lastIndex = dollars + 2;
  return rest.test(source);
}

/** The formula between the two has its lines to itself. */
export function isAnchoredDisplay(source: string, opener: number, closer: number): boolean {
  return startsLine(source, opener) && endsLine(source, closer);
}

/** What closes a stray "$$" in a sentence, lines later and alone in its line, more likely opens a real formula. */
export function mayOpenNextBlock(source: string, opener: number, closer: number): boolean {
  const spansLines = /[\r\n]/.test(source.slice(opener, closer));
  return spansLines && !isAnchoredDisplay(source, opener, closer) && isAnchoredDisplay(source, closer, closer);
}
