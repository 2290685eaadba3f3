import type { ConversationWrap } from '@/im/model/conversationWrap';
import { isConversationPinned } from '@/im/sidebar/pins';
import type { Channel } from '@/imClient/records';

/** Each wish to scroll is a record of its own, so that the same one can be made twice. */
export interface ScrollRequest {
  to: 'unread' | Channel;
}

/** The store's order, with the temporary conversation lifted to below the pinned ones. */
export function arrangeRecent(
  conversations: readonly ConversationWrap[],
  temporary?: ConversationWrap,
): readonly ConversationWrap[] {
  if (!temporary || (conversations.includes(temporary) && isConversationPinned(temporary))) return conversations;
  const others = conversations.filter((conversation) => conversation !== temporary);
  const firstUnpinned = others.findIndex((conversation) => !isConversationPinned(conversation));
  return others.toSpliced(firstUnpinned < 0 ? others.length : firstUnpinned, 0, temporary);
}

/** The row that a key takes the focus to. The arrows go round. */
export function indexAfterKey(key: string, index: number, count: number): number | undefined {
  return { ArrowDown: (index + 1) % count, ArrowUp: (index + count - 1) % count, Home: 0, End: count - 1 }[key];
}
