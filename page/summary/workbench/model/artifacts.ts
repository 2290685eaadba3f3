// Which artifact of a conversation counts now, what may be done with it, and what another scope would make void.

import type { SummaryWorkbenchArtifact, SummaryWorkbenchModel } from '../protocol/records';
import type { ArtifactType, SummaryWorkspaceAction } from '../protocol/wireRecords';

const CARD_ACTIONS: Record<ArtifactType, SummaryWorkspaceAction[]> = {
  workflow_confirmation: ['confirm_workflow', 'continue_chat'],
  workflow_started: ['view_progress', 'continue_chat'],
  workflow_completed: ['view_summary'],
  agent_preview: ['save_preview', 'continue_chat'],
  agent_revision: ['save_preview', 'continue_chat'],
};

function findLatestArtifactMessage({ messages }: Pick<SummaryWorkbenchModel, 'messages'>) {
  return messages.findLast(({ resultType }) => resultType !== undefined && resultType in CARD_ACTIONS);
}

/** Mere words that came later leave it standing. */
export function activeArtifact(model: SummaryWorkbenchModel): SummaryWorkbenchArtifact | null {
  switch (findLatestArtifactMessage(model)?.resultType) {
    case 'workflow_confirmation':
      return model.pendingProposal;
    case 'workflow_started':
    case 'workflow_completed':
      return model.workflow;
    case 'agent_preview':
    case 'agent_revision':
      return model.currentPreview;
    default:
      return null;
  }
}

/** Made for another scope than the present one. A task that has started belongs to no scope any more. */
export function isStale(artifact: SummaryWorkbenchArtifact, { scopeVersion }: { scopeVersion: number }): boolean {
  return !('taskId' in artifact) && artifact.scopeVersion !== scopeVersion;
}

/** The newest of its kind, and made for this very scope. */
function isBinding(artifact: SummaryWorkbenchArtifact | null, model: SummaryWorkbenchModel): boolean {
  return !!artifact && !isStale(artifact, model) && findLatestArtifactMessage(model)?.id === artifact.messageId;
}

export function canSaveCurrentPreview(model: SummaryWorkbenchModel): boolean {
  const { currentPreview } = model;
  return isBinding(currentPreview, model) && !!currentPreview?.availableActions.includes('save_preview');
}

export function isTeamProposalConfirmable(model: SummaryWorkbenchModel): boolean {
  const { pendingProposal } = model;
  return isBinding(pendingProposal, model) && !!pendingProposal?.availableActions.includes('confirm_workflow');
}

export function summaryScopeChangeImpact(model: SummaryWorkbenchModel): 'preview' | 'team_proposal' | undefined {
  if (canSaveCurrentPreview(model)) return 'preview';
  return isTeamProposalConfirmable(model) ? 'team_proposal' : undefined;
}

/** In the service's order. What acts on the artifact itself is offered only while it would succeed. */
export function visibleSummaryWorkbenchActions(
  artifact: SummaryWorkbenchArtifact,
  model: SummaryWorkbenchModel,
): SummaryWorkspaceAction[] {
  return artifact.availableActions.filter((action) => {
    if (action === 'save_preview') return canSaveCurrentPreview(model);
    if (action === 'confirm_workflow') return isTeamProposalConfirmable(model);
    return CARD_ACTIONS[artifact.resultType].includes(action);
  });
}
