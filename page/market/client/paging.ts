import type { MarketEnvelope } from './marketRequest';

const DEFAULT_PAGE_SIZE = 20;

/** A part of a list. The cursor is the next page's number as text, null on the last page. */
export interface CursorPage<Item> {
  items: Item[];
  nextCursor: string | null;
  total: number;
}

/** The page that a cursor names; the first one for anything unreadable. */
export function cursorToPage(cursor: string | number | undefined): number {
  return Math.max(1, Number.parseInt(String(cursor), 10) || 1);
}

/** What the service says of its page goes before what was asked. */
export function nextCursorOf(
  pagination: MarketEnvelope['pagination'],
  asked: { page: number; size?: number },
  itemCount: number,
): string | null {
  const { page = asked.page, page_size: size = asked.size ?? DEFAULT_PAGE_SIZE, total = itemCount } = pagination ?? {};
  return page * size < total ? String(page + 1) : null;
}
