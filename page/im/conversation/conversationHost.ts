import type { Channel, ImConversation } from '@/imClient/records';
import type { ConversationEnv } from './conversationEnv';

/** The open conversation, as each of its parts sees it. */
export interface ConversationHost {
  readonly channel: Channel;
  readonly env: ConversationEnv;
  /** Found anew at each call, because a sync replaces the IM client's records. */
  conversation(): ImConversation | undefined;
  /** Has the view drawn again, and then runs `afterRender`. */
  notify(afterRender?: () => void): void;
}
