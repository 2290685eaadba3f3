// What a chat reads differently from a document. People paste commands, paths and patterns between their sentences, so a
// sign is a mark of Markdown only where its writer must have meant one. All others are hidden from the parser, which
// does the rest: where either could be meant, the text shows as typed.
import { isCode, readEscaped, readRow, readWords } from './chatWords';
import { asLetters } from './standIns';

/** "**Notes 2\.0**" above its address, as the forwarding of documents writes it */
const DOCUMENT = /^\*\*.+\*\*\n\[https?:.+\]\(<https?:\S+>\)$/;
/** A formula that has its lines to itself */
const FORMULA = /^([ \t>]*)(?:\$\$|\\\[)[ \t]*\n(?:\1(?!\\\[).+\n)+?\1(?:\$\$|\\\])[ \t]*$/gm;

/** Lines moved in alike, one below the other */
const SIGNED = /^([ \t]+)[-+=] .*(?:\n\1[-+=] .*)+/gm;

/** A text as the parser is to read it. */
export function asMeant(text: string): string {
  // "~~See you~~" is said softly. Nobody sends what is struck as a whole.
  if (/^~~[^~]+~~$/.test(text)) return asLetters(text);
  const words = DOCUMENT.test(text) ? readEscaped(text) : text;
  // "- b" is no item there, and blanks at a line's end mean nothing.
  const written = words.replace(FORMULA, (formula) =>
    asLetters(formula.replace(/(?<=\S)[ \t]+$/gm, ''), /[-*](?<=^[ \t>]*.)(?=\s)/gm),
  );
  // Beside "- so" or above "= 5", "+ so" is a difference or a sum.
  const counted = written.replace(SIGNED, (lines) =>
    /^[ \t]+[-=]/m.test(lines) ? asLetters(lines, /(?<=^[ \t]+)\+/gm) : lines,
  );
  return readBlocks(withoutLooseNotes(withFencesApart(counted)).split(/\r\n?|\n/));
}

/** A fence that is only spoken of, as in "begin with ` ``` `" */
const NAMED = /(?<!`)(?<=["'`|] ?)```(?!`)(?= ?["'`|])/g;
/** Lines of quotations, blocks whose fence begins its line, and any other code between fences */
const FENCED =
  /^[ \t]*>.*|^[ \t]*(?:(?:[-*]|\d+[.)])[ \t]+)?(`{3,})[^`\n]*\n(?:[\s\S]*?\1[ \t]*$|[\s\S]*)|(?<!`)```(?!`)([\s\S]*?)(?<!`)```(?!`)[ \t]*\n?/gm;

/** The parser knows code of several lines only by a fence that begins its line. People write "So: ```(a⏎b)``` is it". */
function withFencesApart(written: string): string {
  const text = written.replace(NAMED, (fence) => asLetters(fence));
  // Where one has no partner, as in "put ``` around it", nobody can tell which.
  if ((text.match(/(?<!`)```(?!`)/g)?.length ?? 0) % 2 > 0) return text;
  return text.replace(FENCED, (all, _, code: string | undefined, at: number) => {
    if (!code?.includes('\n')) return all;
    const words = text.slice(text.lastIndexOf('\n', at) + 1, at);
    if (FENCE.test(`${words}\`\`\``) || /^[ \t]+(?![-+*\d \t])[^`]*$/.test(words)) return all;
    const edge = (ITEM.exec(words)?.[0] ?? words.slice(0, indentOf(words))).replace(/\S/g, ' ');
    // The parser begins no block where another backtick stands in the fence's line, and drops the blanks there.
    const opening = /^(?:[ \t]{2}|.*`)/.test(code) ? '```\n' : '```';
    const block = `${opening}${code}\`\`\``.replace(/^/gm, edge);
    // What follows in its line still belongs to the item.
    return `\n${block}\n${all.endsWith('\n') ? '' : edge}`;
  });
}

const FENCE = /^([ \t]*(?:(?:[-*]|\d+[.)])[ \t]+)?)(`{3,}(?=[^`]*$)|~{3,}(?=[^~]*$))[ \t]*(.*)/s;
/** One word. The parser would take the whole line behind a fence for one, and show no more of it than that. */
const LANGUAGE = /^[\w+#.-]*\s*$/;
const QUOTED = /^[ \t]*>(?!>>)/;
/** "> so" and "> 1. so", but not ">_<", "> 90%" or ">>> import os" */
const QUOTATION = /^[^\p{L}\p{N}]*(?:\d+[.)] .*)?\p{L}/u;
/** Also "+ so", but only where it is moved in below another */
const ITEM = /^[ \t]*(?:[-*]|\d{1,9}[.)]|(?<=[ \t])\+(?=[ \t]+(?:[^\s\d=+-]|\d.*[ \t]\p{L})))(?:[ \t]+|$)/u;
/** "- so", "1. so" and "- \(5\)", but not "- 5", "* = so", "01. so", "2024. 5. 1." or "+ 1" */
const FIRST_ITEM = /^[ \t]*(?:[-*]|(?!0\d)\d{1,9}[.)])[ \t](?!=).*[a-z`\\\u0080-\uffff]/i;
/** "# So" and "## so", but not "# of people", "# people: 5" and, for an administrator, "# apt update" */
const HEADING = /^(?!# [a-z]+(?: [a-z]|: ))#{1,6}[ \t]+\S/;
const RULE = /^(?:---|\*\*\*|___)$/;
/** A line that is wholly bold, and what underlines it */
const TITLE = /^\*\*(?:(?!\*\*).)+\*\*\s*$/;
const UNDERLINE = /^(?:={3,}|-{3,})\s*$/;
const TABLE_RULE = /^(?=.*\|)[-:| \t]+$/;

/** "ufw disable", "0 3 * * * run", "[mysqld]" and "# so" */
const COMMAND = /^(?:[a-z$@]|\*?[./]|[\d*]+ [\d*])[ -~]*[^.!?]$|^\[.+\]$|^# /;
/** "ports:" and a comment's start, and what is moved in below them */
const CODE_START = /^[ \t]|^[a-z][\w.-]*:$|^\/\*/;

/** Of two lines, one with a word is enough. */
const isQuotation = (line: string, next: string) =>
  QUOTED.test(line) && (QUOTATION.test(line) || (QUOTED.test(next) && /\p{L}/u.test(line + next)));
/** A mark at its start, which the parser finds first, would take the row with it. */
const isRow = (line: string) => line.includes('|') && !QUOTED.test(line) && !FENCE.test(line);
const isTable = (line: string, next: string) => isRow(line) && TABLE_RULE.test(next);
const isTitle = (line: string, next: string) => TITLE.test(line) && UNDERLINE.test(next);
const indentOf = (line: string) => /^[ \t]*/.exec(line)?.[0].length ?? 0;
const isIndented = (line: string) => indentOf(line) > 0;
const isText = (line: string, next = '') =>
  line.trim() !== '' &&
  !isTable(line, next) &&
  !isTitle(line, next) &&
  ![FENCE, QUOTED, ITEM, HEADING, RULE].some((block) => block.test(line.trimStart()));

function readBlocks(lines: readonly string[]): string {
  const read: string[] = [];
  const lastFence = lines.findLastIndex((line) => line.trim() === '~~~');
  let isInList = false;
  let at = 0;
  /** The next line, and those below it as long as they belong to it. */
  const take = (belongs: (line: string, next: string) => boolean = () => false) => {
    const start = at++;
    while (at < lines.length && belongs(lines[at] ?? '', lines[at + 1] ?? '')) at++;
    return lines.slice(start, at);
  };
  /** The parser would take the next line along. */
  const endBlock = () => {
    if (isText(lines[at] ?? '')) read.push('');
  };

  while (at < lines.length) {
    const [line = '', next = ''] = lines.slice(at, at + 2);
    const before = lines[at - 1]?.trimEnd() ?? '';
    const indent = line.slice(0, indentOf(line));
    const [, margin = '', fence = '', label = ''] = FENCE.exec(line) ?? [];
    // "* optional" alone is a note, and "+ so" beside "- so" a difference.
    const isSign = (lines.length === 1 && line.startsWith('*')) || before.startsWith('+') || next.startsWith('+');
    const startsList = FIRST_ITEM.test(line) && !isSign && !(indent && CODE_START.test(before));
    const isItem: boolean = isInList ? ITEM.test(line) : startsList;
    // "# so" right below a line, or right above code, is a comment.
    const isComment = line.startsWith('# ') && (before !== '' || COMMAND.test(next) || isCode(next));

    // A line belongs to the list above it only if it is written so. The parser needs a blank line to see that.
    if (isItem !== isInList && (isItem || (line && !indent))) {
      isInList = isItem;
      read.push('');
    }

    if (!line.trim()) {
      take();
      read.push('');
    } else if (fence.startsWith('`') || (fence && next && (LANGUAGE.test(label) || at < lastFence))) {
      // People paste their code right between the fences.
      const [, ...code] = take((each) => !each.trimEnd().endsWith(fence));
      const [end] = take();
      if (end && end.trim() !== fence) code.push(end.trimEnd().slice(0, -fence.length));
      const language = LANGUAGE.test(label) && code.join('').trim() ? label : '';
      const edge = margin.replace(/\S/g, ' ');
      if (!language && label) code.unshift(edge + label);
      read.push(margin + fence + language, ...code.map((each) => asLetters(each)));
      if (end) read.push(edge + fence);
    } else if (isQuotation(line, next)) {
      const quoted = take((each) => QUOTED.test(each)).map((each) => each.replace(/^[ \t]*> ?/, ''));
      read.push(readBlocks(quoted).replace(/^/gm, `${indent}> `));
      endBlock();
    } else if (isTable(line, next)) {
      read.push(...take(isRow).map(readRow));
      endBlock();
    } else if (isTitle(line, next) && (before !== next.trimEnd() || TITLE.test(lines[at - 2] ?? ''))) {
      read.push((next.startsWith('=') ? '# ' : '') + readWords(line));
      if (next.startsWith('-')) read.push('', '---');
      at += 2;
    } else if (RULE.test(line)) {
      take();
      read.push('', '---');
    } else if (HEADING.test(line) && !isComment) {
      read.push(...take().map((each) => each.replace(/[^#\s].*/s, readWords)));
    } else if (indent && !isInList) {
      // Whoever moves lines in without a list has pasted them. Below "So:" and a blank line they are a block of code.
      const isBlock = /^(?: {4}|\t)[!-~]/.test(line) && !before && /[:：]$/.test(lines[at - 2] ?? '');
      read.push(...take(isIndented).map((each) => asLetters(isBlock ? each : asLetters(each, /^[ \t]+/))));
    } else {
      const mark = isItem ? (ITEM.exec(line)?.[0] ?? '') : '';
      const edge = isItem ? indent.length : 0;
      const [first = '', ...more] = take(
        (each, below) =>
          isText(each, below) && (isInList ? indentOf(each) > edge && !ITEM.test(each) : !isIndented(each)),
      );
      // What is moved in further than the words of its item was pasted so.
      const width = mark.length || indent.length;
      const words = more.map((each) => each.slice(0, width) + asLetters(each.slice(width), /^[ \t]{2,}/));
      read.push(mark + readWords([first.slice(mark.length), ...words].join('\n')));
      // "  - 小李⏎  请假：小赵"
      if (isItem && isIndented(lines[at] ?? '') && !ITEM.test(lines[at] ?? '')) endBlock();
    }
  }
  return read.join('\n');
}

/** "[^1]: so" and "[plan]: https://a.io", which the parser also finds behind the marks of lists and quotations */
const NOTE = /^((?:[-*+> \t]|\d+[.)])*)(\[[^\]\n]+\]):[ \t]*(?=(\S*))/gm;
/** The parser tells labels apart by their letters alone. */
const asLabel = (written: string) => written.replace(/\s+/g, ' ').toLowerCase();

/** What nobody cites would be shown nowhere, as "[Li]: ok", "- [PR]: https://a.io" and "[ERROR]: see https://a.io". */
function withoutLooseNotes(text: string): string {
  if (!text.includes(']:')) return text;
  const cited = new Set(text.match(/\[[^[\]]+\](?!:)/g)?.map(asLabel));
  return text.replace(NOTE, (all, marks: string, label: string, note: string) => {
    const isNote = !marks.trim() && cited.has(asLabel(label)) && (label.startsWith('[^') || /^<?https?:/.test(note));
    return isNote ? all : asLetters(all, /\[/g);
  });
}
