import { ALIGNED } from './reading/alignedBlanks';

/** Two dollars around a backslash, a power or an index; double dollars; "\(" and "\["; a code block of mathematics. */
export const MAY_HOLD_FORMULA = /\$[^$\\^_]*[\\^_][^$]*\$|\$\$|\\[([]|(?:```|~~~)[ \t]*math/;

/** Without the blanks around it, except where its lines are indented together. */
export function trimText(text: string): string {
  const lines = text.trimEnd().replace(/^(?:[^\S\n]*\n)+/, '');
  return /^[^\S\n].*\n[^\S\n]/.test(lines) ? lines : lines.trimStart();
}

/** Of signs alone, like "***", ">_<" and "---", a formatted text would leave nothing to see. */
export function holdsWords(text: string): boolean {
  if (/[a-z\d\u0080-\uffff]/i.test(text)) return true;
  const fence = /^(?:`{3,}|~{3,})(?=\n)/.exec(text)?.[0];
  return fence !== undefined && text.slice(fence.length).trimEnd().endsWith(fence);
}

/** One line with nothing in it that the parser would read: no mark, no list or heading, no address of any kind. */
export function isPlainLine(text: string): boolean {
  return !/[\n\r\\`*_~[<&$\ufdd0-\ufdef]|^[-+#>]|^\d+[.)]|:\/\/|www\.|[\w.+-]@/i.test(text) && !ALIGNED.test(text);
}
