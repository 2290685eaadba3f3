import type { Channel, ImConversation } from '@/imClient/records';
import type { ConversationEnv } from './conversationEnv';

/** A conversation that is open or was left lately, as each of its parts sees it. */
export interface ConversationHost {
  readonly channel: Channel;
  readonly env: ConversationEnv;
  /** Found anew at each call, because a sync replaces the IM client's records. */
  conversation(): ImConversation | undefined;
  isOpen(): boolean;
  /** Has the view drawn again, and then runs `afterRender`. */
  notify(afterRender?: () => void): void;
}
