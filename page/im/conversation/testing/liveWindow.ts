/*
 * Starts a test client for one user on a running test service and wires its listeners so that
 * unread counts follow syncs, updates and commands. The client, the environment and the returned
 * window are one and the same object, extended step by step, so the listeners and the mounted
 * conversations share its state. The first conversation sync is finished before the window is
 * handed out, and conversations mounted through it are closed when the test ends.
 */
import type { TestService } from '@service/testing/testService';
import { onTestFinished, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { ConnectStatus } from '@/imClient/connectManager';
import type { Channel } from '@/imClient/records';
import { createNodeSocket } from '@/imClient/testing/liveIm';
import { ConversationWrap } from '../../model/conversationWrap';
import { applyUnreadClear } from '../../services/unreadClear';
import { applyUnreadConversationUpdate } from '../../services/unreadConversationSync';
import { startTestClient, type TestClientOptions } from '../../testing/testClient';
import { type MountedConversation, mountConversation, PLAIN_SERVICES } from './mountConversation';

export type LiveWindow = Awaited<ReturnType<typeof startLiveWindow>>;

/** A window against the local service, with as much of the chat page as keeps its conversation list up to date. */
export async function startLiveWindow(service: TestService, uid: string, options: TestClientOptions) {
  let socket: WebSocket | undefined;
  // Each new socket replaces the remembered one, so cutting the line after a reconnect hits the
  // current connection.
  const createSocket = (address: string) => (socket = createNodeSocket(address));
  const client = await startTestClient(service, uid, { ...options, createSocket });
  const env = Object.assign(client, PLAIN_SERVICES);
  const { chatManager, connectManager, conversationManager } = client.im;
  const mounted = new Set<MountedConversation>();

  await client.syncConversations();
  connectManager.addConnectStatusListener((status) => {
    // A failed sync is ignored here, as nobody awaits it; a failure of the first sync above
    // rejects the start.
    if (status === ConnectStatus.connected) client.syncConversations().catch(() => {});
  });
  client.unreadSync.subscribe((update) => applyUnreadConversationUpdate(update, client));
  chatManager.addCommandListener((command) => applyUnreadClear(command, client));
  onTestFinished(() => {
    for (const conversation of mounted) conversation.close();
  });

  function mount(channel: Channel, locateSeq = 0): MountedConversation {
    const conversation = mountConversation(channel, locateSeq, { env });
    // Added at once, so a conversation whose loading never ends is closed too.
    mounted.add(conversation);
    return conversation;
  }

  return Object.assign(env, {
    mount,
    async open(channel: Channel, locateSeq = 0) {
      const conversation = mount(channel, locateSeq);
      // Looks every 2 ms and rejects after 10 seconds if the model is still loading.
      await vi.waitUntil(() => !conversation.vm.loading, { interval: 2, timeout: 10_000 });
      return conversation;
    },
    /** Cuts the line, with whatever is on it. */
    dropConnection: () => socket?.terminate(),
    /** The count that the conversation list shows. */
    badge(channel: Channel): number | undefined {
      const conversation = conversationManager.findConversation(channel);
      // Gives undefined for a channel that isn't in the list, which differs from a count of 0.
      return conversation && new ConversationWrap(conversation, client).unread;
    },
  });
}
