import { refreshSummaryAttentionBadge } from '../../attention/attentionCount';
import { sendSummaryEvent } from '../../events';
import { markSummaryRead, type ReadResult } from '../../service/calls/tasks';

/** Tells the service what the user has seen, and the lists what is left. */
export async function markRead(taskId: number, result: ReadResult): Promise<void> {
  try {
    const { is_unread, needs_attention, has_pending_submission } = await markSummaryRead(taskId, result);
    sendSummaryEvent('summary-read', {
      taskId,
      isUnread: is_unread,
      needsAttention: needs_attention,
      hasPendingSubmission: has_pending_submission,
    });
    await refreshSummaryAttentionBadge();
  } catch {
    // The dot stays until the result is opened again.
  }
}
