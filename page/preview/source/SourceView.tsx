/*
 * Draws a text as numbered lines in blocks of a hundred. The text shows at once without colours,
 * while a worker computes the tokens of all lines; when they arrive, the blocks are drawn again
 * and look them up by line index. Only blocks near the view are split into an element per line.
 */
import { type CSSProperties, memo, useMemo, useRef } from 'react';
import { useNearView } from '@/framework/controls/useNearView';
import { type Block, cutIntoBlocks } from '@/framework/format/textBlocks';
import { useOutcome } from '@/framework/requests/useOutcome';
import { askWorker } from '../worker/askWorker';
import type { Token } from './colourLines';
import '@/framework/markdown/highlight.css';
import './source.css';

const LINES_IN_BLOCK = 100;

const startWorker = () => new Worker(new URL('./colourWorker.ts', import.meta.url), { type: 'module' });

/** Numbered lines, which show at once and get their colours when those are worked out. */
export function SourceView({ text, language }: { text: string; language?: string }) {
  // Whole lines only, so no greatest length is given: Lines works out a line's number from its
  // place in the block.
  const blocks = useMemo(() => cutIntoBlocks(text, LINES_IN_BLOCK), [text]);
  const colouring = useMemo(
    () => (language ? askWorker<Token[][]>(startWorker, { text, language }) : undefined),
    [text, language],
  );
  const colours = useOutcome(colouring).value;
  const last = blocks.at(-1);
  // At least 3 digits. With 1200 lines the last block has firstLine 1100 and 100 lines, which
  // makes 4.
  const digits = Math.max(3, String(last ? last.firstLine + last.lines : 0).length);

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div className="vz-source vz-source--numbered" style={{ '--digits': digits } as CSSProperties} tabIndex={0}>
      {blocks.map((block) => (
        <Lines key={block.start} text={text} block={block} colours={colours} />
      ))}
    </div>
  );
}

/** Far from the view a block is one piece of text: cheap, and still there to be searched and copied. */
const Lines = memo(function Lines({ text, block, colours }: { text: string; block: Block; colours?: Token[][] }) {
  const element = useRef<HTMLPreElement>(null);
  const near = useNearView(element, block.start > 0);
  const own = text.slice(block.start, block.end);

  function drawLine(line: string, place: number) {
    // Counted from 0, as in colours: place 5 of the block with firstLine 200 is index 205 and line
    // number 206.
    const index = block.firstLine + place;
    const tokens = colours?.[index];
    return (
      <span key={index} className="vz-source__line" data-line={index + 1}>
        {tokens?.length ? tokens.map(drawToken) : line}
        {'\n'}
      </span>
    );
  }

  // The split stops at block.lines, since the newline that ends a block would otherwise add an
  // empty line.
  return (
    <pre
      ref={element}
      className="vz-source__block"
      data-start={block.start}
      style={{ containIntrinsicBlockSize: `auto ${block.lines}lh` }}
    >
      {near ? own.split('\n', block.lines).map(drawLine) : own}
    </pre>
  );
});

/**
 * Text without a class needs no element of its own.
 */
function drawToken([text, className]: Token, place: number) {
  return className ? (
    <span key={place} className={className}>
      {text}
    </span>
  ) : (
    text
  );
}
