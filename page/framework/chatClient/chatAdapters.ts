/** What a transport supplies so that a `ManagedChatClient` can run on it. */

export interface ChatChannelRef {
  channelId: string;
  channelType: number;
}

/** Passed on to the connection adapter; the client doesn't read it. */
export interface ChatBootstrap {
  endpoint?: string;
  token?: string;
  session?: string;
  space?: string;
  initialChannel?: ChatChannelRef;
}

export interface ChatConnectionContext {
  onConnectionLost(): void;
  onConnectionRestored(): void;
}

export interface ChatConnectionAdapter {
  connect(bootstrap: ChatBootstrap, context: ChatConnectionContext): Promise<void>;
  disconnect(): Promise<void>;
}

export interface ChatConversationHandle {
  channel: ChatChannelRef;
}

export interface ChatConversationAdapter {
  openConversation(channel: ChatChannelRef): Promise<ChatConversationHandle>;
  closeConversation(handle: ChatConversationHandle): Promise<void>;
}

export interface ChatSubscribeAdapter {
  subscribe(channel: ChatChannelRef): Promise<void>;
  unsubscribe(channel: ChatChannelRef): Promise<void>;
}

/** What messages, contents and statuses are is the adapter's business; the client only passes the port through. */
export interface ChatMessageAdapter {
  loadMessages(channel: ChatChannelRef, options?: unknown): Promise<unknown[]>;
  subscribeMessages(listener: (message: unknown) => void): () => void;
  subscribeMessageStatus(listener: (messageKey: string, status: unknown) => void): () => void;
  sendMessage(content: unknown, channel: ChatChannelRef): Promise<unknown>;
}

function refuse(operation: keyof ChatMessageAdapter): never {
  throw new Error(
    `ManagedChatClient.${operation}: requires a ChatMessageAdapter, which was not configured for this client.`,
  );
}

export const unavailableMessagePort: ChatMessageAdapter = {
  loadMessages: async () => refuse('loadMessages'),
  subscribeMessages: () => refuse('subscribeMessages'),
  subscribeMessageStatus: () => refuse('subscribeMessageStatus'),
  sendMessage: async () => refuse('sendMessage'),
};
