/**
 * The JSON text that the service's own encoder would write: compact, with sorted keys, so that equal content gives
 * equal text. It is written by hand, because an object that is built anew puts numeric keys first.
 */
export function goCanonicalJSON(value: unknown): string {
  return escapeLikeGo(stringifySortedKeys(value));
}

function stringifySortedKeys(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stringifySortedKeys).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null';
  const members = Object.entries(value).filter(([, member]) => member !== undefined);
  members.sort(([a], [b]) => (a < b ? -1 : 1));
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${stringifySortedKeys(member)}`).join(',')}}`;
}

const ESCAPES = new Map([
  ['<', '\\u003c'],
  ['>', '\\u003e'],
  ['&', '\\u0026'],
  ['\u2028', '\\u2028'],
  ['\u2029', '\\u2029'],
  ['\\b', '\\u0008'],
  ['\\f', '\\u000c'],
]);

/** An escape is matched with its backslash, so that the "b" after an escaped backslash stays a letter. */
function escapeLikeGo(json: string): string {
  return json.replace(/\\.|[<>&\u2028\u2029]/g, (found) => ESCAPES.get(found) ?? found);
}
