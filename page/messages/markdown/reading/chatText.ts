// What a chat reads differently from a document. People paste commands, paths and patterns between their sentences, so a
// sign is a mark of Markdown only where its writer must have meant one. All others are hidden from the parser, which
// does the rest: where either could be meant, the text shows as typed.
import { FENCE, ITEM, readBlocks } from './chatBlocks';
import { readEscaped } from './chatWords';
import { indentOf } from './lines';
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
