// Backticks mean code only where their writer must have meant it. Beside a letter, most are apostrophes.

/** As the parser finds it: it ends with the next backticks of the same number. */
const CODE = /(`+)(?!`).+?(?<!`)\1(?!`)/sy;

/** "don`t", also behind the mark of a search's match, but not "用git`git add .`提交", which has no room for blanks */
const BESIDE_WORD = /(?<=(?<!\p{sc=Han}\w{0,20})[\p{LC}\d\ufdef])/uy;
/** "(´∀`)" */
const IN_FACE = /(?<=´[^\s`]{0,9})/uy;
/** What follows the first backtick of "`so' and `so'" */
const OLD_QUOTATION = /[^\s`']+'[\s:,.]/y;
/** What follows the second one of "`til 5, `til 6", also as a search's match, and of "`-- a" in a drawn folder */
const GOES_ON = /[\p{LC}\d\ufdee]|-- /uy;
/** Behind a blank it is code whatever follows it, as in "your `for`s". */
const ONE_WORD = /(?<=^|\s)`[^\s`]+`(?!`)/y;

/** Whether a sticky pattern fits right there. */
function isAt(text: string, place: number, pattern: RegExp): boolean {
  pattern.lastIndex = place;
  return pattern.test(text);
}

/** Where the code ends whose backticks and words begin at these places, if it is any. */
function endOfCode(text: string, start: number, words: number): number | undefined {
  const isSign = isAt(text, start, BESIDE_WORD) || isAt(text, start, IN_FACE) || isAt(text, words, OLD_QUOTATION);
  if (isSign || !isAt(text, start, CODE)) return undefined;
  const end = CODE.lastIndex;
  return isAt(text, end, GOES_ON) && !isAt(text, start, ONE_WORD) ? undefined : end;
}

/** Changes each piece of code, and the backticks that begin none. */
export function replaceCode(text: string, change: (found: string) => string): string {
  const backticks = /(?<!\\)`+/g;
  let changed = '';
  let end = 0;
  for (let found = backticks.exec(text); found; found = backticks.exec(text)) {
    const start = found.index;
    changed += text.slice(end, start);
    end = endOfCode(text, start, backticks.lastIndex) ?? backticks.lastIndex;
    changed += change(text.slice(start, end));
    // Those within the code begin none.
    backticks.lastIndex = end;
  }
  return changed + text.slice(end);
}
