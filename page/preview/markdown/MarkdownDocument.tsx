/*
 * Draws a Markdown document as a column of sections that are parsed one by one, next to its table
 * of contents while an outline is given. The sections appear in batches, each set off by a timer
 * after the one before. Picking an entry marks it at once and scrolls when its section has been
 * drawn, and scrolling by hand marks the last heading reached. Both ways find a heading by the
 * data-toc-id that its section carries.
 */
import { memo, useCallback, useEffect, useRef, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { throttle } from '@/framework/timing/throttle';
import { MarkdownContent } from '@/messages/markdown/MarkdownContent';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { MarkdownToc } from './MarkdownToc';
import type { Section, TocItem } from './outline';
import './markdown.css';

/** Characters that are parsed in one task. Starting the parser counts like a few hundred. */
const BATCH = { length: 4000, perSection: 200 };
const FOLLOW_EVERY_MS = 100;
/** A heading this near to the top counts as reached. */
const REACHED_WITHIN = 50;

interface MarkdownDocumentProps {
  sections: Section[];
  /** The entries of the outline, while that is open. */
  outline?: TocItem[];
}

export function MarkdownDocument({ sections, outline }: MarkdownDocumentProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const drawn = useDrawnSections(sections);
  const [activeId, setActiveId] = useState<string>();
  // A picked heading that still has to be scrolled to. It is kept apart from activeId because its
  // section may come with a later batch.
  const [wantedId, setWantedId] = useState<string>();
  const isWantedDrawn = drawn.some(({ item }) => item && item.id === wantedId);

  const jumpTo = useCallback((id: string) => {
    setActiveId(id);
    setWantedId(id);
  }, []);

  // Runs again when the batch with the wanted section arrives. Clearing the id afterwards lets a
  // second pick of the same heading scroll again, and keeps later batches from pulling the reader
  // back.
  useEffect(() => {
    if (!isWantedDrawn) return;
    const top = headingsIn(scroller.current).find(({ dataset }) => dataset.tocId === wantedId)?.offsetTop;
    void scroller.current?.scrollTo({ top });
    setWantedId(undefined);
  }, [isWantedDrawn, wantedId]);

  useEffect(() => {
    const area = scroller.current;
    if (!outline || !area) return;
    const follow = throttle(() => {
      // Scrolled to 500 with headings at 300, 540 and 900, the distances are -200, 40 and 400, so
      // the one at 540 is active. Above the first heading none is. The sum needs the scroller to
      // be the offset parent of its sections.
      const reached = headingsIn(area).findLast(({ offsetTop }) => offsetTop - area.scrollTop < REACHED_WITHIN);
      setActiveId(reached?.dataset.tocId);
    }, FOLLOW_EVERY_MS);
    area.addEventListener('scroll', follow, { passive: true });
    return () => {
      area.removeEventListener('scroll', follow);
      follow.cancel();
    };
  }, [outline]);

  return (
    <div className="vz-renderer__row">
      {outline && <MarkdownToc items={outline} activeId={activeId} onSelect={jumpTo} />}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <div ref={scroller} className={classNames('vz-document', outline && 'vz-document--outlined')} tabIndex={0}>
        {drawn.map((section, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the sections of a document never change their order
          <SectionView key={place} section={section} />
        ))}
      </div>
    </div>
  );
}

/**
 * A new batch makes a new array of the same section objects, so memo spares those already drawn
 * from being parsed again.
 */
const SectionView = memo(function SectionView({ section: { item, text } }: { section: Section }) {
  return (
    <div className="vz-document__section" data-toc-id={item?.id}>
      <MarkdownContent content={text} enableMarkdown={!isTooCostlyToParse(text)} allowSingleDollarMath />
    </div>
  );
});

/**
 * Direct children only, in document order, which findLast relies on. A section without a heading
 * has no such attribute and is left out.
 */
function headingsIn(area: HTMLElement | null): HTMLElement[] {
  return [...(area?.querySelectorAll<HTMLElement>(':scope > [data-toc-id]') ?? [])];
}

/** The first sections at once and the rest batch by batch, so that the window goes on answering. */
export function useDrawnSections(sections: Section[]): Section[] {
  const [count, setCount] = useState(() => endOfBatch(sections, 0));
  useEffect(() => {
    if (count >= sections.length) return;
    const timer = setTimeout(() => setCount(endOfBatch(sections, count)));
    return () => clearTimeout(timer);
  }, [sections, count]);
  return sections.slice(0, count);
}

/**
 * Returns the index after the batch. Two sections of 1800 characters count 2000 each and fill one,
 * as do twenty empty ones. A single section of 10,000 still goes in whole, so every call moves on
 * until the end.
 */
function endOfBatch(sections: Section[], start: number): number {
  let end = start;
  for (let length = 0; end < sections.length && length < BATCH.length; end++) {
    length += (sections[end]?.text.length ?? 0) + BATCH.perSection;
  }
  return end;
}
