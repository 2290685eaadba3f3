// How a conversation changes. Each function answers a new model.

import type {
  SummaryMessageProcess,
  SummaryWorkbenchMessage,
  SummaryWorkbenchModel,
  SummaryWorkbenchResponse,
  SummaryWorkbenchScope,
} from '../protocol/records';

export function createSummaryWorkbenchModel(scope: SummaryWorkbenchScope): SummaryWorkbenchModel {
  return { scope, scopeVersion: 1, messages: [], currentPreview: null, pendingProposal: null, workflow: null };
}

/** A message that is sent again takes the place of its first try, and shows that one's failure no longer. */
export function addMessage(model: SummaryWorkbenchModel, message: SummaryWorkbenchMessage): SummaryWorkbenchModel {
  return { ...model, messages: [...model.messages.filter(({ id }) => id !== message.id), message] };
}

/** The service is the authority on the scope and on which artifacts are current, but not on whose template it is. */
export function applySummaryResponse(
  { messages, scope }: SummaryWorkbenchModel,
  { state, message }: SummaryWorkbenchResponse,
): SummaryWorkbenchModel {
  const template = state.scope.template && { ...state.scope.template, isCustom: scope.template?.isCustom };
  return { ...state, scope: { ...state.scope, template }, messages: [...messages, message] };
}

/** Whatever was made for the scope before is out of date from now on. */
export function updateSummaryScope(model: SummaryWorkbenchModel, scope: SummaryWorkbenchScope): SummaryWorkbenchModel {
  return { ...model, scope, scopeVersion: model.scopeVersion + 1 };
}

/** Whether something was chosen that the agent hasn't answered for. */
export function hasUnsentScope({ messages, scopeVersion }: SummaryWorkbenchModel): boolean {
  const answer = messages.findLast(({ role }) => role === 'assistant');
  return scopeVersion !== (answer?.scopeVersion ?? 1);
}

export function markCurrentSummaryPreviewSaved(model: SummaryWorkbenchModel): SummaryWorkbenchModel {
  const { currentPreview } = model;
  if (!currentPreview) return model;
  const availableActions = currentPreview.availableActions.filter((action) => action !== 'save_preview');
  return { ...model, currentPreview: { ...currentPreview, availableActions } };
}

export function attachSummaryMessageProcess(
  model: SummaryWorkbenchModel,
  messageId: string,
  process: SummaryMessageProcess,
): SummaryWorkbenchModel {
  const messages = model.messages.map((message) => (message.id === messageId ? { ...message, process } : message));
  return { ...model, messages };
}

/**
 * What the service tells later of a conversation that has gone on by itself. The scope stays as the user sees it, and
 * so do the steps of each answer, which only this page has followed.
 */
export function catchUpWithHistory(
  { messages, scope, scopeVersion }: SummaryWorkbenchModel,
  history: SummaryWorkbenchModel,
): SummaryWorkbenchModel {
  const processes = new Map(messages.map(({ id, process }) => [id, process]));
  return {
    ...history,
    scope,
    scopeVersion,
    messages: history.messages.map((message) => ({ ...message, process: processes.get(message.id) })),
  };
}

/** What the agent has said to the last message with that text. */
export function findAnswer({ messages }: SummaryWorkbenchModel, text: string): SummaryWorkbenchMessage | undefined {
  const question = messages.findLastIndex(({ role, content }) => role === 'user' && content === text);
  return question < 0 ? undefined : messages.slice(question).find(({ role }) => role === 'assistant');
}

/** A task that has failed leaves an error as the last word instead of a workflow. */
export function hasWorkflowEnded({ workflow, messages }: SummaryWorkbenchModel, taskId: number): boolean {
  if (!workflow) return messages.at(-1)?.resultType === 'error';
  return workflow.taskId === taskId && workflow.resultType === 'workflow_completed';
}

/** Whether the agent has answered, rather than failed. Until then the conversation hasn't begun. */
export function hasAcceptedTurn({ messages }: SummaryWorkbenchModel): boolean {
  return messages.some(({ role, resultType }) => role === 'assistant' && resultType !== 'error');
}
