import { askWorker } from '@/preview/worker/askWorker';
import type { PatternInput } from './cardTypes';

export interface PatternQuestion {
  pattern: string;
  text: string;
}

const LONGEST_MS = 2000;
/** Each takes a worker. The fields after these go unchecked. */
const MAX_FIELDS = 20;

const startWorker = () => new Worker(new URL('./patternWorker.ts', import.meta.url), { type: 'module' });

/**
 * Holds what was typed against the patterns of the card's author, and answers whether it passes. A pattern that is broken
 * or takes too long checks nothing.
 */
export async function tryPatterns(fields: readonly PatternInput[]): Promise<boolean> {
  const tried = fields.slice(0, MAX_FIELDS).map(async (field) => {
    const { regex: pattern = '', value: text = '' } = field;
    const question: PatternQuestion = { pattern, text };
    const passes = await askWorker<boolean>(
      startWorker,
      question,
      LONGEST_MS,
    )(new AbortController().signal).catch(() => true);
    field.refused = passes ? undefined : text;
    return field.validateValue() ? [] : [field];
  });
  const [first] = (await Promise.all(tried)).flat();
  first?.focus();
  return !first;
}
