// Turns the service's answers into the page's records. An answer whose parts contradict each other is refused whole.

import { remarkOr } from '@/im/channels/channelName';
import { decodeSummaryWorkspaceHistory, decodeSummaryWorkspaceTurn } from './decode';
import { protocolError } from './errors';
import type {
  SummaryAuthoritativeState,
  SummaryWorkbenchArtifact,
  SummaryWorkbenchMessage,
  SummaryWorkbenchPreview,
  SummaryWorkbenchProposal,
  SummaryWorkbenchResponse,
  SummaryWorkbenchSession,
  SummaryWorkbenchWorkflow,
} from './records';
import { isNarrower, toWorkbenchScope } from './scopeContext';
import type {
  SummaryWorkspaceHistoryMessage,
  SummaryWorkspacePreview,
  SummaryWorkspaceProposal,
  SummaryWorkspaceState,
  SummaryWorkspaceTurn,
  SummaryWorkspaceWorkflow,
} from './wireRecords';

/**
 * Decodes first, then builds the state, then picks the message's artifact out of that state, so
 * the message and the state share one object. A contradiction throws before anything is returned.
 */
export function adaptSummaryWorkspaceTurn(value: unknown): SummaryWorkbenchResponse {
  const turn = decodeSummaryWorkspaceTurn(value);
  const state = toAuthoritativeState(turn.state, turn);
  return {
    sessionId: turn.session_id,
    state,
    message: {
      id: String(turn.message_id),
      role: 'assistant',
      content: turn.reply,
      resultType: turn.result_type,
      scopeVersion: turn.scope_version,
      artifact: artifactOf(turn, state),
    },
  };
}

/** A turn that says it brought something must have it in its state. */
function artifactOf(
  turn: SummaryWorkspaceTurn,
  state: SummaryAuthoritativeState,
): SummaryWorkbenchArtifact | undefined {
  // The state may still hold an artifact of an earlier message, so being present is not enough:
  // message, result type, scope version and, where given, artifact version must all match. A null
  // artifact fails at the first comparison.
  const checked = (artifact: SummaryWorkbenchArtifact | null, name: string) => {
    const belongs =
      artifact?.messageId === String(turn.message_id) &&
      artifact.resultType === turn.result_type &&
      artifact.scopeVersion === turn.scope_version &&
      hasArtifactVersion(artifact, turn.artifact_version);
    if (!belongs) throw protocolError(`${name} state does not match the turn`);
    return artifact;
  };
  // Any other result type yields no artifact, even if the state still carries an earlier preview
  // or workflow.
  switch (turn.result_type) {
    case 'agent_preview':
    case 'agent_revision':
      return checked(state.currentPreview, 'Preview');
    case 'workflow_confirmation':
      return checked(state.pendingProposal, 'Proposal');
    case 'workflow_started':
    case 'workflow_completed':
      return checked(state.workflow, 'Workflow');
    default:
      return undefined;
  }
}

/** Only previews are numbered, and only some messages name the number. */
function hasArtifactVersion(artifact: SummaryWorkbenchArtifact, version: number | undefined): boolean {
  // A turn with version 3 refuses a preview of version 2, while a turn without a number accepts
  // either. Proposals and workflows have no `version` field and pass; a proposal's own number is
  // called `proposalVersion`.
  return version === undefined || !('version' in artifact) || artifact.version === version;
}

/**
 * A scope that the page had to narrow is one that the service has never seen. So it gets a version of its own, and
 * whatever was made for the wider scope can be neither saved nor confirmed.
 */
function toAuthoritativeState(state: SummaryWorkspaceState, turn?: SummaryWorkspaceTurn): SummaryAuthoritativeState {
  const scope = toWorkbenchScope(state.summary_context);
  /** Both the turn and what it brought say what may be done with it. */
  const offered = <Artifact extends SummaryWorkbenchArtifact>(artifact: Artifact): Artifact => {
    // Artifacts of earlier messages keep their own actions. History passes no turn, so nothing
    // matches here and every artifact stays as it came.
    if (artifact.messageId !== String(turn?.message_id)) return artifact;
    // With save and continue on the turn but only save on the artifact, just save remains. The
    // order is the turn's.
    const availableActions = turn?.available_actions.filter((action) => artifact.availableActions.includes(action));
    return { ...artifact, availableActions };
  };
  // If version 4 had to be narrowed, the state says 5 while its artifacts still say 4. The check
  // in `artifactOf` compares them with the turn's own number, so the answer itself is still
  // accepted.
  return {
    scope,
    scopeVersion: state.scope_version + (isNarrower(scope, state.summary_context) ? 1 : 0),
    currentPreview: state.current_preview ? offered(toPreview(state.current_preview)) : null,
    pendingProposal: state.pending_proposal ? offered(toProposal(state.pending_proposal)) : null,
    workflow: state.workflow ? offered(toWorkflow(state.workflow)) : null,
  };
}

/**
 * Serves both the state's current preview and the older ones that lie on history messages, so both
 * can be compared field by field.
 */
function toPreview(preview: SummaryWorkspacePreview): SummaryWorkbenchPreview {
  return {
    messageId: String(preview.message_id),
    resultType: preview.result_type,
    scopeVersion: preview.scope_version,
    version: preview.artifact_version,
    content: preview.content,
    assumptions: preview.assumptions,
    availableActions: preview.available_actions,
  };
}

/**
 * The result type is fixed here, so a proposal can only belong to a message of type
 * `workflow_confirmation`. A participant without a name is passed on with the user id in its
 * place.
 */
function toProposal(proposal: SummaryWorkspaceProposal): SummaryWorkbenchProposal {
  return {
    messageId: String(proposal.message_id),
    resultType: 'workflow_confirmation',
    scopeVersion: proposal.scope_version,
    proposalVersion: proposal.proposal_version,
    proposalToken: proposal.proposal_token,
    participantNames: proposal.participants.map(({ user_id, user_name }) => remarkOr(user_id, user_name ?? user_id)),
    requirement: proposal.requirement,
    templateLabel: proposal.template_label,
    timeRangeLabel: proposal.time_range_label,
    availableActions: proposal.available_actions,
  };
}

function toWorkflow(workflow: SummaryWorkspaceWorkflow): SummaryWorkbenchWorkflow {
  return {
    messageId: String(workflow.message_id),
    resultType: workflow.result_type,
    scopeVersion: workflow.scope_version,
    taskId: workflow.task_id,
    taskTitle: workflow.task_title,
    participantCount: workflow.participant_count,
    availableActions: workflow.available_actions,
  };
}

export function adaptSummaryWorkspaceHistory(value: unknown): SummaryWorkbenchSession {
  const history = decodeSummaryWorkspaceHistory(value);
  const state = toAuthoritativeState(history.state);

  const current = new Map<string, SummaryWorkbenchArtifact>();
  // If two of them name the same message, the later one in this list wins, so a workflow takes
  // precedence over the proposal it shares a message with.
  for (const artifact of [state.currentPreview, state.pendingProposal, state.workflow]) {
    if (artifact) current.set(artifact.messageId, artifact);
  }
  const messages = history.messages.map((message) => toMessage(message, current.get(String(message.id))));
  const known = new Set(messages.map(({ id }) => id));
  // An artifact whose message isn't in the list could not be shown anywhere, so the whole history
  // is refused. An empty state passes.
  if (![...current.keys()].every((id) => known.has(id))) {
    throw protocolError('History state references a missing message');
  }
  return { sessionId: history.session_id, model: { ...state, messages } };
}

/** `current` is what the conversation's state holds for this message. An older revision lies on the message itself. */
function toMessage(
  message: SummaryWorkspaceHistoryMessage,
  current: SummaryWorkbenchArtifact | undefined,
): SummaryWorkbenchMessage {
  const own = message.preview && toPreview(message.preview);
  // The message's own preview comes before the state's. Both are still compared below, so the
  // choice can't hide a disagreement between them.
  const artifact = own ?? current;
  const resultType = artifact?.resultType ?? message.result_type;
  // A message without a result type takes that of its artifact, but one that says `agent_preview`
  // beside an `agent_revision` is refused. An artifact on a user's message is refused, too. With
  // no artifact at all there is nothing to compare, and the message passes.
  const agrees =
    (message.result_type ?? resultType) === resultType &&
    [own, current].every(
      (each) =>
        !each ||
        (message.role === 'assistant' &&
          each.messageId === String(message.id) &&
          each.resultType === resultType &&
          each.scopeVersion === message.scope_version &&
          hasArtifactVersion(each, message.artifact_version)),
    );
  if (!agrees) throw protocolError('History artifact metadata does not match its message');
  return {
    id: String(message.id),
    role: message.role,
    content: message.content,
    resultType,
    scopeVersion: message.scope_version,
    artifact,
  };
}
