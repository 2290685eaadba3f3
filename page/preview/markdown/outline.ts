// A document is cut at the headings of its outline. So each entry has its own heading, whatever that says, and a long
// document can be drawn bit by bit.
import { withDefinitions } from './definitions';
import { readDocument } from './formulas';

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

const HEADING = /^(#{2,3})\s+(\S.*)/;
/** Neither indented, which may go on with a list item, nor numbered. */
const NEW_BLOCK = /^[^\s\d]/;

export function cutIntoSections(document: string): Section[] {
  let section: Section = { text: '' };
  const sections = [section];
  const stretches = readDocument(document);
  let [items, previous] = [0, ''];

  // Whatever isn't prose counts as one line.
  for (const line of stretches.flatMap(({ kind, text }) => (kind === 'prose' ? text.split('\n') : text))) {
    const [, marks, title] = HEADING.exec(line) ?? [];
    if (marks && title) {
      const text = title.trim();
      section = { text: '', item: { id: generateHeadingId(text, items++), text, level: marks.length === 2 ? 2 : 3 } };
      sections.push(section);
    } else if (section.text.length > LONG_SECTION && !previous.trim() && NEW_BLOCK.test(line)) {
      section = { text: '' };
      sections.push(section);
    }
    section.text += `${line}\n`;
    previous = line;
  }
  const filled = sections.filter(({ text }) => text.trim());
  return filled.length > 1 ? withDefinitions(filled, stretches) : filled;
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
