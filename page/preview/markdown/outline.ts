// A document is cut at the headings of its outline. So each entry has its own heading, whatever that says, and a long
// document can be drawn bit by bit.
import { normalizeFormulas } from './formulas';

export interface TocItem {
  id: string;
  text: string;
  level: 2 | 3;
}

export interface Section {
  /** Of the heading that it begins with. */
  item?: TocItem;
  text: string;
}

/** A longer section ends at its next paragraph. */
const LONG_SECTION = 4000;
const MIN_CHAPTERS = 3;
/** Characters of definitions that are copied in all: every section could cite the same huge one. */
const MAX_COPIED = 1_000_000;

const HEADING = /^(#{2,3})\s+(\S.*)/;
const FENCE = /^\s*(?:[-+*] +|\d+[.)] +)?(`{3,}(?=[^`]*$)|~{3,}|\$\$(?=[^$]*$))/;
/** Neither indented, which may go on with a list item, nor numbered. */
const NEW_BLOCK = /^[^\s\d]/;
/** Of a footnote, with its indented further lines, or of a link, whose address and title may have lines of their own. */
const DEFINITION = new RegExp(
  [
    /^ {0,3}\[(\^[^[\]\n]+)\]:.*(?:\n+(?: {2}|\t).*)*/,
    /^ {0,3}\[([^[\]\n]+)\]:(?:[ \t]*\n)?[ \t]*(?:<[^<>\n]*>|\S+)(?:(?:[ \t]+|[ \t]*\n[ \t]*)["'(].*["')])?[ \t]*$/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gm',
);
const LABEL = /\[([^[\]\n]+)\]/g;

export function cutIntoSections(document: string): Section[] {
  let section: Section = { text: '' };
  const sections = [section];
  let prose = '';
  let [items, openFence, previous] = [0, '', ''];

  for (const line of normalizeFormulas(document.replace(/\r\n?/g, '\n')).split('\n')) {
    const [, marks, title] = (!openFence && HEADING.exec(line)) || [];
    if (marks && title) {
      const text = title.trim();
      section = { text: '', item: { id: generateHeadingId(text, items++), text, level: marks.length === 2 ? 2 : 3 } };
      sections.push(section);
    } else if (!openFence && !previous.trim() && section.text.length > LONG_SECTION && NEW_BLOCK.test(line)) {
      section = { text: '' };
      sections.push(section);
    }
    section.text += `${line}\n`;
    if (!openFence) prose += `${line}\n`;
    openFence = fenceAfter(line, openFence);
    previous = line;
  }
  const filled = sections.filter(({ text }) => text.trim());
  return filled.length > 1 ? withDefinitions(filled, prose) : filled;
}

function fenceAfter(line: string, open: string): string {
  const fence = FENCE.exec(line)?.[1] ?? '';
  if (!open) return fence;
  return fence.startsWith(open) && fence === line.trim() ? '' : open;
}

/** A section is parsed alone, so it is given the links and footnotes that it cites. They draw nothing where they stand. */
function withDefinitions(sections: Section[], prose: string): Section[] {
  const keyOf = (label = '') => label.trim().toLowerCase();
  // Of two with one label the first counts.
  const found = [...prose.matchAll(DEFINITION)].reverse();
  const definitions = new Map(found.map(([definition, footnote, link]) => [keyOf(footnote ?? link), definition]));
  let room = MAX_COPIED;

  return sections.map(({ item, text }) => {
    const labels = new Set([...text.replace(DEFINITION, '').matchAll(LABEL)].map(([, label]) => keyOf(label)));
    const cited = [...labels].flatMap((label) => definitions.get(label) ?? []);
    for (const definition of cited) room -= definition.length;
    if (room < 0) return { item, text };
    // Before the text, which may end in an open fence. A section never begins indented, so it goes on with none of them.
    return { item, text: [...cited, text].join('\n\n') };
  });
}

export function hasOutline(items: TocItem[]): boolean {
  return items.filter(({ level }) => level === 2).length >= MIN_CHAPTERS;
}

function generateHeadingId(text: string, place: number): string {
  const words = text
    .toLowerCase()
    .replace(/[^a-z\d\u4e00-\u9fa5\s-]/g, '')
    .split(/[\s-]+/)
    .filter(Boolean);
  return `${words.join('-') || 'heading'}-${place}`;
}

/** A heading as it reads: without the marks of links, emphasis and code. */
export function labelOf({ text }: TocItem): string {
  return text
    .replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replace(/(\*\*|\*|~~|`)([^*~`]+)\1/g, '$2')
    .replace(/\s#+$/, '');
}
