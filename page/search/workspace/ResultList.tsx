import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { LongList, type LongListHandle } from '@/framework/controls/LongList';
import './results.css';

const LOAD_MORE_SCROLL_THRESHOLD = 120;

export interface ResultListProps<Row> {
  /** Names the list. */
  label: string;
  rows: readonly Row[];
  keyOf(row: Row): string;
  /** A guess; each row is as high as its content. */
  rowHeight?: number;
  /** Called again and again while the end is near, and also while the rows don't fill the list. */
  onNearEnd?(byScrolling: boolean): void;
  /** Scrolls with the rows, after the last. */
  footer?: ReactNode;
  className?: string;
  children(row: Row): ReactNode;
}

/** The scrolling list of a search, which asks for more near its end. */
export function ResultList<Row>({ label, rows, rowHeight = 72, onNearEnd, className, ...list }: ResultListProps<Row>) {
  const handle = useRef<LongListHandle>(null);
  const check = (byScrolling = false) => {
    const scroller = handle.current?.scroller;
    if (scroller && isNearChannelSearchScrollBottom(scroller)) onNearEnd?.(byScrolling);
  };
  const checkLater = useEffectEvent(check);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every page may leave the end in view
  useEffect(() => checkLater(), [rows]);

  // The list may grow or come into view, and rows may turn out lower than guessed.
  useEffect(() => {
    const scroller = handle.current?.scroller;
    if (!scroller) return;
    const observer = new ResizeObserver(() => checkLater());
    for (const element of [scroller, ...scroller.children]) observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return (
    <LongList
      {...list}
      ref={handle}
      className={classNames('vz-search-list', className)}
      tabIndex={-1}
      listProps={{ 'aria-label': label }}
      items={rows}
      rowHeight={rowHeight}
      measure
      onScroll={() => check(true)}
    />
  );
}

/** A hidden list measures 0, and is near nothing. */
function isNearChannelSearchScrollBottom({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean {
  return clientHeight > 0 && scrollHeight - scrollTop - clientHeight <= LOAD_MORE_SCROLL_THRESHOLD;
}
