/*
 * Turns a conversation and its messages into the plain records that a client receives.
 * `turnRecord` answers with one message and `historyRecord` lists all of them; both embed the same
 * `stateRecord`, so a client reads where the conversation stands in one form. The actions offered
 * in these records come from `actionsOf`. Nothing here changes the conversation or its task.
 */
import type { Service } from '../../service';
import { findTask, isTeam } from '../tasks';
import { type AgentMessage, type Conversation, currentDraft, type ResultType } from './conversations';

/** The form of all that follows. */
const CONTRACT_VERSION = '2';
/** The only form in which a preview can be saved. */
export const SNAPSHOT_VERSION = 1;

/** What a client may offer under a message. A draft that was saved can't be saved again. */
function actionsOf({ resultType, draft }: Pick<AgentMessage, 'resultType' | 'draft'>): string[] {
  // A draft decides alone, before the result type is looked at: unsaved it offers both actions,
  // and once `savedAs` holds a task id only continuing is left.
  if (draft) return draft.savedAs === undefined ? ['save_preview', 'continue_chat'] : ['continue_chat'];
  const actions: Partial<Record<ResultType, string[]>> = {
    workflow_confirmation: ['confirm_workflow', 'continue_chat'],
    workflow_started: ['view_progress', 'continue_chat'],
    workflow_completed: ['view_summary'],
    error: [],
  };
  // Messages without a result type, and types without an entry, can only be continued. The empty
  // list of `error` isn't nullish, so it stays empty.
  return (resultType && actions[resultType]) ?? ['continue_chat'];
}

function previewRecord(message: AgentMessage | undefined) {
  // The empty object lets a missing message pass as one without a draft, so both give undefined.
  const { draft, id, resultType, scopeVersion } = message ?? {};
  return (
    draft && {
      result_type: resultType,
      message_id: id,
      scope_version: scopeVersion,
      artifact_version: draft.version,
      snapshot_version: SNAPSHOT_VERSION,
      content: draft.text.content,
      assumptions: draft.assumptions,
      available_actions: actionsOf({ draft }),
    }
  );
}

function proposalRecord({ proposal, scopeVersion, context }: Conversation) {
  // A proposal counts only for the scope it was made in: one made at scope version 3 disappears
  // once the conversation is at 4. A missing proposal fails the same comparison.
  if (proposal?.scopeVersion !== scopeVersion) return undefined;
  return {
    message_id: proposal.messageId,
    scope_version: scopeVersion,
    proposal_version: proposal.version,
    proposal_token: proposal.token,
    participants: context.participants,
    requirement: proposal.requirement,
    template_label: context.template?.label,
    time_range_label: context.time_range?.label,
    available_actions: actionsOf({ resultType: 'workflow_confirmation' }),
  };
}

/** Its task may have been taken up again, but the conversation says what it said. */
function workflowRecord(service: Service, { workflow, messages }: Conversation) {
  const task = workflow && findTask(service, workflow.taskId);
  // The result type is that of the message tied to the workflow, not derived from the task, so
  // `saved` can be true while `status` shows another stage.
  const resultType = messages.find(({ id }) => id === workflow?.messageId)?.resultType;
  return (
    task && {
      result_type: resultType,
      scope: isTeam(task) ? 'team' : 'personal',
      saved: resultType === 'workflow_completed',
      message_id: workflow.messageId,
      scope_version: workflow.scopeVersion,
      task_id: task.id,
      task_title: task.title,
      status: task.status,
      participant_count: task.members.length,
      available_actions: actionsOf({ resultType }),
    }
  );
}

function stateRecord(service: Service, conversation: Conversation) {
  return {
    scope_version: conversation.scopeVersion,
    summary_context: conversation.context,
    current_preview: previewRecord(currentDraft(conversation)),
    pending_proposal: proposalRecord(conversation),
    workflow: workflowRecord(service, conversation),
  };
}

/** What the agent has answered, with where the conversation stands by then. */
export function turnRecord(service: Service, conversation: Conversation, message: AgentMessage) {
  return {
    contract_version: CONTRACT_VERSION,
    session_id: conversation.id,
    message_id: message.id,
    run_id: `run-${message.id}`,
    result_type: message.resultType,
    scope_version: message.scopeVersion,
    artifact_version: message.draft?.version,
    reply: message.content,
    available_actions: actionsOf(message),
    state: stateRecord(service, conversation),
  };
}

export function historyRecord(service: Service, conversation: Conversation) {
  // Each message keeps the scope version it was written under, while `state` has the present one,
  // so the two can differ.
  return {
    contract_version: CONTRACT_VERSION,
    session_id: conversation.id,
    state: stateRecord(service, conversation),
    messages: conversation.messages.map((message) => ({
      id: message.id,
      role: message.role,
      content: message.content,
      result_type: message.resultType,
      scope_version: message.scopeVersion,
      artifact_version: message.draft?.version,
      available_actions: message.role === 'assistant' ? actionsOf(message) : undefined,
      preview: previewRecord(message),
    })),
  };
}
