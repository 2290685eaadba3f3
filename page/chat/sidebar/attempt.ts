import { Complaint } from '@/framework/controls/complaint';
import type { TextKey } from '@/framework/text/i18n';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';

/** One for each kind of action, since another try makes the last failure old news. */
const complaints = new Map<TextKey, Complaint>();

/**
 * Runs the steps of one action in order, and answers whether all were done. A failure ends it with a toast that says
 * why. So does, silently, another space or session: the next step would act on that one.
 */
export async function attempt(failureText: TextKey, ...steps: (() => unknown)[]): Promise<boolean> {
  const isCurrent = captureCurrentImConversationSyncContext();
  const complaint = complaints.get(failureText) ?? new Complaint();
  complaints.set(failureText, complaint);
  complaint.withdraw();
  try {
    for (const step of steps) {
      await step();
      if (!isCurrent()) return false;
    }
    return true;
  } catch (failure) {
    complaint.showFailure(failure, failureText);
    return false;
  }
}
