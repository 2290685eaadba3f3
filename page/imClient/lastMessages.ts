// How a conversation ends, as the list of chats shows it. The IM server keeps one conversation with a person for all
// spaces, so where the newest message belongs to another one, `extra.spaceLastMessage` is the newest of this one.

import { goesBefore, type ImConversation, type Message } from './records';

type Ends = Pick<ImConversation, 'lastMessage' | 'lastStored'>;

/** The newest message that the server has stored, in whichever space. */
export function lastStoredOf({ lastMessage, lastStored }: Ends): Message | undefined {
  return lastMessage?.messageSeq ? lastMessage : lastStored;
}

/** All that may come to be shown. Whatever changes a message changes it here too. */
export function lastMessagesOf({ lastMessage, lastStored, extra }: ImConversation): Message[] {
  return [...new Set([lastMessage, lastStored, extra.spaceLastMessage])].filter((message) => message !== undefined);
}

/** What the user is still sending comes after all that is stored. */
export function endWithUnsent(conversation: ImConversation, message: Message): void {
  const { lastMessage: last } = conversation;
  if (last && goesBefore(message, last)) return;
  conversation.lastStored = lastStoredOf(conversation);
  conversation.lastMessage = message;
  conversation.timestamp = message.timestamp;
}

/**
 * Takes in a message that was received or acknowledged. The server may have put it before those that are known, and the
 * user may have written another since, which only an answer in the same space passes.
 * One that the server has told already stays: it may have been recalled before its answer to the sender came.
 */
export function endWithStored(
  conversation: ImConversation,
  message: Message,
  isHere: (message: Message) => boolean,
): void {
  const { lastMessage: last, extra } = conversation;
  const known = last === message ? conversation.lastStored : lastStoredOf(conversation);
  const [newest, older] = known && known.messageSeq >= message.messageSeq ? [known, message] : [message, known];
  if (isHere(newest)) extra.spaceLastMessage = undefined;
  else if (older && isHere(older) && older.messageSeq > (extra.spaceLastMessage?.messageSeq ?? 0)) {
    extra.spaceLastMessage = older;
  }

  const isFollowed = last !== message && last?.messageSeq === 0 && (message.send || !isHere(message));
  conversation.lastStored = isFollowed ? newest : undefined;
  if (isFollowed) return;
  conversation.lastMessage = newest;
  conversation.timestamp = newest.timestamp;
}

export function forgetMessages(conversation: ImConversation, isGone: (message: Message) => boolean): void {
  const { lastMessage, lastStored, extra } = conversation;
  const kept = (message: Message | undefined) => (message && !isGone(message) ? message : undefined);
  extra.spaceLastMessage = kept(extra.spaceLastMessage);
  conversation.lastMessage = kept(lastMessage) ?? kept(lastStored);
  conversation.lastStored = conversation.lastMessage === lastStored ? undefined : kept(lastStored);
}
