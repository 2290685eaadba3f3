import { getCurrentImConversationsDirectly } from '@/chat/store/currentImConversations';
import { subscribeBus } from '@/framework/app/bus';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { isChannelMuted, isInactiveThread } from '@/im/model/quietChannels';
import { shouldSkipConversationForSpace } from '@/im/model/spaceRules';
import { addImChannelInfoListener } from '@/imClient/cache/channelInfo';
import type { ImClient } from '@/imClient/ImClient';
import type { Unsubscribe } from '@/imClient/listeners';
import { createUnreadCountObserver, type UnreadCountObserver } from './countObserver';

/** The counts of the current space's unread conversations, without the muted ones and archived threads. */
export function effectiveUnreadCounts(): number[] {
  const counts: number[] = [];
  for (const conversation of getCurrentImConversationsDirectly()) {
    const { channel } = conversation;
    const { unread } = new ConversationWrap(conversation);
    if (!Number.isFinite(unread) || unread <= 0) continue;
    if (!shouldSkipConversationForSpace(conversation) && !isChannelMuted(channel) && !isInactiveThread(channel))
      counts.push(unread);
  }
  return counts;
}

export function getCurrentImUnreadCount(): number {
  return Math.floor(effectiveUnreadCounts().reduce((total, unread) => total + unread, 0));
}

const observers = new WeakMap<ImClient, UnreadCountObserver>();

export function getCurrentImUnreadObserver(): UnreadCountObserver {
  const im = currentImRuntime();
  const observer =
    observers.get(im) ??
    createUnreadCountObserver({
      readCount: getCurrentImUnreadCount,
      subscribeChanges: (onChange) => subscribeToUnreadChanges(im, onChange),
      onError: (error) => console.error('[im-unread] observer failed', error),
    });
  observers.set(im, observer);
  return observer;
}

function subscribeToUnreadChanges(im: ImClient, onChange: () => void): Unsubscribe {
  const stopConversations = im.conversationManager.addConversationListener(onChange);
  const stopChannels = addImChannelInfoListener(im, onChange);
  const stopRefreshes = subscribeBus('conversation-list-refreshed', onChange);
  return () => {
    stopRefreshes();
    stopChannels();
    stopConversations();
  };
}
