import type { ReactNode } from 'react';
import { cutIntoBlocks } from '../format/textBlocks';
import { linkifySafeUrls } from './linkify';
import './linkedText.css';

/** Each link is an element of the page, and a text from somebody else has room for any number. */
const MAX_PARTS = 2000;
/** A text that is longer is laid out block by block, as far as it is in view: a megabyte in one piece takes seconds. */
const BLOCK = { lines: 3000, length: 20_000, lineLength: 80 };

/** A text as it was typed, with its addresses as links. */
export function linkedText(text: string, drawText: (text: string) => ReactNode = (same) => same): ReactNode[] {
  let room = MAX_PARTS;
  const blocks = cutIntoBlocks(text, BLOCK.lines, BLOCK.length).map(({ start, end, lines }) => {
    const parts = linkifySafeUrls(text.slice(start, end));
    const rest = parts.splice(room).map((part) => (part.type === 'link' ? part.text : part.content));
    room -= parts.length;
    const drawn = parts.map((part, place) =>
      part.type === 'link' ? (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text are known by their place alone
        <a key={place} href={part.href} target="_blank" rel="noopener noreferrer" data-zuno-autolink="true">
          {part.text}
        </a>
      ) : (
        drawText(part.content)
      ),
    );
    return { start, lines, length: end - start, children: [...drawn, rest.join('')] };
  });
  if (blocks.length < 2) return blocks.flatMap(({ children }) => children);
  return blocks.map(({ start, ...block }) => <TextBlock key={start} {...block} />);
}

interface TextBlockProps {
  lines: number;
  length: number;
  children: ReactNode;
}

/** Laid out once it comes into view. Until then its height is a guess. */
export function TextBlock({ lines, length, children }: TextBlockProps) {
  const height = Math.max(lines, length / BLOCK.lineLength);
  return (
    <span className="vz-text-block" style={{ containIntrinsicBlockSize: `auto ${height}lh` }}>
      {children}
    </span>
  );
}
