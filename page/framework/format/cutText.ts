/** The text's first units, without the first half of a character that doesn't fit. */
export function cutText(text: string, length: number): string {
  return text.slice(0, Math.max(0, length)).replace(/[\uD800-\uDBFF]$/, '');
}

/** A text that is longer ends there, with an ellipsis. */
export function shortenText(text: string, length: number): string {
  return text.length > length ? `${cutText(text, length)}…` : text;
}
