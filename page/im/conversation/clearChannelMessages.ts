import { bus } from '@/framework/app/bus';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { EndpointManager } from '@/framework/registry/endpointManager';
import type { ChannelRef } from '@/imClient/channelIds';
import type { Unsubscribe } from '@/imClient/listeners';
import type { ImScope } from '../model/imScope';

/** A channel whose history the user has cleared. */
export interface ClearedChannel extends ChannelRef {
  /** What came after this message stays. Without it no stored message does. */
  upToSeq?: number;
}

const listeners = new Set<(channel: ClearedChannel) => void>();

/** The extension point takes one handler, and a thread panel is open beside the main chat: all of them share it. */
export function onClearChannelMessages(listener: (channel: ClearedChannel) => void): Unsubscribe {
  listeners.add(listener);
  EndpointManager.shared.setMethod(EndpointID.clearChannelMessages, (channel: ClearedChannel) => {
    for (const each of [...listeners]) each(channel);
  });
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) EndpointManager.shared.removeMethod(EndpointID.clearChannelMessages);
  };
}

/** The user has cleared a history, here or in another window. */
export function forgetHistory(cleared: ClearedChannel, { im: { conversationManager } }: Pick<ImScope, 'im'>): void {
  if (cleared.upToSeq !== undefined) conversationManager.noteCleared(cleared, cleared.upToSeq);
  // Some of the unread messages may be gone, and some are new.
  if (conversationManager.findConversation(cleared)?.unread) bus.emit('conversations-outdated');
  EndpointManager.shared.invoke(EndpointID.clearChannelMessages, cleared);
}
