import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { messageKeyOf } from '@/im/conversation/list/messageOrder';
import type { Message } from '@/imClient/records';
import { type ChatSendTarget, type ComposeRecoveryRecord, HandlerType } from '../contracts';

export type ReplyState = Pick<ConversationVM, 'currentReplyMessage' | 'currentHandlerType'>;

/** Only the loaded record hears of edits and revokes. Each reconnection and each opening of a chat makes a new one. */
export function latestRecordOf(
  conversation: Pick<ConversationVM, 'findMessageWithMessageID'>,
  message: Message,
): Message {
  return conversation.findMessageWithMessageID(message.messageID)?.message ?? message;
}

/** Empties the reply bar, so that the next reply can be chosen while this one is being sent. */
export function captureSendTarget(reply: ReplyState): ChatSendTarget | undefined {
  const target = shownTarget(reply);
  if (target) reply.currentReplyMessage = undefined;
  return target;
}

/** A reply that was chosen meanwhile stays. */
export function restoreSendTargetIfVacant(reply: ReplyState, target: ChatSendTarget | undefined): void {
  if (!target || reply.currentReplyMessage) return;
  reply.currentHandlerType = target.handlerType;
  reply.currentReplyMessage = target.replyMessage;
}

/** False while the bar shows another reply, which the recovered content must not become an answer to. */
export function reconcileRecoveredSendTarget(reply: ReplyState, target: ChatSendTarget | undefined): boolean {
  const shown = shownTarget(reply);
  if (shown) return isSameTarget(shown, target);
  if (target) restoreSendTargetIfVacant(reply, target);
  else reply.currentHandlerType = HandlerType.none;
  return true;
}

/** Records that come back together keep their target only when they all have the same. */
export function commonRecoveredTarget(records: readonly ComposeRecoveryRecord[]): ChatSendTarget | undefined {
  const first = records[0]?.sendTarget;
  return first && records.every(({ sendTarget }) => isSameTarget(first, sendTarget)) ? first : undefined;
}

function shownTarget({ currentReplyMessage, currentHandlerType }: ReplyState): ChatSendTarget | undefined {
  return currentReplyMessage && { replyMessage: currentReplyMessage, handlerType: currentHandlerType };
}

/** By key, since each opening of a chat loads its messages anew. */
function isSameTarget(a: ChatSendTarget, b: ChatSendTarget | undefined): boolean {
  return a.handlerType === b?.handlerType && messageKeyOf(a.replyMessage) === messageKeyOf(b.replyMessage);
}
