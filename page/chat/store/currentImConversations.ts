// The conversations of the page's IM client, whatever their space. The current space's list is the store's.
import { keepOwnDraft } from '@/conversation/drafts/ownDrafts';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { lastStoredInSpace } from '@/im/model/spaceRules';
import type { ChannelRef } from '@/imClient/channelIds';
import type { Channel, ConversationAction, ImConversation } from '@/imClient/records';

const manager = () => currentImRuntime().conversationManager;

export function getCurrentImConversationsDirectly(): readonly ImConversation[] {
  return manager().conversations;
}

export function findCurrentImConversation(channel: ChannelRef): ImConversation | undefined {
  return manager().findConversation(channel);
}

export function createCurrentEmptyImConversation(channel: Channel): ImConversation {
  return manager().createEmptyConversation(channel);
}

/** The user has hidden it up to that message. Whether a later one has brought it back, the service knows. */
export function hideCurrentImConversation(channel: ChannelRef, upToSeq = Number.POSITIVE_INFINITY): void {
  const conversation = manager().findConversation(channel);
  const lastSeq = (conversation && lastStoredInSpace(conversation)?.messageSeq) ?? 0;
  if (lastSeq <= upToSeq) {
    if (conversation) keepOwnDraft(conversation);
    manager().removeConversation(channel);
  }
  // Without a last message here, that later one may have been deleted.
  if (lastSeq === 0 || lastSeq > upToSeq) ZERuv.mittBus.emit('conversations-outdated');
}

export function notifyCurrentImConversationListeners(conversation: ImConversation, action: ConversationAction): void {
  manager().notifyConversationListeners(conversation, action);
}

export function syncCurrentImConversationExtra(): Promise<void> {
  return manager().syncExtra();
}
