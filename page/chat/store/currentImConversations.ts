// The conversations of the page's IM client, whatever their space. The current space's list is the store's.
import { currentImRuntime } from '@/framework/im/currentImRuntime';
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

export function removeCurrentImConversation(channel: ChannelRef): void {
  manager().removeConversation(channel);
}

export function notifyCurrentImConversationListeners(conversation: ImConversation, action: ConversationAction): void {
  manager().notifyConversationListeners(conversation, action);
}

export function syncCurrentImConversationExtra(): Promise<void> {
  return manager().syncExtra();
}
