import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { type Channel, ImConversation } from '@/imClient/records';

/** Such a row would never hear that a mention has been seen. */
const withoutReminders = { remindersOf: () => [] };

/** Gives a row to a channel that has no conversation. The IM client doesn't learn of it. */
export function standInConversation(channel: Channel, { unread = 0, timestamp = 0 } = {}): ConversationWrap {
  const { config, channelManager } = currentImRuntime();
  const owner = { config, channelManager, reminderManager: withoutReminders };
  return new ConversationWrap(Object.assign(new ImConversation(owner, channel), { unread, timestamp }));
}
