import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from './classNames';
import './LongList.css';

/** Rows drawn beyond each edge, for fast scrolling and for the Tab key to step onto. */
const SPARE_ROWS = 8;

interface LongListProps<Item> {
  className?: string;
  items: readonly Item[];
  /** The same for every row, in pixels. */
  rowHeight: number;
  keyOf(item: Item): string;
  children(item: Item): ReactNode;
}

/** A scrolling list that stays quick with thousands of items, because it draws only those near the view. */
export function LongList<Item>({ className, items, rowHeight, keyOf, children: drawRow }: LongListProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null);
  const [topRow, setTopRow] = useState(0);
  const [viewHeight, setViewHeight] = useState(window.innerHeight);

  useLayoutEffect(() => {
    // A hidden page measures 0, and keeps its rows for the return.
    const observer = new ResizeObserver(([entry]) => {
      if (entry?.contentRect.height) setViewHeight(entry.contentRect.height);
    });
    if (scroller.current) observer.observe(scroller.current);
    return () => observer.disconnect();
  }, []);

  // The list may have shrunk since the last scroll. A padding beyond its end would keep the browser from following.
  const first = Math.max(0, Math.min(topRow, items.length) - SPARE_ROWS);
  const end = topRow + Math.ceil(viewHeight / rowHeight) + SPARE_ROWS;

  return (
    <div
      ref={scroller}
      className={classNames('vz-long-list', className)}
      onScroll={(event) => setTopRow(Math.floor(event.currentTarget.scrollTop / rowHeight))}
    >
      <ul className="vz-long-list__rows" style={{ height: items.length * rowHeight, paddingTop: first * rowHeight }}>
        {items.slice(first, end).map((item, index) => (
          <li
            key={keyOf(item)}
            style={{ height: rowHeight }}
            aria-setsize={items.length}
            aria-posinset={first + index + 1}
          >
            {drawRow(item)}
          </li>
        ))}
      </ul>
    </div>
  );
}
