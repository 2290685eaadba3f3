import { cutText } from './cutText';

export interface Block {
  /** Offsets into the text. */
  start: number;
  end: number;
  /** Counted from 0. */
  firstLine: number;
  lines: number;
}

/**
 * Cuts a text into blocks that are drawn one by one, each ending with a line's end. A line longer than `maxLength` is cut
 * too, between two words where it has any, and never through a character.
 */
export function cutIntoBlocks(text: string, maxLines: number, maxLength = Number.POSITIVE_INFINITY): Block[] {
  const blocks: Block[] = [];
  let firstLine = 0;
  let lineEnd = 0;
  for (let start = 0; start < text.length; ) {
    let [end, lines] = [start, 0];
    while (lines < maxLines && end < text.length) {
      if (lineEnd <= end) lineEnd = text.indexOf('\n', end) + 1 || text.length;
      if (lineEnd - start > maxLength) break;
      end = lineEnd;
      lines++;
    }
    if (lines === 0) end = start + wholeWordsIn(text.slice(start, start + maxLength)).length;
    blocks.push({ start, end, firstLine, lines });
    firstLine += lines;
    start = end;
  }
  return blocks;
}

function wholeWordsIn(piece: string): string {
  const end = piece.lastIndexOf(' ') + 1;
  return cutText(piece, end > 1 ? end : piece.length);
}
