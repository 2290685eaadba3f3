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
 * too, but never through a character.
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
    if (lines === 0) end = start + maxLength - (isSecondHalf(text.charCodeAt(start + maxLength)) ? 1 : 0);
    blocks.push({ start, end, firstLine, lines });
    firstLine += lines;
    start = end;
  }
  return blocks;
}

const isSecondHalf = (unit: number) => unit >= 0xdc00 && unit <= 0xdfff;
