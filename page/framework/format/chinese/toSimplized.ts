import { SIMPLIFIED, TRADITIONAL } from './scriptTable';

const simplifiedForms = new Map([...TRADITIONAL].map((character, index) => [character, SIMPLIFIED.charAt(index)]));

/** Replaces traditional characters by simplified ones, one for one, so positions in the text stay valid. */
export function toSimplized(text: string): string {
  return text.replace(/[\u4e00-\u9fff]/g, (character) => simplifiedForms.get(character) ?? character);
}
