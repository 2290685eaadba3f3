// Why a text was found. The service's tags become ranges, so that no markup ever enters the page.
import { shortenText } from '@/framework/format/cutText';
import { escapeRegExp } from '@/framework/format/escapeRegExp';

/** In UTF-16 units of the plain text; `end` is the first one outside. */
export interface HighlightRange {
  start: number;
  end: number;
}

export interface Highlights {
  text: string;
  /** In order, and never touching. */
  ranges: HighlightRange[];
}

export type HighlightTag = 'mark' | 'em';

const PAIRS: Record<HighlightTag, RegExp> = { mark: /<mark>(.*?)<\/mark>/gis, em: /<em>(.*?)<\/em>/gis };

/** A sender can give a file or a history a name of megabytes, which would take minutes to read and draw. */
const MAX_LENGTH = 4000;

/** The text without its pairs of tags, and what they enclosed. Any other markup stays text. */
export function readMarks(marked: string, tag: HighlightTag = 'mark'): Highlights {
  const ranges: HighlightRange[] = [];
  const shown = shortenText(marked, MAX_LENGTH);
  let text = '';
  // The pattern's group puts what is enclosed at the odd places.
  shown.split(PAIRS[tag]).forEach((piece, place) => {
    if (place % 2 === 1) addRange(ranges, text.length, text.length + piece.length);
    text += piece;
  });
  return { text, ranges };
}

/** The service's marks; where it has set none, the places at which the keyword occurs. */
export function parseChannelSearchSnippetHighlights(marked: string, keyword: string, tag?: HighlightTag): Highlights {
  const { text, ranges } = readMarks(marked, tag);
  const wanted = keyword.trim();
  if (ranges.length === 0 && wanted) {
    // Not by lower-casing, which changes the length of some letters and would shift the ranges.
    for (const match of text.matchAll(new RegExp(escapeRegExp(wanted), 'giu'))) {
      addRange(ranges, match.index, match.index + match[0].length);
    }
  }
  return { text, ranges };
}

function addRange(ranges: HighlightRange[], start: number, end: number): void {
  const last = ranges.at(-1);
  if (last?.end === start) last.end = end;
  else if (end > start) ranges.push({ start, end });
}
