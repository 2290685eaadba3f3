/*
 * Draws a file's text in one of two ways, chosen by the file's size in bytes and not by the length
 * of the text, which indenting may have swollen. Up to 200 KiB it goes whole to SourceView; above
 * that PlainText cuts it into blocks for a LongList, without colours or numbers. Both mark their
 * pre elements with data-start, from which copying finds its way back into the text.
 */
import { useMemo, useRef } from 'react';
import { LongList } from '@/framework/controls/LongList';
import { Notice } from '@/framework/controls/Notice';
import { formatFileSize } from '@/framework/format/fileSizes';
import { type Block, cutIntoBlocks } from '@/framework/format/textBlocks';
import { useI18n } from '@/framework/text/I18nProvider';
import { getRenderMode, MAX_SCROLL_HEIGHT } from '../sizeRules';
import { RendererState } from '../states/RendererState';
import { type Edge, useFileCopy } from '../useFileCopy';
import { SourceView } from './SourceView';

const LINES_IN_BLOCK = 40;
const LONGEST_BLOCK = 2000;
/** Only for guessing a block's height before it is drawn. */
const GUESS = { lineHeight: 20, lineLength: 60 };

interface SizedSourceProps {
  text: string;
  /** Of the file, in bytes. */
  size: number;
  language?: string;
  hint?: 'largeFilePlainHint' | 'largeFilePlainHintPerf';
}

/** A file's source: coloured and numbered, or plain under a hint where the file is large. */
export function SizedSource({ text, size, language, hint = 'largeFilePlainHint' }: SizedSourceProps) {
  const { t } = useI18n();
  const frame = useRef<HTMLDivElement>(null);
  const findArea = () => frame.current?.querySelector('.vz-source');
  // An offset into the whole text: 5 letters into the block that starts at 80 give 85. A missing
  // edge stays undefined, and slice then runs from the text's start or to its end.
  const placeOf = (edge?: Edge) => edge && Number(edge.piece.dataset.start) + edge.letters;
  useFileCopy(findArea, 'pre', (start, end) => text.slice(placeOf(start), placeOf(end)));
  // Below the hooks, which React needs in the same order on every render.
  if (!text) return <RendererState type="empty" />;
  return (
    <div ref={frame} className="vz-renderer">
      {getRenderMode(size) === 'highlight' ? (
        <SourceView text={text} language={language} />
      ) : (
        <>
          <Notice className="vz-renderer__notice">
            {t(`base.filePreview.${hint}`, { values: { size: formatFileSize(size) } })}
          </Notice>
          <PlainText text={text} />
        </>
      )}
    </div>
  );
}

function PlainText({ text }: { text: string }) {
  const blocks = useMemo(() => cutIntoBlocks(text, LINES_IN_BLOCK, LONGEST_BLOCK), [text]);
  // Of a text too high to scroll through, the blocks that were never drawn take less room than they need.
  const squeeze = useMemo(
    () => Math.min(1, MAX_SCROLL_HEIGHT / blocks.reduce((height, block) => height + guessHeight(block), 0)),
    [blocks],
  );
  // Blocks guessed at 16,000,000 pixels in all get a squeeze of 0.5; up to 8,000,000 it stays 1.
  return (
    <LongList
      className="vz-source"
      tabIndex={0}
      listProps={{ role: 'none' }}
      items={blocks}
      keyOf={({ start }) => String(start)}
      rowHeight={(block) => guessHeight(block) * squeeze}
      measure
    >
      {({ start, end }) => (
        <pre className="vz-source__text" data-start={start}>
          {text.slice(start, end)}
        </pre>
      )}
    </LongList>
  );
}

/**
 * The larger of two guesses: 1 line of 2000 characters wraps into 34 rows of 60, so it gets 680
 * pixels and not 20.
 */
function guessHeight({ start, end, lines }: Block): number {
  return Math.max(lines, Math.ceil((end - start) / GUESS.lineLength)) * GUESS.lineHeight;
}
