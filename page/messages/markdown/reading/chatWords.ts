// Which signs in a line are marks of Markdown. Whatever is none is hidden from the parser.
import { leavesPage } from '@/framework/format/security';
import { bareAddressesIn } from '@/framework/markdown/autolinks';
import { withPlainScheme } from '@/framework/markdown/linkify';
import { labelOf } from '../../clipboard/writtenLinks';
import { BRACKETED, isBracketedTex } from './bracketedTex';
import { replaceCode } from './codeSpans';
import { asLetters } from './standIns';

/** A backslash that hides a mark, and is no part of "C:\_tmp", "^\d+\*$" or "¯\_(ツ)_/¯" */
const ESCAPE = /(?<=^|[\s\p{L}\p{N}“*_~\\])\\([*_~`[\]#>$<!]|[-.|](?=\s))/gu;

const SIGNS_OF_CODE = [
  /(?:^|\s)\/[/*]/, // // Returns `a`
  /^(?:[-+\w.$ ]+=\p{ASCII}*$|=)/u, // a = *b, =SUM("*a*")
  /\w[_=(]``/, // log(`a`)
  /["'](?::\s|\{)/, // {"a": "*b*"}, awk '{print \$2}'
  /^(?:select|insert|INSERT) |\b(?:SELECT|FROM|JOIN|TABLE|LIKE|KEYS) ["'*`]/, // SELECT `a` FROM `b`
  /(?:^|\s)(?:ls|rm|mv|cp|dir|grep|git \w+|-\w+)\s["']?\\?[*_`]/, // ls *a*, -name '*a*', -name \*.log
  /\bUPDATE `` SET\b|^(?:[$#] )?echo ["']?\\?[*_`]/, // UPDATE `a` SET, echo `date`
  /^[a-z].*[^\s*]\* (?:\| [a-z]|~?\/\S+$|\S+\/$)/, // cat *a* | sort, copy *b* /c
];

/** Words between backticks don't make a line code. */
export function isCode(line: string): boolean {
  const sentence = line.replace(/`[^`]+(?:`|$)/g, '``');
  return SIGNS_OF_CODE.some((sign) => sign.test(sentence));
}

/** Behind a blank, or a sign that something can follow, as in "d'*Alice*" */
const START = /(?:^|[\s("“（：，、|[*]|(?:^|\s)\p{L}['’])$/u;
/** A word, which a bracket, an emoji or the like may open */
const WORD = /^(?![\s.,/)´]).{0,3}[\p{L}\p{N}]/u;

/** Marks around words, and whether they are there to format these. */
const FORMATS: readonly [marks: RegExp, isMeant: (before: string, words: string, after: string) => boolean][] = [
  // "*" and （**） stand for themselves.
  [/(?<=(["']))[*_~]+(?=\1)|(?<=[([{“‘（「『【《])[*_~]+(?=[)\]}”’）」』】》])/g, () => false],
  // "**so** much" and "这**很**重要", but not "2**8", "src/**/a", "a/**和b/**", "李**、王**" or "李**先生 王**女士"
  [
    /\*{2,}/g,
    (before, words) =>
      !/^(?:\/|["'”’]?[\s,)\]}）」』】》、，。])/.test(words) &&
      !(before.endsWith('/') && words.endsWith('/')) &&
      !(/\w$/.test(before) && /^[ -~]/.test(words)) &&
      !(/\p{sc=Han}$/u.test(before) && /\p{L}{2}[\s、，]\p{sc=Han}$/u.test(words)),
  ],
  // "so *very* good" and "(_draft_)", but not "a*b*c", "*.js, *.ts" or "snake_case"
  [
    /(?<!\*)\*(?!\*)|\b_+|_+\b/g,
    (before, words, after) => START.test(before) && WORD.test(words) && !/^\.?[\p{L}\p{N}]/u.test(after),
  ],
  // "on ~~Monday~~ Tuesday" and "原价~~99~~", but not "好的~~谢谢~~"
  [/~{2,}/g, (before) => START.test(before) || /原..?$/.test(before)],
];

/** "****1234", "__init__", "_my_bot_" and "_(:з」∠)_" */
const NAME = /^(?:\*{4}|__|_\w+_\w|_\(:)/;

/** Hides the marks that format nothing. */
function readFormats(text: string, [marks, isMeant]: (typeof FORMATS)[number]): string {
  const found = [...text.matchAll(marks)];
  const meant = new Set<number>();
  for (const [place, { 0: mark, index: start }] of found.entries()) {
    const [closing, end = 0] = [found[place + 1]?.[0], found[place + 1]?.index];
    if (meant.has(start) || closing !== mark || NAME.test(text.slice(start, end))) continue;
    const [before, words] = [text.slice(Math.max(0, start - 3), start), text.slice(start + mark.length, end)];
    if (isMeant(before, words, text.slice(end + mark.length))) meant.add(start).add(end);
  }
  return text.replace(marks, (mark, at) => (meant.has(at) ? mark : asLetters(mark)));
}

const FORMULA = /\$\$[^$]+\$\$|(?<!\\)\$(?! )(?=[^$\n]*[\\^_])[^$\n]+\$(?!\w)/g;
/** The words of a link, where its writer escaped some of them */
const LABEL = /(?<=\[)(?=[^[\]]*[\\&])(?:\\.|[^\\[\]`])+(?=\]\(https?:)/g;
/** "wow\![a](https://a.io)" would be a picture without the backslash. */
const NO_PICTURE = /\\!(?=\[[^[\]]*\]\(<?https?:)/g;

/** Words that a program has escaped, so that each sign shows. What stands there unescaped is a mark, but for a dollar. */
export const readEscaped = (words: string) =>
  asLetters(
    words.replace(/\\[^\p{L}\p{N}\s]|&(?:amp|#58);/gu, (sign) => asLetters(labelOf(sign), /./)),
    /\$/g,
  );

/** A paragraph, as the parser is to read it. */
export function readWords(text: string): string {
  return readMarks(hideSigns(text).split('\n').map(readLine).join('\n'));
}

/** In the row of a table, "<br>" and "\|" are marks too. */
export const readRow = (row: string) =>
  row
    .split(/(<br\s*\/?>)/i)
    .map((part, place) => (place % 2 === 1 ? part : readMarks(hideSigns(part, /^`+$|[*_~[\]<&]|\\(?!\|)/g))))
    .join('');

/** Those of code, formulas and links. */
function hideSigns(text: string, signsOfCode = /^`+$|[*_~[\]<&\\]/g): string {
  const hide = (own: string) => asLetters(own, signsOfCode);
  return replaceCode(text.replace(LABEL, readEscaped), hide)
    .replace(FORMULA, hide)
    .replace(BRACKETED, (own, inline, block) => (isBracketedTex(inline, block) ? hide(own) : own))
    .replace(NO_PICTURE, asLetters('!', /!/));
}

function readLine(line: string): string {
  // A mark that begins a block, where none is meant
  const words = asLetters(line, /^[ \t]*(?:(?:[-+*]|#+|\d+[.)])(?=\s|$)|[>=]+|[-*_]+$|~{3,}|`{3,}(?!`|.*```))/);
  // In code, only "**" can still be a mark.
  if (isCode(line)) return asLetters(words, /[\\`~_]|(?<!\*)\*(?!\*)/g);
  const read = words.replace(ESCAPE, (_, sign) => asLetters(sign, /./));
  // Where one is left that doesn't break the line either, all are meant, as in "C:\_tmp".
  return /\\.|[\s|]\\/.test(read) ? asLetters(words, /\\/g) : read;
}

/** The parser would take all up to the next blank for a part of the address. A later step makes a link of it. */
const hideAddresses = (text: string) =>
  bareAddressesIn(text)
    .map((part, place, { [place + 1]: next }) => {
      if (part.type === 'text') return part.content;
      return next?.type === 'text' && /^\S/.test(next.content) ? asLetters(part.text, /[:.*_~$]/g) : part.text;
    })
    .join('');

function readMarks(words: string): string {
  const text = words
    // A link without words would show nothing.
    .replace(/(?<!!)\[[\s\p{DI}]*\]\(<?/gu, (link) => asLetters(link))
    // Brackets make a link only around an address that can be opened, and a picture also around a path of the service.
    .replace(/(!\[[^[\]]*)?\](\(\s*<?)([^\s)\]]*)/g, (_, picture = '', opening, url) => {
      const isMeant = picture
        ? /^(?:https?:|data:|[^:]*\/)/i.test(url)
        : leavesPage(opening.endsWith('<') ? url.replace(/>$/, '') : url);
      return picture + (isMeant ? ']' : asLetters(']')) + opening + withPlainScheme(url);
    })
    // Written so, a dollar begins no formula.
    .replace(/&(?:#36|dollar);/g, () => asLetters('$'));
  // "<https://a.io>" is a link, but not "Li <li@a.io>" or "a < b".
  return FORMATS.reduce(
    readFormats,
    asLetters(hideAddresses(text), /<(?!(?:https?:\/\/|mailto:)[^\s<>]+>)|&|\\(?![\n|])/g),
  );
}
