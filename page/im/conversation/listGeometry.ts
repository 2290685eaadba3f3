import type { MessageWrap } from '../message/messageWrap';

/**
 * What the model knows of the screen. The message list draws only the rows that show, so it hands this in and the
 * model never looks for page elements. Keeping the reader's place when older pages come in is the list's own job.
 */
export interface ListGeometry {
  /** The visible ones are stored messages only: no markers, no typing row and none that is still unsent. */
  firstVisibleMessage(): MessageWrap | undefined;
  lastVisibleMessage(): MessageWrap | undefined;
  visibleMessages(): MessageWrap[];
  /** The last one of which enough shows to count as read. */
  lastSeenMessage(): MessageWrap | undefined;
  /** False for what only begins far down in the view, below what is being read. */
  isBeingRead(message: MessageWrap): boolean;
  /** The pixels by which the list is scrolled past the top of the message. */
  scrolledPast(message: MessageWrap): number;
  distanceToEnd(): number;
  /** Somebody changes a message or reacts to it. Whoever sees the end goes on seeing it. */
  expectGrowth(): void;
  /** At once. For a message inside a folded session, to that session. What follows the last one that was read has to show. */
  scrollToMessage(message: MessageWrap, offsetY: number, isLastRead?: boolean): void;
  scrollToEnd(animated: boolean): void;
}
