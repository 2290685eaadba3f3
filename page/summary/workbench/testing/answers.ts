// What the service says in the tests: a conversation about Design with one preview, in the service's own form.
import type {
  SummaryWorkspaceContext,
  SummaryWorkspaceHistory,
  SummaryWorkspacePreview,
  SummaryWorkspaceProposal,
  SummaryWorkspaceTurn,
  SummaryWorkspaceWorkflow,
} from '../protocol/wireRecords';

/**
 * A chat and no documents, so `toWorkbenchScope` keeps the channel in the page's scope.
 */
export const context: SummaryWorkspaceContext = {
  selected_channels: [{ chat_id: 'design', chat_type: 'group', name: 'Design' }],
  documents: [],
  participants: [],
  template: null,
  time_range: null,
  referenced_task_ids: [],
};

/**
 * Message id 2 is also that of `turn()` and of the assistant's message in `history()`; the three
 * must agree for the preview to belong to that answer.
 */
export const preview: SummaryWorkspacePreview = {
  result_type: 'agent_preview',
  message_id: 2,
  scope_version: 1,
  artifact_version: 1,
  snapshot_version: 1,
  content: 'Launch on Friday',
  assumptions: ['The last 7 days'],
  available_actions: ['save_preview', 'continue_chat'],
};

/**
 * The second participant has no name, which the contract allows.
 */
export const proposal: SummaryWorkspaceProposal = {
  message_id: 2,
  scope_version: 1,
  proposal_version: 1,
  proposal_token: 'token',
  participants: [{ user_id: 'bo', user_name: 'Bo' }, { user_id: 'chen' }],
  requirement: 'Weekly report',
  available_actions: ['confirm_workflow', 'continue_chat'],
};

/**
 * Not part of the default turn: a test puts it into `state` itself.
 */
export const workflow: SummaryWorkspaceWorkflow = {
  result_type: 'workflow_started',
  scope: 'team',
  saved: false,
  message_id: 2,
  scope_version: 1,
  task_id: 40,
  task_title: 'Weekly report',
  status: 1,
  participant_count: 2,
  available_actions: ['view_progress', 'continue_chat'],
};

/** A turn with a preview, unless it is changed. */
export function turn(changes: Partial<SummaryWorkspaceTurn> = {}): SummaryWorkspaceTurn {
  // The changes are spread last and only one level deep. A test that passes `state` replaces all
  // of it, so it has to spread the old state to keep the rest.
  return {
    state: { scope_version: 1, summary_context: context, current_preview: preview },
    result_type: 'agent_preview',
    scope_version: 1,
    contract_version: '2',
    session_id: 's1',
    message_id: 2,
    reply: 'Here it is',
    available_actions: ['save_preview', 'continue_chat'],
    ...changes,
  };
}

export function history(changes: Partial<SummaryWorkspaceHistory> = {}): SummaryWorkspaceHistory {
  // The preview is found in the state alone; the assistant's message below has no `preview` of its
  // own.
  const { state } = turn();
  return {
    state,
    contract_version: '2',
    session_id: 's1',
    messages: [
      { role: 'user', id: 1, content: 'Summarize this week', scope_version: 1 },
      { role: 'assistant', id: 2, content: 'Here it is', scope_version: 1, result_type: 'agent_preview' },
    ],
    ...changes,
  };
}
