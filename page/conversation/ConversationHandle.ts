import type { MessageContent } from '@/imClient/contents';
import type { Channel, Message } from '@/imClient/records';
import type { MessageConversationContext } from '@/messages/contracts';

/** A file message as a preview knows it, whether the list has loaded it or not. */
export interface FileMessageReference {
  messageId: string;
  messageSeq: number;
  fromUID: string;
  channelId: string;
  channelType: number;
  conversationDigest: string;
}

/** What the host of a conversation may do with it, beyond all that its cells may. */
export interface ConversationHandle extends MessageConversationContext {
  focusComposer(): void;
  sendMessage(content: MessageContent, channel?: Channel): Promise<Message>;
  deleteMessages(messages: Message[]): Promise<void>;
  getCheckedMessageCount(): number;
  clearCheckedMessages(): void;
  replyToMessageId(messageID: string): void;
  replyToFileMessage(reference: FileMessageReference): void;
  /** Both wait for the composer when it isn't there yet. */
  insertText(text: string): void;
  restoreDraft(text: string): void;
}
