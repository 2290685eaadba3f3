import { beginDeed } from '@/framework/controls/deed';
import type { TextKey } from '@/framework/text/i18n';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';

/**
 * Runs the steps of one action in order, and answers whether all were done. A failure ends it with a toast that says
 * why, until the same is tried `about` the same row. So does, silently, another space or session: the next step would
 * act on that one.
 */
export async function attempt(failureText: TextKey, about: string, ...steps: (() => unknown)[]): Promise<boolean> {
  const isCurrent = captureCurrentImConversationSyncContext();
  const complain = beginDeed(failureText, about);
  try {
    for (const step of steps) {
      await step();
      if (!isCurrent()) return false;
    }
    return true;
  } catch (failure) {
    complain(failure);
    return false;
  }
}
