import type { ChatChannelRef } from './chatAdapters';
import { ChatConversationSupersededError, normalizeLifecycleError } from './chatErrors';
import { ChatClientEvent, ChatClientStatus, type ManagedChatClient } from './managedChatClient';
import type { ManagedConversationLease } from './managedConversationLease';

export interface HoldState {
  isLeased: boolean;
  error?: Error;
}

/**
 * Keeps a conversation leased until the returned operation is called. After a failed open or a stop of the client it
 * opens the conversation again as soon as the client is connected.
 */
export function holdConversation(
  client: ManagedChatClient,
  channel: ChatChannelRef,
  onChange: (state: HoldState) => void,
): () => void {
  let lease: ManagedConversationLease | undefined;
  let requests = 0;
  let reopenWhenConnected = false;

  async function open() {
    const request = ++requests;
    reopenWhenConnected = false;
    onChange({ isLeased: false });
    try {
      const opened = await client.openConversation(channel);
      if (request !== requests) return opened.release();
      lease = opened;
      onChange({ isLeased: true });
    } catch (failure) {
      if (request !== requests || failure instanceof ChatConversationSupersededError) return;
      reopenWhenConnected = true;
      onChange({ isLeased: false, error: normalizeLifecycleError(failure) });
    }
  }

  const unsubscribe = client.subscribe(ChatClientEvent.StatusChanged, (status) => {
    if (status === ChatClientStatus.Stopped) {
      // The stop has torn the lease down already.
      requests++;
      lease = undefined;
      reopenWhenConnected = true;
      onChange({ isLeased: false });
    } else if (status === ChatClientStatus.Connected && reopenWhenConnected) {
      void open();
    }
  });
  void open();

  return () => {
    requests++;
    unsubscribe();
    lease?.release();
  };
}
