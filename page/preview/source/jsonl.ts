import { type Cell, packRow, packTable, TABLE_LIMIT, type Table } from '../table/table';
import { closes, indentJson, isJson, legible, opens, tokensOf } from './jsonTokens';

const SEPARATOR = '\n\n// ---\n\n';
/** The column of the lines that hold no object. */
const VALUE = 'value';
/** How far a line may swell by being indented. */
const MAX_GROWTH = 16;

export interface Jsonl extends Table {
  /** Those that aren't blank, valid or not. */
  lineCount: number;
  /** A file of bare values has none, nor has one with more keys than any sheet. */
  hasTable: boolean;
  /** Every line indented, the invalid ones as they are. */
  code: string;
}

export function parseJsonl(text: string): Jsonl {
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const places = new Map<string, number>();

  function placeOf(key: string): number {
    const place = places.get(key) ?? places.size;
    places.set(key, place);
    return place;
  }

  const rows = lines
    .filter((line) => line !== 'null' && isJson(line))
    .map((line) => packRow(Object.entries(recordOf(line)).map(([key, text]): Cell => [placeOf(key), text])));

  const columns = [...places.keys()];
  const hasTable = columns.length <= TABLE_LIMIT.columns && columns.some((key) => key !== VALUE);
  return {
    ...packTable(hasTable ? columns : [], rows),
    lineCount: lines.length,
    hasTable,
    code: lines.map((line) => indentJson(line, line.length * MAX_GROWTH)).join(SEPARATOR),
  };
}

/** The text of each member. It has no prototype, since a key may be "__proto__". */
function recordOf(line: string): Record<string, string> {
  const tokens = [...tokensOf(line)];
  if (tokens[0] !== '{') return { [VALUE]: cellOf(tokens) };

  const record: Record<string, string> = Object.create(null);
  let [depth, start] = [0, 1];
  for (const [place, token] of tokens.entries()) {
    if (depth === 1 && (token === ',' || token === '}')) {
      const [key, , ...value] = tokens.slice(start, place);
      if (key) record[JSON.parse(key)] = cellOf(value);
      start = place + 1;
    }
    if (opens(token)) depth++;
    else if (closes(token)) depth--;
  }
  return record;
}

function cellOf(tokens: string[]): string {
  const [first = ''] = tokens;
  if (first === 'null') return '';
  if (first.startsWith('"')) return JSON.parse(first);
  return tokens.map(legible).join('');
}
