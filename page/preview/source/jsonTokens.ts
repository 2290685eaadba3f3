// JSON is shown from its own tokens. Parsed and printed again, a long id would come out as another number.

import { withoutPiles } from '@/imClient/foreignJson';

const WHITE_SPACE = ' \t\r\n';
const PUNCTUATION = '{}[]:,';
const SCALAR_END = WHITE_SPACE + PUNCTUATION;
const INDENT = '  ';

/** Indentation grows with the square of the depth. A text that would swell beyond both bounds stays as it is. */
const MAX_GROWTH = { factor: 4, length: 1_000_000 };

export function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

export const opens = (token: string) => token === '{' || token === '[';

export const closes = (token: string) => token === '}' || token === ']';

/** Of a valid text only. */
export function* tokensOf(json: string): Generator<string> {
  for (let start = 0, end = 1; start < json.length; start = end++) {
    const first = json.charAt(start);
    if (WHITE_SPACE.includes(first)) continue;
    if (first === '"') {
      while (json[end] !== '"') end += json[end] === '\\' ? 2 : 1;
      end++;
    } else if (!PUNCTUATION.includes(first)) {
      while (end < json.length && !SCALAR_END.includes(json.charAt(end))) end++;
    }
    yield json.slice(start, end);
  }
}

/** Many writers escape all that isn't ASCII, which nobody can read. What was escaped may be a pile of marks, too. */
export function legible(token: string): string {
  return token.includes('\\') ? withoutPiles(JSON.stringify(JSON.parse(token))) : token;
}

/** Indented by two spaces. What isn't JSON stays as it is. */
export function indentJson(
  text: string,
  maxLength = Math.max(MAX_GROWTH.length, text.length * MAX_GROWTH.factor),
): string {
  if (!isJson(text)) return text;
  let indented = '';
  let previous = '';
  let depth = 0;
  for (const token of tokensOf(text)) {
    if (closes(token)) depth--;
    if (previous === ',' || opens(previous) !== closes(token)) indented += `\n${INDENT.repeat(depth)}`;
    indented += token === ':' ? ': ' : legible(token);
    if (indented.length > maxLength) return text;
    if (opens(token)) depth++;
    previous = token;
  }
  return indented;
}
