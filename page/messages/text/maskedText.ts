/** Looks like the asterisk of the word filter, and is no mark of Markdown. */
const MASK = '∗';

/** Two masked words would make what stands between them bold, and one alone a line across the message. */
export function withMasks(text: string, written = text, start = 0): string {
  return text.replace(/\*/g, (star, at) => (written[start + at] === star ? star : MASK));
}
