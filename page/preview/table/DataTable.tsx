import { useVirtualizer } from '@tanstack/react-virtual';
import { type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { TooltipBubble } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import { cellText, columnWidth, type Table } from './table';
import './DataTable.css';

const ROW_HEIGHT = 32;
/** More than this fits neither into a cell nor into its tooltip. */
const LONGEST_CELL = 1000;

/** A table under a fixed header, of which only the rows and columns in view are drawn. Key it by its table. */
export function DataTable({ label, table }: { label: string; table: Table }) {
  const scroller = useRef<HTMLDivElement>(null);
  const [cutCell, setCutCell] = useState<HTMLElement>();
  const shared = { getScrollElement: () => scroller.current, useFlushSync: false };
  const rows = useVirtualizer({ ...shared, count: table.rows.length, estimateSize: () => ROW_HEIGHT, overscan: 10 });
  const columns = useVirtualizer({
    ...shared,
    horizontal: true,
    count: table.columns.length,
    estimateSize: (column) => columnWidth(table, column),
    overscan: 2,
  });

  function drawCells(Cell: 'th' | 'td', row: string[] | undefined) {
    return columns.getVirtualItems().map(({ index, start, size }) => (
      <Cell key={index} aria-colindex={index + 1} style={{ left: start, width: size }}>
        {cellText(row?.[index]?.slice(0, LONGEST_CELL))}
      </Cell>
    ));
  }

  function measureCell({ target }: PointerEvent) {
    const isCut = target instanceof HTMLTableCellElement && target.scrollWidth > target.clientWidth;
    setCutCell(isCut ? target : undefined);
  }

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div ref={scroller} className="vz-data-table" tabIndex={0} onScroll={() => setCutCell(undefined)}>
      <table
        aria-label={label}
        aria-rowcount={table.rows.length + 1}
        aria-colcount={table.columns.length}
        style={{ width: columns.getTotalSize() }}
        onPointerOver={measureCell}
        onPointerLeave={() => setCutCell(undefined)}
      >
        <thead>
          <tr aria-rowindex={1}>{drawCells('th', table.columns)}</tr>
        </thead>
        <tbody style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map(({ index, start }) => (
            <tr key={index} aria-rowindex={index + 2} style={{ top: start }}>
              {drawCells('td', table.rows[index])}
            </tr>
          ))}
        </tbody>
      </table>
      {cutCell && (
        <TooltipBubble key={`${cutCell.parentElement?.ariaRowIndex} ${cutCell.ariaColIndex}`} anchor={cutCell}>
          {cutCell.textContent}
        </TooltipBubble>
      )}
    </div>
  );
}

export function TableFooter({ table, children }: { table: Table; children?: ReactNode }) {
  const { t } = useI18n();
  return (
    <footer className="vz-data-table__footer">
      {children}
      <span className="vz-data-table__count">
        {t('base.filePreview.rowsCount', { values: { count: table.rows.length } })}
      </span>
    </footer>
  );
}
