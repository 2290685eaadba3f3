// The blocks that a chat's text is made of. Each knows how it begins and which lines belong to it.
import { isCode, readRow, readWords } from './chatWords';
import { indentOf, isIndented, Lines } from './lines';
import { asLetters } from './standIns';

interface Block {
  begins(lines: Lines): boolean;
  /** Takes its lines, and answers them as the parser is to read them. */
  read(lines: Lines): string[];
}

export const FENCE =
  /^(?<margin>[ \t]*(?:(?:[-*]|\d+[.)])[ \t]+)?)(?<fence>`{3,}(?=[^`]*$)|~{3,}(?=[^~]*$))[ \t]*(?<label>.*)/s;
const QUOTED = /^[ \t]*>(?!>>)/;
/** Also "+ so", but only where it is moved in below another */
export const ITEM = /^[ \t]*(?:[-*]|\d{1,9}[.)]|(?<=[ \t])\+(?=[ \t]+(?:[^\s\d=+-]|\d.*[ \t]\p{L})))(?:[ \t]+|$)/u;
/** "# So" and "## so", but not "# of people", "# people: 5" and, for an administrator, "# apt update" */
const HEADING = /^(?!# [a-z]+(?: [a-z]|: ))#{1,6}[ \t]+\S/;
const RULE = /^(?:---|\*\*\*|___)$/;
/** A line that is wholly bold, and what underlines it */
const TITLE = /^\*\*(?:(?!\*\*).)+\*\*\s*$/;
const UNDERLINE = /^(?:={3,}|-{3,})\s*$/;
const TABLE_RULE = /^(?=.*\|)[-:| \t]+$/;

/** A mark at its start, which the parser finds first, would take the row with it. */
const isRow = (line: string) => line.includes('|') && !QUOTED.test(line) && !FENCE.test(line);
const isTable = (line: string, below: string) => isRow(line) && TABLE_RULE.test(below);
const isTitle = (line: string, below: string) => TITLE.test(line) && UNDERLINE.test(below);
const isText = (line: string, below = '') =>
  line.trim() !== '' &&
  !isTable(line, below) &&
  !isTitle(line, below) &&
  ![FENCE, QUOTED, ITEM, HEADING, RULE].some((mark) => mark.test(line.trimStart()));

/** Ends a block above words, which the parser would take along. */
const gapAbove = (line: string) => (isText(line) ? [''] : []);

const blank: Block = {
  begins: ({ line }) => !line.trim(),
  read(lines) {
    lines.take();
    return [''];
  },
};

/** One word. The parser would take the whole line behind a fence for one, and show no more of it than that. */
const LANGUAGE = /^[\w+#.-]*\s*$/;
const fenceOf = (line: string) => {
  const { margin = '', fence = '', label = '' } = FENCE.exec(line)?.groups ?? {};
  return { margin, fence, label };
};

const code: Block = {
  begins(lines) {
    const { fence, label } = fenceOf(lines.line);
    if (!fence.startsWith('~')) return fence !== '';
    // Tildes are also sent for fun, as "~~~" behind a text, or before "~~~ see you".
    return lines.below !== '' && (LANGUAGE.test(label) || lines.hasTildesBelow);
  },
  read(lines) {
    const { margin, fence, label } = fenceOf(lines.take());
    const inner = lines.takeWhile((line) => !line.trimEnd().endsWith(fence));
    const end = lines.take();
    // People paste their code right between the fences.
    if (end && end.trim() !== fence) inner.push(end.trimEnd().slice(0, -fence.length));
    const language = LANGUAGE.test(label) && inner.join('').trim() ? label : '';
    const edge = margin.replace(/\S/g, ' ');
    if (!language && label) inner.unshift(edge + label);
    const read = [margin + fence + language, ...inner.map((line) => asLetters(line))];
    return end ? [...read, edge + fence] : read;
  },
};

/** "> so" and "> 1. so", but not ">_<", "> 90%" or ">>> import os" */
const QUOTATION = /^[^\p{L}\p{N}]*(?:\d+[.)] .*)?\p{L}/u;
const quotation: Block = {
  // Of two lines, one with a word is enough.
  begins: ({ line, below }) =>
    QUOTED.test(line) && (QUOTATION.test(line) || (QUOTED.test(below) && /\p{L}/u.test(line + below))),
  read(lines) {
    const indent = lines.line.slice(0, indentOf(lines.line));
    const quoted = lines.takeWhile((line) => QUOTED.test(line)).map((line) => line.replace(/^[ \t]*> ?/, ''));
    return [readBlocks(quoted).replace(/^/gm, `${indent}> `), ...gapAbove(lines.line)];
  },
};

const table: Block = {
  begins: ({ line, below }) => isTable(line, below),
  read: (lines) => [...lines.takeWhile(isRow).map(readRow), ...gapAbove(lines.line)],
};

const title: Block = {
  begins({ secondAbove, above, line, below }) {
    if (!isTitle(line, below)) return false;
    // "-----" above and below is a frame, unless the upper one underlines a title too.
    return above.trimEnd() !== below.trimEnd() || TITLE.test(secondAbove);
  },
  read(lines) {
    const words = readWords(lines.take());
    return lines.take().startsWith('=') ? [`# ${words}`] : [words, '', '---'];
  },
};

const rule: Block = {
  begins: ({ line }) => RULE.test(line),
  read(lines) {
    lines.take();
    return ['', '---'];
  },
};

/** "ufw disable", "0 3 * * * run", "[mysqld]" and "# so" */
const COMMAND = /^(?:[a-z$@]|\*?[./]|[\d*]+ [\d*])[ -~]*[^.!?]$|^\[.+\]$|^# /;
const heading: Block = {
  begins({ above, line, below }) {
    // "# so" right below a line, or right above code, is a comment.
    const isComment = line.startsWith('# ') && (above.trim() !== '' || COMMAND.test(below) || isCode(below));
    return HEADING.test(line) && !isComment;
  },
  read: (lines) => [lines.take().replace(/[^#\s].*/s, readWords)],
};

/** Whoever moves lines in without a list has pasted them. */
const pasted: Block = {
  begins: ({ line, isInList }) => isIndented(line) && !isInList,
  read(lines) {
    // Below "So:" and a blank line they are a block of code.
    const isCodeBlock = /^(?: {4}|\t)[!-~]/.test(lines.line) && !lines.above.trim() && /[:：]$/.test(lines.secondAbove);
    return lines.takeWhile(isIndented).map((line) => asLetters(isCodeBlock ? line : asLetters(line, /^[ \t]+/)));
  },
};

/** What is moved in further than the words of the first line was pasted so. */
const readLines = (first: string, more: readonly string[], width: number) =>
  readWords(
    [first, ...more.map((line) => line.slice(0, width) + asLetters(line.slice(width), /^[ \t]{2,}/))].join('\n'),
  );

const item: Block = {
  begins: ({ line, isInList }) => isInList && ITEM.test(line),
  read(lines) {
    const first = lines.take();
    const mark = ITEM.exec(first)?.[0] ?? '';
    const more = lines.takeWhile(
      (line, below) => isText(line, below) && !ITEM.test(line) && indentOf(line) > indentOf(first),
    );
    const read = mark + readLines(first.slice(mark.length), more, mark.length);
    // In "  - 小李⏎  请假：小赵", the second line is no part of the item.
    const isWordsBelow = isIndented(lines.line) && !ITEM.test(lines.line);
    return isWordsBelow ? [read, ...gapAbove(lines.line)] : [read];
  },
};

/** Whatever begins nothing else */
const words: Pick<Block, 'read'> = {
  read(lines) {
    const first = lines.take();
    const more = lines.takeWhile(
      (line, below) => isText(line, below) && !ITEM.test(line) && isIndented(line) === lines.isInList,
    );
    return [readLines(first, more, indentOf(first))];
  },
};

/** The first that begins with the next line has it. */
const BLOCKS = [blank, code, quotation, table, title, rule, heading, pasted, item];

/** "- so", "1. so" and "- \(5\)", but not "- 5", "* = so", "01. so", "2024. 5. 1." or "+ 1" */
const FIRST_ITEM = /^[ \t]*(?:[-*]|(?!0\d)\d{1,9}[.)])[ \t](?!=).*[a-z`\\\u0080-\uffff]/i;
/** "ports:" and a comment's start, and what is moved in below them */
const CODE_START = /^[ \t]|^[a-z][\w.-]*:$|^\/\*/;

function startsList({ above, line, below, isOnlyOne }: Lines): boolean {
  // "* optional" alone is a note, and "+ so" beside "- so" a difference.
  const isSign = (isOnlyOne && line.startsWith('*')) || above.startsWith('+') || below.startsWith('+');
  return FIRST_ITEM.test(line) && !isSign && !(isIndented(line) && CODE_START.test(above.trimEnd()));
}

/** A line belongs to the list above it only if it is written so. */
const staysInList = (line: string) => line === '' || isIndented(line) || ITEM.test(line);

export function readBlocks(written: readonly string[]): string {
  const lines = new Lines(written);
  const read: string[] = [];
  while (!lines.isAtEnd) {
    const isInList = lines.isInList ? staysInList(lines.line) : startsList(lines);
    // The parser needs a blank line to see where a list begins and ends.
    if (isInList !== lines.isInList) read.push('');
    lines.isInList = isInList;
    const block = BLOCKS.find((each) => each.begins(lines)) ?? words;
    read.push(...block.read(lines));
  }
  return read.join('\n');
}
