/** The arithmetic of scroll positions, for the list that draws a conversation. All values are pixels. */

export const TOP_HISTORY_TRIGGER_OFFSET = 250;
export const BOTTOM_SCROLL_TOLERANCE = 20;

/** Where to scroll after older messages came in above, so that what the user looked at stays in place. */
export function getPulldownRestoredScrollTop(previousTop: number, previousHeight: number, height: number): number {
  return Math.max(0, previousTop + height - previousHeight);
}

export function getScrollAnchorOffsetY(scrollTop: number, anchorTop: number): number {
  return Math.max(0, scrollTop - anchorTop);
}

export function getRestoredAnchorScrollTop(anchorTop: number, keepOffsetY: number): number {
  return Math.max(0, anchorTop + keepOffsetY);
}

/** A list that is too short to scroll sends no scroll events, so there the wheel has to ask for history. */
export function shouldPulldownOnWheel(deltaY: number, scrollTop: number, canScroll: boolean): boolean {
  return deltaY < 0 && (!canScroll || scrollTop <= TOP_HISTORY_TRIGGER_OFFSET);
}

export function shouldShowScrollToBottom(distanceToEnd: number, lastMessageHeight = 0): boolean {
  return distanceToEnd > lastMessageHeight + BOTTOM_SCROLL_TOLERANCE;
}
