import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { type Channel, ImConversation } from '@/imClient/records';

/** Gives a row to a channel that has no conversation. The IM client doesn't learn of it. */
export function standInFor(channel: Channel, { unread = 0, timestamp = 0 } = {}): ConversationWrap {
  return new ConversationWrap(Object.assign(new ImConversation(currentImRuntime(), channel), { unread, timestamp }));
}
