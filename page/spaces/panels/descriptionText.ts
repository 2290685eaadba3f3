import { MAX_SPACE_DESCRIPTION_LENGTH } from '../spaceLimits';

export interface TextRange {
  start: number;
  end: number;
}

/** The text's first units, without the first half of a character that doesn't fit. */
export function cutText(text: string, length: number): string {
  return text.slice(0, Math.max(0, length)).replace(/[\uD800-\uDBFF]$/, '');
}

/** Puts as much of a dictated text as fits in place of everything, in place of the selection, or else at the cursor. */
export function withTranscription(description: string, text: string, mode: string, range?: TextRange): string {
  if (mode === 'all') return cutText(text, MAX_SPACE_DESCRIPTION_LENGTH);
  const start = range?.start ?? description.length;
  const before = description.slice(0, start);
  const after = description.slice(mode === 'selection' && range ? range.end : start);
  return before + cutText(text, MAX_SPACE_DESCRIPTION_LENGTH - before.length - after.length) + after;
}
