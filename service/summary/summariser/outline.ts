/** A section of a Markdown text: its heading line and its points or paragraphs. What precedes the first has none. */
export interface Section {
  heading?: string;
  blocks: string[];
}

const LIST_ITEM = /^([-*+]|\d+[.)])\s/;
const FENCE = /^\s*(```|~~~)/;

/** Takes a text apart at its "## " headings, list items and blank lines, but never within code. */
export function outlineOf(content: string): Section[] {
  const sections: Section[] = [{ blocks: [] }];
  let block: string[] = [];
  let inCode = false;

  function endBlock(): void {
    const text = block.join('\n').trimEnd();
    if (text.trim()) sections.at(-1)?.blocks.push(text);
    block = [];
  }
  for (const line of content.split('\n')) {
    if (!inCode) {
      const isApart = block.at(-1)?.trim() === '' && !/^\s/.test(line);
      if (line.startsWith('## ') || LIST_ITEM.test(line) || isApart) endBlock();
      if (line.startsWith('## ')) {
        sections.push({ heading: line, blocks: [] });
        continue;
      }
    }
    if (FENCE.test(line)) inCode = !inCode;
    block.push(line);
  }
  endBlock();
  return sections;
}

export function textOfOutline(sections: Section[]): string {
  return sections
    .flatMap(({ heading, blocks }) => [heading, textOfBlocks(blocks)])
    .filter(Boolean)
    .join('\n\n');
}

function textOfBlocks(blocks: string[]): string {
  return blocks.reduce((text, block, index) => {
    const inList = LIST_ITEM.test(block) && LIST_ITEM.test(blocks[index - 1] ?? '');
    return text + (index === 0 ? '' : inList ? '\n' : '\n\n') + block;
  }, '');
}
