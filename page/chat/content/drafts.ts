import { ZERuv } from '@/framework/app/ZERuv';
import { type Channel, ConversationAction } from '@/imClient/records';
import { findCurrentImConversation, notifyCurrentImConversationListeners } from '../store/currentImConversations';

/** What was typed here and is not known to be in the conversation's record, which a sync may replace at any time. */
const unsaved = new Map<string, string>();
/** One after the other, or an older draft could arrive last. */
let writes = Promise.resolve();

const keyOf = (channel: Channel) => `${ZERuv.loginInfo.uid} ${channel.getChannelKey()}`;

export function readDraft(channel: Channel): string {
  return unsaved.get(keyOf(channel)) ?? findCurrentImConversation(channel)?.remoteExtra.draft ?? '';
}

export function keepDraft(channel: Channel, text: string): void {
  unsaved.set(keyOf(channel), text.trim() && text);
}

/** Stores the kept draft on the service, for the user's other windows and the next start. */
export function saveDraft(channel: Channel): void {
  writes = writes
    .then(() => write(channel))
    .catch((error) => console.warn('[Conversation] persist draft failed', error));
}

async function write(channel: Channel): Promise<void> {
  const key = keyOf(channel);
  const draft = unsaved.get(key);
  // After a logout the refusal would start another one.
  if (draft === undefined || !ZERuv.loginInfo.isLogined()) return;

  const before = findCurrentImConversation(channel)?.remoteExtra;
  if (draft !== (before?.draft ?? '')) {
    const position = { browseTo: 0, keepMessageSeq: 0, keepOffsetY: 0, ...before };
    await ZERuv.dataSource.channelDataSource.conversationExtraUpdate({ ...position, channel, draft });
  }
  const conversation = findCurrentImConversation(channel);
  if (!conversation) return;
  if (unsaved.get(key) === draft) unsaved.delete(key);
  if (conversation.remoteExtra.draft === draft) return;
  conversation.remoteExtra.draft = draft;
  notifyCurrentImConversationListeners(conversation, ConversationAction.update);
}
