// Markdown eats backslashes, references to characters and indentation. A chat keeps them in the tree until it is known
// what they mean.
import type { Nodes, Root } from 'mdast';
import type { Processor } from 'unified';
import { extendParser, replaceNodes, type TreeBuilding } from '@/framework/markdown/steps';
import { COMMAND } from './marks';

/** Stands in a text for the backslash of an escape. The parser lets no text bring it along. */
export const ESCAPE = '\0';

/** What the parser would read. Each has a stand-in: one of the codes that no character has, so it counts as a letter. */
const SIGNS = '\\*_~`[]<&$';
const STAND_IN = 0xfdd0;

/** Hides a text from the parser: "_li_" would lose its ends, and "[有品位](!)" be a link. */
export const asLetters = (text: string) =>
  text.replace(/[\\*_~`[\]<&$]/g, (sign) => String.fromCharCode(STAND_IN + SIGNS.indexOf(sign)));
export const asSigns = (text: string) =>
  text.replace(/[\ufdd0-\ufdd9]/g, (letter) => SIGNS.charAt(letter.charCodeAt(0) - STAND_IN));

type Building = ThisParameterType<NonNullable<NonNullable<TreeBuilding['exit']>[string]>>;

const HOLDS_LINES = ['paragraph', 'heading', 'emphasis', 'strong', 'delete', 'fragment'];
/** "&#42;" hides a star. Whoever writes "&nbsp;" is more likely to mean these six signs. */
const HIDES_SIGN = /^&(?:#|dollar;)/i;

/** In the address of a link, say, where nothing is read and all is used. */
function isInAddress({ stack }: Building): boolean {
  const owner = stack[stack.findLastIndex(({ type }) => type === 'fragment') - 1];
  return owner !== undefined && (/^(?:image|definition|code)$/.test(owner.type) || 'label' in owner);
}

const typedSigns: TreeBuilding = {
  enter: {
    characterReference(token) {
      this.enter({ type: 'text', value: '' }, token);
    },
  },
  exit: {
    escapeMarker() {
      const text = this.stack.at(-1);
      if (text?.type === 'text' && !isInAddress(this)) text.value += ESCAPE;
    },
    characterReference(token) {
      const text = this.stack.at(-1);
      const typed = this.sliceSerialize(token);
      if (text?.type === 'text' && !isInAddress(this)) {
        text.value = HIDES_SIGN.test(typed) && SIGNS.includes(text.value) ? asLetters(text.value) : typed;
      }
      this.exit(token);
    },
    linePrefix(token) {
      const holder = this.stack.at(-1);
      if (!holder || !HOLDS_LINES.includes(holder.type) || isInAddress(this)) return;
      this.config.enter.data?.call(this, token);
      this.config.exit.data?.call(this, token);
    },
  },
};

export function typedSignsPlugin(this: Processor): void {
  extendParser(this, [], [typedSigns]);
}

/** As TeX reads it. No character changes its place. */
export const withBackslashes = (text: string) => text.replaceAll(ESCAPE, '\\');

/** What the parser, or whoever wrote the text, could have taken for a mark: there a backslash is an escape. Not "5 \* 3". */
const ESCAPED_MARK = new RegExp(
  `${ESCAPE}(?=${[
    /`/,
    /\*(?!\/|\.\S|(?<=\s\0\*)\s)/,
    /_[\p{L}\p{N}_\0]|(?<=[\p{L}\p{N}_]\0)_/u,
    /~\0?~|(?<=~\0)~/,
    /\[[^[\]\n]{0,999}\][([:]/,
    /(?<=\[[^[\]\n]{0,99}\0)\][([:]/,
    /!\0?\[/,
    /<[!/?a-z][^<>\n\0]{0,999}>/,
    /&#?\w+;/,
    /\$(?:\d|[^\s$][^$\n]*\0\$|(?<=\0\$[^\s$][^$\n]{0,99}\0\$))/,
    /(?<=^[ \t]*\0)(?:[-+*]\s|#{1,6}\s|>)/,
    /(?<=^[ \t]*\d{1,9}\0)[.)]/,
  ]
    .map(({ source }) => source)
    .join('|')})`,
  'gimu',
);
/** In the line of "C:\My files\_a" or "..\*", no backslash is an escape. */
const PATH = /(?<![\w)\]\0\\])(?:[a-z]:|\.{1,2}|\0\\)[\0\\]/i;
/** Nor in "rm \*". */
const ARGUMENT = new RegExp(`${COMMAND.source}${ESCAPE}`);
/** Nor in the word of "^\d+\*", "'\*'" or "\(\*\)", where one stands before what is no mark, or among other signs. */
const PATTERN =
  /\\[\p{L}\p{N}]|(?<!^\d+)\0[.)]|\0(?:["'%(),/:;=?@^{|}]|.[{+]|\*(?:\/|\.\S))|[%^]\0|\(\?[!:<=]|["']\0.["']|[.\])][*+]/u;

/** Settles what was kept: an escape that is meant hides its backslash, and any other shows it. */
export const settleSignsPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node, parent) => {
    if (node.type === 'text' && node.value.includes(ESCAPE)) {
      const next = 'children' in parent && parent.children[(parent.children as Nodes[]).indexOf(node) + 1];
      // "Look\![at this](https://a.io)": without its backslash, the sign would make a picture of the link.
      const opening = next && next.type === 'link' ? '[' : '';
      node.value = settle(node.value + opening).slice(0, -opening.length || undefined);
    }
    if ('value' in node) node.value = asSigns(node.value);
    if ('url' in node) node.url = asSigns(node.url);
    return undefined;
  });

function settle(text: string): string {
  return text
    .split(/(\n)/)
    .flatMap((line) => (PATH.test(line) || ARGUMENT.test(line) ? withBackslashes(line) : line.split(/(\s+)/)))
    .map((word) => (PATTERN.test(word) ? withBackslashes(word) : word))
    .join('')
    .replace(ESCAPED_MARK, '')
    .replaceAll(ESCAPE, '\\');
}
