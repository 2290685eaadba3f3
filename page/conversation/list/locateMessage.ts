/*
 * Finds a message by its sequence number, marks it or the summary of its fold session, then has
 * the geometry reveal it; an absent message is requested and looked up again.
 */
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { isFoldSessionSummaryMessage } from '@/im/conversation/list/foldSession';
import type { MessageWrap } from '@/im/message/messageWrap';
import type { VirtualGeometry } from './VirtualGeometry';

/** Goes to a message and highlights it. One that isn't loaded is asked for once, with its neighbours. */
export async function locateMessage(
  vm: ConversationVM,
  geometry: VirtualGeometry,
  messageSeq: number,
  onMissing?: () => void,
): Promise<void> {
  function show(): boolean {
    const message = vm.findMessageWithMessageSeq(messageSeq);
    if (!message) return false;
    highlight(vm, message);
    geometry.reveal(message);
    return true;
  }
  // `onMissing` runs only if the second lookup fails too, so a message that is already loaded
  // never triggers a request.
  if (!show()) await vm.requestMessagesAroundMessageSeq(messageSeq, () => void (show() || onMissing?.()));
}

function highlight(vm: ConversationVM, message: MessageWrap): void {
  const session = vm.findFoldSessionByMessageSeq(message.messageSeq);
  // A collapsed session stays collapsed when the target is its summary. For another message
  // inside, it is expanded first.
  if (session && !session.isExpanded && isFoldSessionSummaryMessage(session, message.messageSeq)) {
    vm.highlightFoldSessionSummary(session.sessionId);
    return;
  }
  if (session) vm.setFoldSessionExpanded(session.sessionId, true);
  setLocated(vm, message, true);
}

export function setLocated(vm: ConversationVM, message: MessageWrap, isLocated: boolean): void {
  message.locateRemind = isLocated;
  message.touch();
  vm.notifyListener();
}
