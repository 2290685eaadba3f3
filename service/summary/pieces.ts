/** Every text is streamed in so many pieces. */
export const PIECES = 10;

/** The text with its first `count` pieces. No character is cut in two. */
export function firstPieces(text: string, count: number): string {
  const characters = [...text];
  return characters.slice(0, Math.ceil((characters.length * Math.max(0, count)) / PIECES)).join('');
}

/** Counts from 1. */
export function pieceOf(text: string, number: number): string {
  return firstPieces(text, number).slice(firstPieces(text, number - 1).length);
}
