import type { Nodes, Root } from 'mdast';
import { type Run, replaceNodes } from '@/framework/markdown/steps';

/** What the parser could take for a mark. */
const SIGNS = '\\*_~`[]<>&$#|=+-.) \t!:';
/**
 * Each has a stand-in: one of the codes that no character has, which the parser takes for a letter. A backslash before the
 * sign would show in code, and change a formula.
 */
const STAND_IN = 0xfdd0;

const letterOf = (sign: string) => (SIGNS.includes(sign) ? String.fromCharCode(STAND_IN + SIGNS.indexOf(sign)) : sign);

/** Hides signs from the parser, or all of what a pattern finds. No character changes its place. */
export const asLetters = (text: string, pattern = /[\\*_~`[\]<>&$#|=+]/g) =>
  text.replace(pattern, (found) => Array.from(found, letterOf).join(''));

export const asSigns = (text: string) =>
  text.replace(/[\ufdd0-\ufde5]/g, (letter) => SIGNS.charAt(letter.charCodeAt(0) - STAND_IN));

/** Shows the hidden signs again, also in the source that the places of the nodes refer to. */
export const showSignsPlugin = () => (tree: Root, run: Run) => {
  run.value = asSigns(String(run.value));
  replaceNodes<Nodes>(tree, (node) => {
    const fields = node as { [Field in 'value' | 'url' | 'title' | 'alt']?: string | null };
    for (const field of ['value', 'url', 'title', 'alt'] as const) {
      if (fields[field]) fields[field] = asSigns(fields[field]);
    }
    return undefined;
  });
};
