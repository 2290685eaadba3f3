import type { Message } from '@/imClient/records';
import type { MessageWrap } from '../../message/messageWrap';
import { OrderFactor } from '../../model/messagePaging';

/** Beyond every order that a sequence can give. */
const PendingMessageOrderBase = Number.MAX_SAFE_INTEGER / 2;

type Sortable = Pick<MessageWrap, 'messageSeq' | 'order' | 'timestamp' | 'clientSeq' | 'clientMsgNo'>;

/** For numbers that come from elsewhere: whatever is not a finite number above 0 counts as 0. */
export function positiveOrZero(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0;
}

export function getMessageSortOrder({ messageSeq, order, timestamp, clientSeq }: Sortable): number {
  if (messageSeq > 0) return messageSeq * OrderFactor;
  return (
    positiveOrZero(order) || PendingMessageOrderBase + positiveOrZero(timestamp) * 1000 + positiveOrZero(clientSeq)
  );
}

export function compareMessages(a: Sortable, b: Sortable): number {
  return (
    getMessageSortOrder(a) - getMessageSortOrder(b) ||
    positiveOrZero(a.timestamp) - positiveOrZero(b.timestamp) ||
    positiveOrZero(a.clientSeq) - positiveOrZero(b.clientSeq) ||
    (a.clientMsgNo ?? '').localeCompare(b.clientMsgNo ?? '')
  );
}

/**
 * What makes two records the same message, before and after the server has stored it. A client message number is
 * the sender's own choice and can be copied or guessed, so it counts only together with the sender.
 */
export function messageKeyOf(message: Pick<Message, 'fromUID' | 'clientMsgNo'> & { messageID?: string }): string {
  const name = message.clientMsgNo || message.messageID;
  return name ? `${message.fromUID}\n${name}` : '';
}
