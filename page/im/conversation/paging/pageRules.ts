import type { ConversationExtra } from '@/imClient/records';
import { positiveOrZero } from '../list/messageOrder';
import type { ListGeometry } from '../listGeometry';
import { BOTTOM_SCROLL_TOLERANCE } from '../scrollMath';

/** So many read messages come before the located one, for context. */
const LEAD_IN = 5;

export interface ListPosition {
  /** 0 for the end of the list. */
  messageSeq: number;
  offsetY: number;
}

/**
 * Only who is there goes on with what is new. In the middle of a long last message one is near enough to be offered no way
 * back, but still reads.
 */
export function isAtEnd(list: Pick<ListGeometry, 'distanceToEnd'> | undefined, hasNewer: boolean): boolean {
  return !hasNewer && (list?.distanceToEnd() ?? 0) <= BOTTOM_SCROLL_TOLERANCE;
}

/** Where a conversation opens: where it was left, but never beyond the last read message, or the first if none was. */
export function openingPosition(
  saved: Partial<Pick<ConversationExtra, 'keepMessageSeq' | 'keepOffsetY'>>,
  unread: number,
  browseToMessageSeq: number,
): ListPosition {
  const savedSeq = positiveOrZero(saved.keepMessageSeq);
  const keepsSaved = savedSeq > 0 && (unread <= 0 || savedSeq < browseToMessageSeq);
  if (keepsSaved) return { messageSeq: savedSeq, offsetY: positiveOrZero(saved.keepOffsetY) };
  return { messageSeq: unread > 0 ? Math.max(browseToMessageSeq, 1) : 0, offsetY: 0 };
}

/** From where to page upwards so that the page holds `locateSeq`; nothing when the newest page will do. */
export function locatedPageStart(locateSeq: number, lastSeq: number, limit: number): number | undefined {
  const isFarFromEnd = lastSeq > 0 ? lastSeq - locateSeq >= limit : locateSeq > limit;
  return locateSeq > 0 && isFarFromEnd ? Math.max(0, locateSeq - LEAD_IN) : undefined;
}
