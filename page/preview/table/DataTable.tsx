import { useVirtualizer } from '@tanstack/react-virtual';
import {
  type PointerEvent,
  type ReactNode,
  type UIEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { selectedRows, withRows } from '@/framework/controls/LongList';
import { TooltipBubble } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import { MAX_SCROLL_HEIGHT } from '../sizeRules';
import { type Edge, useFileCopy } from '../useFileCopy';
import { cellText, columnWidths, copyRows, rowAt, type Table, TITLES } from './table';
import './DataTable.css';

const ROW_HEIGHT = 32;
/** Drawn beyond each edge, for fast scrolling. */
const SPARE_ROWS = 10;

/** Where each table was left, for a look at another sheet. */
const offsets = new WeakMap<Table, ScrollToOptions>();

/** A table under a fixed header, of which only the rows and columns in view are drawn. Key it by its table. */
export function DataTable({ label, table }: { label: string; table: Table }) {
  const scroller = useRef<HTMLDivElement>(null);
  const [cutCell, setCutCell] = useState<HTMLElement>();
  const [firstInView, setFirstInView] = useState(Math.floor((offsets.get(table)?.top ?? 0) / ROW_HEIGHT));
  /** Pixels by which the rows have moved further than the scroll position, in a table that is too high to scroll through. */
  const [skipped, setSkipped] = useState(0);
  const [viewHeight, setViewHeight] = useState(window.innerHeight);
  const widths = useMemo(() => columnWidths(table, textRuler()), [table]);
  // Ahead of the columns, which begin where they find the view.
  useLayoutEffect(() => {
    scroller.current?.scrollTo(offsets.get(table));
  }, [table]);
  const columns = useVirtualizer({
    getScrollElement: () => scroller.current,
    useFlushSync: false,
    horizontal: true,
    count: table.columns.length,
    estimateSize: (column) => widths[column] ?? 0,
    overscan: 2,
  });

  const rowCount = table.rowEnds.length;
  const height = Math.min(MAX_SCROLL_HEIGHT, rowCount * ROW_HEIGHT);
  const first = Math.max(0, firstInView - SPARE_ROWS);
  const end = Math.min(rowCount, firstInView + Math.ceil(viewHeight / ROW_HEIGHT) + SPARE_ROWS);
  const near = Array.from({ length: end - first }, (_, place) => first + place);

  const rowOf = (edge: Edge) => Number(edge.piece.parentElement?.dataset.index ?? TITLES);
  useFileCopy(
    () => scroller.current,
    'th, td',
    (from, to) => {
      // Of a single cell the browser copies what is selected.
      if (from && from.piece === to?.piece) return undefined;
      return copyRows(table, from ? rowOf(from) : TITLES, to ? rowOf(to) : rowCount - 1);
    },
  );

  useEffect(() => {
    const observer = new ResizeObserver(() => setViewHeight((before) => scroller.current?.clientHeight || before));
    if (scroller.current) observer.observe(scroller.current);
    return () => observer.disconnect();
  }, []);

  function follow({ currentTarget: { scrollLeft, scrollTop, scrollHeight, clientHeight } }: UIEvent) {
    offsets.set(table, { left: scrollLeft, top: scrollTop });
    const progress = Math.min(1, scrollTop / Math.max(1, scrollHeight - clientHeight));
    const ahead = Math.round(progress * (rowCount * ROW_HEIGHT - height));
    setSkipped(ahead);
    setFirstInView(Math.floor((scrollTop + ahead) / ROW_HEIGHT));
    setCutCell(undefined);
  }

  function drawCells(Cell: 'th' | 'td', textAt: (column: number) => string | undefined) {
    return columns.getVirtualItems().map(({ index, start, size }) => (
      <Cell key={index} aria-colindex={index + 1} style={{ left: start, width: size }}>
        {cellText(textAt(index))}
      </Cell>
    ));
  }

  function drawRow(index: number) {
    const row = rowAt(table, index);
    return (
      <tr key={index} data-index={index} aria-rowindex={index + 2} style={{ top: index * ROW_HEIGHT - skipped }}>
        {drawCells('td', (column) => row.get(column))}
      </tr>
    );
  }

  function measureCell({ target }: PointerEvent) {
    const isCut = target instanceof HTMLTableCellElement && target.scrollWidth > target.clientWidth;
    setCutCell(isCut ? target : undefined);
  }

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div ref={scroller} className="vz-data-table" tabIndex={0} onScroll={follow}>
      <table
        aria-label={label}
        aria-rowcount={rowCount + 1}
        aria-colcount={table.columns.length}
        style={{ width: columns.getTotalSize() }}
        onPointerOver={measureCell}
        onPointerLeave={() => setCutCell(undefined)}
      >
        <thead>
          <tr aria-rowindex={1}>{drawCells('th', (column) => table.columns[column])}</tr>
        </thead>
        <tbody style={{ height }}>{withRows(near, selectedRows(scroller.current), rowCount).map(drawRow)}</tbody>
      </table>
      {cutCell && (
        <TooltipBubble key={`${cutCell.parentElement?.ariaRowIndex} ${cutCell.ariaColIndex}`} anchor={cutCell}>
          {cutCell.textContent}
        </TooltipBubble>
      )}
    </div>
  );
}

/** In the page's font. That is a little larger than the table's, so a heading in its heavier letters fits too. */
function textRuler(): (text: string) => number {
  const context = document.createElement('canvas').getContext('2d');
  const { fontSize, fontFamily } = getComputedStyle(document.body);
  if (context) context.font = `${fontSize} ${fontFamily}`;
  return (text) => context?.measureText(text).width ?? 0;
}

/** Without a table nothing is counted. */
export function TableFooter({ table, children }: { table?: Table; children?: ReactNode }) {
  const { t } = useI18n();
  return (
    <footer className="vz-data-table__footer">
      {children}
      {table && (
        <span className="vz-data-table__count">
          {t('base.filePreview.rowsCount', { values: { count: table.rowEnds.length } })}
        </span>
      )}
    </footer>
  );
}
