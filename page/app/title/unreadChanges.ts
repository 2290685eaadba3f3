import { subscribeBus } from '@/framework/app/bus';
import { addCurrentImChannelInfoListener } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';

/** Hears of everything that may change the unread count. Answers the removal. */
export function subscribeUnreadChanges(onChange: () => void): () => void {
  const removals = [
    currentImRuntime().conversationManager.addConversationListener(onChange),
    addCurrentImChannelInfoListener(onChange),
    subscribeBus('space-changed', onChange),
    subscribeBus('conversation-list-refreshed', onChange),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
