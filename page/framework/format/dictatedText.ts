import { cutText } from './cutText';

export interface TextRange {
  from: number;
  to: number;
}

/** Where a dictated text belongs: at the range's start, in place of the range, or in place of everything. */
export type DictationTarget = 'insert' | 'selection' | 'all';

/** Merges as much of a dictated text as fits into a field's text. Without a range it goes to the end. */
export function withTranscription(
  current: string,
  dictated: string,
  target: DictationTarget,
  range?: TextRange,
  limit = Number.POSITIVE_INFINITY,
): string {
  if (target === 'all') return cutText(dictated, limit);
  const from = range?.from ?? current.length;
  const before = current.slice(0, from);
  const after = current.slice(target === 'selection' && range ? range.to : from);
  return before + cutText(dictated, limit - before.length - after.length) + after;
}
