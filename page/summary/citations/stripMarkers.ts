import type { Nodes, Parents } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { SKIP, visit } from 'unist-util-visit';
import { rangeOf } from '@/framework/markdown/steps';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { splitIntoSections } from '@/messages/markdown/sections';

const markdownParser = unified().use(remarkParse).use(remarkGfm);

/** As typed, so a bracket may be escaped. */
const MARKER = /\\?\[(?:\d+|P\d{1,3})\\?\](?!\()/g;
const BEFORE_GAP_ENDS = /^(?:$|[\s.,;:!?，。；：！？、)）])/;
/** The page waits while this much is parsed. In all that isn't, each such bracket counts as a marker. */
const MAX_PARSED_LENGTH = 50_000;
const NOT_TEXT = ['code', 'inlineCode', 'html', 'image', 'imageReference', 'definition'];

type Range = readonly [start: number, end: number];

/**
 * Takes the markers out of a summary, and nothing else: code, links and layout stay as they are. On wish the blank that
 * stood before a marker goes too, where the text would show two in a row or one before a full stop.
 */
export function stripCitationMarkers(markdown: string, { closeGaps = false } = {}): string {
  let left = MAX_PARSED_LENGTH;
  const strip = (section: string) => {
    if (section.search(MARKER) < 0) return section;
    const isParsed = section.length <= left && !isTooCostlyToParse(section);
    if (isParsed) left -= section.length;
    const kept = isParsed ? findKeptRanges(section) : [];
    return section.replace(closeGaps ? withBlanksBefore : MARKER, (match: string, offset: number) => {
      const end = offset + match.length;
      if (kept.some(([from, to]) => offset < to && from < end)) return match;
      if (!closeGaps || BEFORE_GAP_ENDS.test(section.slice(end, end + 1))) return '';
      return /^[ \t]*/.exec(match)?.[0] ?? '';
    });
  };
  return splitIntoSections(markdown).map(strip).join('');
}

const withBlanksBefore = new RegExp(String.raw`(?<![ \t])[ \t]*${MARKER.source}`, 'g');

/** What a marker's brackets mean something else in. */
function findKeptRanges(markdown: string): Range[] {
  const ranges: Range[] = [];
  visit(markdownParser.parse(markdown), (node) => {
    const range = rangeOf(node);
    if (!range) return undefined;
    if (NOT_TEXT.includes(node.type) || isAutolinkDestination(node)) {
      ranges.push(range);
      return SKIP;
    }
    if (node.type === 'link' || node.type === 'linkReference') ranges.push(...rangesAroundText(node, range));
    return undefined;
  });
  return ranges;
}

/** Of a link, what isn't its text. */
function rangesAroundText({ children }: Parents, [start, end]: Range): Range[] {
  const first = children[0] && rangeOf(children[0]);
  const last = children.at(-1);
  const textEnd = last && rangeOf(last)?.[1];
  return first && textEnd !== undefined
    ? [
        [start, first[0]],
        [textEnd, end],
      ]
    : [[start, end]];
}

/** A bare address, whose text is the address itself. */
function isAutolinkDestination(node: Nodes): boolean {
  if (node.type !== 'link' || node.children.length !== 1) return false;
  const [text] = node.children;
  if (text?.type !== 'text') return false;
  return node.url === text.value || node.url === `mailto:${text.value}` || node.url.endsWith(`//${text.value}`);
}
