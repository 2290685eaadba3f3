import {
  defaultRangeExtractor,
  measureElement,
  observeElementOffset,
  observeElementRect,
  type Range,
  useVirtualizer,
} from '@tanstack/react-virtual';
import {
  type ComponentProps,
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { classNames } from './classNames';
import './LongList.css';

/** Rows drawn beyond each edge, for fast scrolling and for the Tab key to step onto. */
const SPARE_ROWS = 8;

export interface LongListHandle {
  /** Also to a row that isn't drawn. By default it scrolls only as far as needed. */
  scrollToIndex(index: number, align?: 'auto' | 'start' | 'center' | 'end'): void;
  readonly scroller: HTMLDivElement | null;
}

interface LongListProps<Item> extends Omit<ComponentProps<'div'>, 'children' | 'ref'> {
  ref?: Ref<LongListHandle>;
  items: readonly Item[];
  /** In pixels. With `measure` it is a guess, and each row is as high as its content. */
  rowHeight: number | ((item: Item) => number);
  measure?: boolean;
  /** The scroll offset at which the list opens. */
  startOffset?: number;
  keyOf(item: Item): string;
  /** Tells the indexes of the first and the last row that are drawn. */
  onRange?(first: number, last: number): void;
  /** For the list inside the scrolling element, which gets all other attributes. With a role, rows bring their own. */
  listProps?: ComponentProps<'ul'>;
  /** Scrolls with the rows, after the last. */
  footer?: ReactNode;
  children(item: Item, index: number): ReactNode;
}

/** A scrolling list that stays quick with thousands of items, because it draws only those near the view. */
export function LongList<Item>({
  ref,
  className,
  items,
  rowHeight,
  measure = false,
  startOffset = 0,
  keyOf,
  onRange,
  listProps,
  footer,
  children: drawRow,
  ...attributes
}: LongListProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null);
  // A row that leaves the document takes the focus with it.
  const [focusedKey, setFocusedKey] = useState<string>();
  const focused = focusedKey === undefined ? -1 : items.findIndex((item) => keyOf(item) === focusedKey);
  const itemAt = (index: number) => items[index] as Item;

  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => (typeof rowHeight === 'number' ? rowHeight : rowHeight(itemAt(index))),
    // biome-ignore lint/correctness/useExhaustiveDependencies: a new function makes it lay out all rows again
    getItemKey: useCallback((index: number) => keyOf(itemAt(index)), [items]),
    rangeExtractor: useCallback(
      (range: Range) =>
        withRows(defaultRangeExtractor(range), [focused, ...selectedRows(scroller.current)], range.count),
      [focused],
    ),
    overscan: SPARE_ROWS,
    initialOffset: startOffset,
    initialRect: { width: 0, height: window.innerHeight },
    // A hidden page measures 0, and keeps its rows, their heights and its place for the return. A scroll may end only there.
    observeElementRect: (instance, report) => observeElementRect(instance, (rect) => rect.height > 0 && report(rect)),
    observeElementOffset: (instance, report) =>
      observeElementOffset(instance, (offset, isScrolling) => {
        const isHidden = scroller.current?.checkVisibility?.() === false;
        report(isHidden ? (instance.scrollOffset ?? 0) : offset, isScrolling);
      }),
    measureElement: (row, entry, instance) =>
      measureElement(row, entry, instance) || (instance.measurementsCache[instance.indexFromElement(row)]?.size ?? 0),
    useFlushSync: false,
  });

  useImperativeHandle(
    ref,
    () => ({
      scrollToIndex: (index, align = 'auto') => virtualizer.scrollToIndex(index, { align }),
      get scroller() {
        return scroller.current;
      },
    }),
    [virtualizer],
  );

  // A list that is too short for its start offset stays at the top, and would never report that.
  useEffect(() => {
    if (virtualizer.scrollOffset && !scroller.current?.scrollTop) scroller.current?.dispatchEvent(new Event('scroll'));
  }, [virtualizer]);

  const rows = virtualizer.getVirtualItems();
  const { startIndex = 0, endIndex = -1 } = virtualizer.range ?? {};
  const first = Math.max(0, startIndex - SPARE_ROWS);
  const last = Math.min(items.length - 1, endIndex + SPARE_ROWS);
  const reportRange = useEffectEvent((from: number, to: number) => onRange?.(from, to));
  useEffect(() => {
    if (last >= first) reportRange(first, last);
  }, [first, last]);

  return (
    <div ref={scroller} className={classNames('vz-long-list', className)} {...attributes}>
      <ul className="vz-long-list__rows" style={{ height: virtualizer.getTotalSize() }} {...listProps}>
        {rows.map(({ key, index, start, size }) => (
          <li
            key={key}
            ref={measure ? virtualizer.measureElement : undefined}
            data-index={index}
            style={{ top: start, height: measure ? undefined : size }}
            onFocus={() => setFocusedKey(String(key))}
            {...(listProps?.role ? { role: 'none' } : { 'aria-setsize': items.length, 'aria-posinset': index + 1 })}
          >
            {drawRow(itemAt(index), index)}
          </li>
        ))}
      </ul>
      {footer}
    </div>
  );
}

/** Those in which the selection begins and ends. Without them it would change. */
export function selectedRows(list: Element | null): number[] {
  const selection = getSelection();
  return [selection?.anchorNode, selection?.focusNode].flatMap((node) => {
    const row = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>('[data-index]');
    return row && list?.contains(row) ? Number(row.dataset.index) : [];
  });
}

export function withRows(drawn: number[], kept: number[], count: number): number[] {
  const added = kept.filter((index) => index >= 0 && index < count);
  return [...new Set([...drawn, ...added])].sort((a, b) => a - b);
}
