import type { ToastHandle } from '@/framework/controls/toast';
import { toastFailure } from '@/framework/controls/toastFailure';
import type { TextKey } from '@/framework/text/i18n';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';

/** The last failure of each kind. Its toast stays until it is closed, or another try makes it old news. */
const failures = new Map<TextKey, ToastHandle>();

/**
 * Runs the steps of one action in order, and answers whether all were done. A failure ends it with a toast that says
 * why. So does, silently, another space or session: the next step would act on that one.
 */
export async function attempt(failureText: TextKey, ...steps: (() => unknown)[]): Promise<boolean> {
  const isCurrent = captureCurrentImConversationSyncContext();
  failures.get(failureText)?.close();
  try {
    for (const step of steps) {
      await step();
      if (!isCurrent()) return false;
    }
    return true;
  } catch (failure) {
    failures.set(failureText, toastFailure(failure, failureText));
    return false;
  }
}
