/*
 * Picks the text key for the composer's hint. The artifact that counts decides first, and the
 * scope is read only where there is none. While a message is being sent, neither is looked at.
 */
import type { SummaryWorkbenchModel } from '../protocol/records';
import { activeArtifact, canSaveCurrentPreview, isStale } from './artifacts';
import { hasAcceptedTurn } from './model';

/** Says in the empty composer what a message would do now. */
export function derivePlaceholderKey(model: SummaryWorkbenchModel, isSending: boolean) {
  return `summary.workbench.placeholder.${isSending ? 'sending' : nextStep(model)}` as const;
}

function nextStep(model: SummaryWorkbenchModel) {
  const artifact = activeArtifact(model);
  // A started task passes this check even after a scope change, since isStale spares whatever has
  // a taskId.
  if (artifact && isStale(artifact, model)) return 'scopeChanged';
  switch (artifact?.resultType) {
    case 'workflow_confirmation':
      return 'teamConfirmation';
    case 'workflow_started':
      return 'workflowRunning';
    case 'workflow_completed':
      return 'workflowCompleted';
    case 'agent_preview':
    case 'agent_revision':
      // One that is saved is as good as a finished task.
      return canSaveCurrentPreview(model) ? 'preview' : 'workflowCompleted';
  }
  const { participants, documents, selectedChannels, template } = model.scope;
  if (participants.length > 0) return 'participantsSelected';
  // Once the agent has answered without an error, documents without chats fall through to
  // 'initial', and a template no longer gives 'structuredReady'.
  const needsWords = hasAcceptedTurn(model);
  if (documents.length > 0 && !needsWords) return 'documentSelected';
  if (selectedChannels.length === 0) return 'initial';
  return template && !needsWords ? 'structuredReady' : 'chatSelected';
}
