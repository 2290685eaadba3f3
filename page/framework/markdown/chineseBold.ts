import type { Nodes, Root } from 'mdast';
import { type Run, replaceNodes } from './steps';

/** A mark that no text holds. It leaves the tree again. */
const JOINT = '\ua8ce';
const BOLD_EDGE = /(?<![*\\])\*\*(?!\*)/g;
const LETTER = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u;
const MARK = /[\p{P}\p{S}]/u;

/**
 * The parser tells the two ends of bold text apart by blanks, which Chinese has none of: it leaves the stars of
 * "**注意：**请看" where they are. With another mark between the stars and the letter it knows.
 */
export function jointBoldText(text: string): string {
  if (!text.includes('**') || text.includes(JOINT)) return text;
  return text.split('\n').map(jointLine).join('\n');
}

function jointLine(line: string): string {
  let isInside = false;
  return line.replace(BOLD_EDGE, (stars, at: number) => {
    isInside = !isInside;
    const [before, after] = [line.charAt(at - 1), line.charAt(at + stars.length)];
    if (isInside) return LETTER.test(before) && MARK.test(after) ? JOINT + stars : stars;
    return MARK.test(before) && LETTER.test(after) ? stars + JOINT : stars;
  });
}

export const withoutJoints = (text: string) => text.replaceAll(JOINT, '');

export const withoutJointsPlugin = () => (tree: Root, run: Run) => {
  if (!String(run.value).includes(JOINT)) return;
  replaceNodes<Nodes>(tree, (node) => {
    if ('value' in node) node.value = withoutJoints(node.value);
    if ('url' in node) node.url = withoutJoints(node.url);
    if ('alt' in node && node.alt) node.alt = withoutJoints(node.alt);
    return undefined;
  });
};
