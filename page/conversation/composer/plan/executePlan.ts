import type { ChatSendOperation } from './buildPlan';

/** Resolves once the operation's message is with the IM client, which sees to the rest. A rejection sent nothing. */
export type ChatTransport = (operation: ChatSendOperation) => Promise<unknown>;

interface Observer {
  onEnqueued(operation: ChatSendOperation): void;
  onFailed(operation: ChatSendOperation, error: unknown): void;
}

/** Runs the operations in order; a failure ends only its own. Answers those that are on their way. */
export async function executeChatSendPlan(
  plan: readonly ChatSendOperation[],
  transport: ChatTransport,
  { onEnqueued, onFailed }: Observer,
): Promise<ChatSendOperation[]> {
  const enqueued: ChatSendOperation[] = [];
  for (const operation of plan) {
    if (operation.requiresPreviousEnqueue && enqueued.length === 0) continue;
    try {
      await transport(operation);
    } catch (error) {
      onFailed(operation, error);
      continue;
    }
    enqueued.push(operation);
    onEnqueued(operation);
  }
  return enqueued;
}
