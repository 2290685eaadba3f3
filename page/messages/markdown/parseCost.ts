// The parser's work grows with the square of some things, so a few kilobytes of them would hold up the window of
// everybody who scrolls past. They are counted beforehand, too high rather than too low: code counts like any text.

const MAX_LENGTH = 50_000;
const MAX_LINES = 2000;
const MAX_CONTAINERS = 2000;
const MAX_DEPTH = 20;
const MAX_MARKS = 8000;
const MAX_TABLE_CELLS = 5000;
/** What two thousand marks in one paragraph cost. */
const MAX_SEARCH_STEPS = 2000 ** 2;

const LINE_END = /\r\n?|\n/;
const BLANK_LINE = /\n[ \t]*\r?\n/;
/** What opens a quotation, a list item or a footnote, as often as a line begins with it. */
const CONTAINER = /[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])(?:[ \t]|$)|\[\^[^\]\s]+\]:)/gy;
/** A line with a fence behind its words. The code that begins there gets lines of its own, and so does what follows it. */
const LATE_FENCE = /[^ \t\n][ \t]*```.*/g;
/** Each looks back through its paragraph for a partner. An underscore inside a word has none. */
const PAIRED_MARK = /[*~[\]]|(?<![a-z\d])_|_(?![a-z\d])/gi;
const CODE_MARK = /`/g;
/**
 * Each reads to the end of its paragraph when nothing closes it: a comment or the like, the title of a link, and code or a
 * formula whose first sign is escaped, so that it begins with one less than all the others.
 */
const OPENER = /<[!?]|\s\((?![^()]*\))|\\(?:``|\$\$)/g;
/** They may stand in each other's texts, which are settled again at every level. */
const IMAGE = /!\[/g;
const ADDRESS = /(?:https?:\/\/|www\.)\S+/gi;
/** From each start inside an address, the parser tries each end. */
const ADDRESS_START = /:\/\/|www\./gi;
const ADDRESS_END = /[!"'),.:;?&]/g;
/** Where a mail address could begin, the parser looks back for a bracket that is still open. */
const BRACKET_OR_WORD = /[[\]]|(?<![\w.+/-])[\w.+-]/g;
/** It takes as long as one look at a mark. */
const LOOKS_BACK = 10;
const CELL_EDGE = /\|/g;
const TABLE_RULE = /^[-|:> \t]+$/;

/** Whether a text is better shown as typed than read as Markdown. */
export function isTooCostlyToParse(text: string): boolean {
  if (text.length > MAX_LENGTH) return true;
  const depths = text.split(LINE_END).map((line) => count(line, CONTAINER));
  const blocks = text.split(BLANK_LINE);
  return (
    depths.length + 2 * count(text, LATE_FENCE) > MAX_LINES ||
    Math.max(...depths) > MAX_DEPTH ||
    sum(depths) > MAX_CONTAINERS ||
    count(text, PAIRED_MARK) + count(text, CODE_MARK) > MAX_MARKS ||
    sum(blocks.map(tableCellsOf)) > MAX_TABLE_CELLS ||
    sum(blocks.map(searchStepsOf)) > MAX_SEARCH_STEPS
  );
}

/** Short rows are filled up, so the rule under the head says how wide each is. */
function tableCellsOf(block: string): number {
  const lines = block.split(LINE_END);
  const width = Math.max(...lines.map((line) => (TABLE_RULE.test(line) ? count(line, CELL_EDGE) : 0)));
  return Math.max(lines.length * width, count(block, CELL_EDGE));
}

function searchStepsOf(block: string): number {
  const addresses = block.match(ADDRESS) ?? [];
  return sum([
    count(block, PAIRED_MARK) ** 2,
    count(block, IMAGE) ** 3,
    count(block, OPENER) * block.length,
    wordsInBrackets(block) ** 2 / LOOKS_BACK,
    ...addresses.map((address) => count(address, ADDRESS_START) * count(address, ADDRESS_END) ** 2),
  ]);
}

/** As many as follow one bracket before it is closed. */
function wordsInBrackets(block: string): number {
  let [depth, words, most] = [0, 0, 0];
  for (const [sign] of block.includes('[') ? block.matchAll(BRACKET_OR_WORD) : []) {
    if (sign === '[') depth++;
    else if (sign !== ']') words++;
    else if (depth > 0) depth--;
    if (depth === 0) words = 0;
    most = Math.max(most, words);
  }
  return most;
}

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);
