import { ALIGNED } from './reading/alignedBlanks';

/** Two dollars around a backslash, a power or an index; double dollars; a code block of mathematics. */
export const MAY_HOLD_FORMULA = /\$[^$\\^_]*[\\^_][^$]*\$|\$\$|(?:```|~~~)[ \t]*math/;

/** Without the blanks around it, except where its lines are indented together. */
export function trimText(text: string): string {
  const lines = text.trimEnd().replace(/^(?:[^\S\n]*\n)+/, '');
  return /^[^\S\n]+.*\n[^\S\n]/.test(lines) ? lines : lines.trimStart();
}

/** Of signs alone, like "***", ">_<" and "---", a formatted text would leave nothing to see. */
export const holdsWords = (text: string) =>
  /[a-z\d\u0080-\uffff]/i.test(text) || /^(`{3,}|~{3,})\n[\s\S]*\1\s*$/.test(text);

/** One line with nothing in it that the parser would read: no mark, no list or heading, no address of any kind. */
export function isPlainLine(text: string): boolean {
  return !/[\n\r\\`*_~[<&$\ufdd0-\ufdef]|^[-+#>]|^\d+[.)]|:\/\/|www\.|[\w.+-]@/i.test(text) && !ALIGNED.test(text);
}
