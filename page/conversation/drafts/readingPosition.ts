import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ListGeometry } from '@/im/conversation/listGeometry';
import { isAtEnd } from '@/im/conversation/paging/pageRules';
import type { ConversationExtra } from '@/imClient/records';

export type Position = Pick<ConversationExtra, 'keepMessageSeq' | 'keepOffsetY'>;

const AT_NEWEST: Position = { keepMessageSeq: 0, keepOffsetY: 0 };
/** Whoever is no further from the end has got there, though not to the last pixel. */
const NEAR_END_PX = 100;

/** Where the chat opens next time. While no message shows, it stays where it was. */
export function readingPosition(
  { pullupHasMore }: ConversationVM,
  geometry: ListGeometry,
  { keepMessageSeq, keepOffsetY }: Position = AT_NEWEST,
): Position {
  const [first, last] = [geometry.firstVisibleMessage(), geometry.lastVisibleMessage()];
  if (!first || !last) return { keepMessageSeq, keepOffsetY };
  // One goes on with what follows, unless the last message is a long one that is still being read.
  const isNearEnd = !pullupHasMore && geometry.distanceToEnd() <= NEAR_END_PX;
  const hasReadOn = isNearEnd && !geometry.isBeingRead(last);
  if (hasReadOn || isAtEnd(geometry, pullupHasMore)) return AT_NEWEST;
  return { keepMessageSeq: first.messageSeq, keepOffsetY: Math.round(geometry.scrolledPast(first)) };
}
