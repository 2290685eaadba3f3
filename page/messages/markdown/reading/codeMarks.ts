// Which words between backticks are code in a sentence. Shells, queries and scripts have backticks of their own.
import { isArgument, isInString, lineAround, type Marked, type Range, SENTENCE } from './marks';

/** Whether the stretch, which begins and ends with its backticks, is shown as code. */
export function isCode(source: string, range: Range): boolean {
  const marked = { words: source.slice(...range), ...lineAround(source, range) };
  const before = marked.before.replace(/`[^`]+`/g, '');
  return !isValue(marked) && !isArgument(marked) && !isInString({ ...marked, before }) && !isInQuery(source, range);
}

/** "sql`a b`", "log(`a`, `b`)", "FILE=`date`", "`date`.log", "if [ `id` ]", "return `a`;", "a ? `b` : `c`" and "/`(a)`/". */
const isValue = ({ before, words, after }: Omit<Marked, 'marks'>) =>
  (/\w$/.test(before) && /\s|\$\{/.test(words)) ||
  /\w(?:=\{?|\((?:[^()]*,\s*)?)$|\s\?\s(?:[^?]*\s:\s)?$|\bif\s\[\s$|\w=`[^`]*`\S*$|`[@_]$/.test(before) ||
  /^(?:[.@_][\w`]|;\sdo\s)/.test(after) ||
  (/[\w\]]\s*=\s*$/.test(before) && /^\s*(?:[;,)]|$)/.test(after)) ||
  (/\breturn\s$/.test(before) && /^;$/.test(after)) ||
  // "按 ` 键再按 ` 键" and "use ``` to open and ``` to close"
  (/^(`|```) [^`]+ \1$/.test(words) && /\S/.test(before + after)) ||
  // The branches of a tree, "`-- a", and "no rule for `a', needed by `b'"
  /^`(?:--\s|\(\[\^`$|[^`'\s]+'[\s,].*\s`$)/.test(words);

/** As much of a text as tells a query. */
const STATEMENT = 500;

/** Of all code only the marks, as "SELECT `` FROM ``". */
const QUERY = new RegExp(
  [
    /\b(?:FROM|JOIN|WHERE|(?:GROUP|ORDER)\s+BY|(?:ALTER|CREATE|DROP|GRANT|INSERT|SHOW)\s+[A-Z]{3,}|UPDATE\s+\S*\s+SET)\s/,
    /\bKEY\s+[`(]|\bNOT\s+NULL\b|(?:^|[\n;])\s*(?:DESC|TRUNCATE|USE)\s+``\s*(?:;|$)/,
    /\b(?:delete\s+from|insert\s+into|select\s+``(?:,\s+``)*\s+from|update\s+\S+\s+set|where\s+``\s+(?:[<=>]|in|is|like))\s/,
  ]
    .map(({ source }) => source)
    .join('|'),
);

/** "SELECT `id` FROM `users`", but not "Select `Open` from the menu". */
function isInQuery(source: string, [start, end]: Range): boolean {
  const before = source.slice(Math.max(0, start - STATEMENT), start).split(/\n\s*\n|;\s*\n/);
  const [after = ''] = source.slice(end, end + STATEMENT).split(/\n\s*\n|;\s*\n/, 1);
  const statement = [before.at(-1), after].map((part) => part?.replace(/`[^`]+`/g, '``')).join('``');
  return QUERY.test(statement) && !SENTENCE.test(statement);
}
