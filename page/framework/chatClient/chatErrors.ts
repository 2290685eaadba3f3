export class ChatConversationSupersededError extends Error {
  override name = 'ChatConversationSupersededError';

  constructor() {
    super('The conversation open request was superseded by a newer request.');
  }
}

export function normalizeLifecycleError(failure: unknown): Error {
  return failure instanceof Error ? failure : new Error(String(failure));
}

export function combineFailures(operation: string, failures: Error[]): Error {
  return new Error(`ManagedChatClient ${operation} failed: ${failures.map(({ message }) => message).join('; ')}`);
}

/** Runs a step that may fail without stopping the next ones: the result is its failure, or an empty list. */
export async function gather(step: () => Promise<unknown>): Promise<Error[]> {
  try {
    await step();
    return [];
  } catch (failure) {
    return [normalizeLifecycleError(failure)];
  }
}

/** For callbacks of others, whose faults must not disturb the client's own order of work. */
export function callGuarded(callback: () => void): void {
  try {
    callback();
  } catch {}
}
