import katex from 'katex';

/** Formulas come from other people: none may link, load, grow or expand without bounds. */
export const TYPESETTER_OPTIONS = { strict: false, trust: false, maxSize: 10, maxExpand: 100 };

const MATH_LENGTH_CACHE_LIMIT = 256;

/** For the whole page, least recently used first: a streaming text is judged again with every chunk. */
const lengths = new Map<string, number>();

/** How much HTML a formula makes; -1 for one that can't be typeset. */
export function getMathRenderedLength(content: string, displayMode: boolean): number {
  const key = `${displayMode ? 'd' : 'i'}\0${content}`;
  const length = lengths.get(key) ?? measure(content, displayMode);
  lengths.delete(key);
  lengths.set(key, length);
  const [oldest = key] = lengths.keys();
  if (lengths.size > MATH_LENGTH_CACHE_LIMIT) lengths.delete(oldest);
  return length;
}

function measure(content: string, displayMode: boolean): number {
  try {
    return katex.renderToString(content, { ...TYPESETTER_OPTIONS, displayMode, throwOnError: true }).length;
  } catch {
    return -1;
  }
}
