/*
 * Carries the chat client and the host's capabilities through React context, and passes failures
 * on to the error callback and the host. Components that ask for the client need a provider above
 * them; the host is optional.
 */
import { createContext, use } from 'react';
import { callGuarded } from './chatErrors';
import type { ManagedChatClient } from './managedChatClient';

export type ChatFailureCode = 'chat-client-start-failed' | 'chat-client-stop-failed' | 'conversation-open-failed';

/** What the host that embeds a conversation offers to it. */
export interface ChatHostCapabilities {
  reportError?(report: { message: string; code: ChatFailureCode; stack?: string }): void;
}

export const ChatContext = createContext<{ client: ManagedChatClient; host?: ChatHostCapabilities } | undefined>(
  undefined,
);
export const ChatHostContext = createContext<ChatHostCapabilities | undefined>(undefined);

export function useChatClient(): ManagedChatClient {
  const context = use(ChatContext);
  if (context) return context.client;
  throw new Error(
    'useChatClient must be used within a <ChatProvider>. Wrap the component tree with a ChatProvider and pass a client.',
  );
}

/**
 * Outside a provider, or with no host given, this is undefined instead of an error.
 */
export function useChatHostCapabilities(): ChatHostCapabilities | undefined {
  return use(ChatHostContext);
}

export function reportChatFailure(
  error: Error,
  code: ChatFailureCode,
  { onError, host }: { onError?: (error: Error) => void; host?: ChatHostCapabilities },
): void {
  // Guarded one by one: a throw in the first doesn't keep the report from the host.
  callGuarded(() => onError?.(error));
  callGuarded(() => host?.reportError?.({ message: error.message, code, stack: error.stack }));
}
