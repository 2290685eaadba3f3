import type { MailMessage } from '../gateway/records';

/** The thread as it is listed below its current mail, oldest first; nothing when it holds no more than the mail itself. */
export function threadSummary(messages: readonly MailMessage[]): MailMessage[] {
  const [current] = messages;
  const inTimeOrder = [...messages].sort((a, b) => Date.parse(a.receivedAt) - Date.parse(b.receivedAt));
  // What the agent wants to answer is listed without its answer.
  if (current?.agentDraft?.draftType === 'agent_reply_draft') return inTimeOrder.filter(({ id }) => id !== current.id);
  return inTimeOrder.length > 1 ? inTimeOrder : [];
}
