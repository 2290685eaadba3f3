// Sending empties the editor before anything has gone out. Until it has, its text still counts as the draft.
import type { DraftSource, PendingDraft, SendDraft } from '../contracts';
import type { ComposeDraftState } from '../recovery/recoveryBucket';

function joinDrafts(entries: readonly PendingDraft[]): string {
  return entries.flatMap(({ draftText }) => (draftText.trim() ? draftText : [])).join('\n');
}

export function resolveDraftToPersist(
  liveDraft: string,
  pendingDrafts: readonly PendingDraft[],
): { draft: string; source: DraftSource } {
  if (liveDraft.trim()) return { draft: liveDraft, source: 'live' };
  const draft = joinDrafts(pendingDrafts);
  return { draft, source: draft ? 'pending' : 'empty' };
}

export interface SettledSend {
  attemptId: string;
  sendDraft: SendDraft;
  /** What the editor holds now. */
  liveDraft: string;
  /** The stored draft, and what it was made of. */
  saved: Pick<ComposeDraftState, 'revision' | 'draft' | 'pendingAttemptIds'>;
  /** Oldest first, with the one that is settling. */
  pendingDrafts: readonly PendingDraft[];
}

/** The stored draft without the text that was sent. Nothing when a change of it can't be put down to this send. */
export function resolveDraftAfterSend(send: SettledSend): string | undefined {
  const { attemptId, sendDraft, liveDraft, saved, pendingDrafts } = send;
  const holdsEarlierSends = sendDraft.protectedPendingAttemptIds.some((id) => saved.pendingAttemptIds.includes(id));
  if (holdsEarlierSends || liveDraft !== '' || pendingDrafts[0]?.attemptId !== attemptId) return undefined;
  if (saved.revision === sendDraft.revision) return saved.draft === sendDraft.remoteDraft ? '' : undefined;

  const parts = saved.pendingAttemptIds.flatMap((id) => pendingDrafts.find((entry) => entry.attemptId === id) ?? []);
  const isMadeOfParts = parts.length === saved.pendingAttemptIds.length && joinDrafts(parts) === saved.draft;
  if (!isMadeOfParts || !saved.pendingAttemptIds.includes(attemptId)) return undefined;
  return joinDrafts(parts.filter((entry) => entry.attemptId !== attemptId));
}
