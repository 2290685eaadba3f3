import type { Language } from '../../domain/Refusal';
import type { Call } from '../../http/api';
import type { Service } from '../../service';
import { nextNumber, rowKey, table } from '../../store/table';
import type { SummaryText } from '../summariser/summarise';
import { findTask, isActive, TaskStatus } from '../tasks';
import type { Context } from './context';
import { PHRASES } from './phrases';

export type ResultType =
  | 'clarification'
  | 'explanation'
  | 'workflow_confirmation'
  | 'workflow_started'
  | 'workflow_completed'
  | 'agent_preview'
  | 'agent_revision'
  | 'error';

/** A summary that the agent shows before anything is saved. */
export interface Draft {
  /** Counts from 1 within a scope. */
  version: number;
  /** What the first draft of the scope was asked for. */
  request: string;
  text: SummaryText;
  messageCount: number;
  assumptions: string[];
  /** The task as which it was saved. */
  savedAs?: number;
}

export interface AgentMessage {
  id: number;
  role: 'user' | 'assistant';
  content: string;
  resultType?: ResultType;
  scopeVersion: number;
  draft?: Draft;
}

/** Answers that a client may ask for again, such as after a broken connection. */
interface KeptAnswer {
  key: string;
  answer: object;
}

export interface Conversation {
  id: string;
  uid: string;
  spaceId: string;
  /** That of the last request. */
  language: Language;
  context: Context;
  /** Grows with each change of the context. What was made for an earlier one is void. */
  scopeVersion: number;
  messages: AgentMessage[];
  /** Waits for a confirmation before a team is asked. */
  proposal?: { messageId: number; scopeVersion: number; version: number; token: string; requirement: string };
  workflow?: { messageId: number; scopeVersion: number; taskId: number };
  answers: KeptAnswer[];
}

const MAX_KEPT_ANSWERS = 20;

const conversations = table<Conversation>('summaryConversations');

const keyOf = (call: Pick<Call, 'uid' | 'spaceId'>, id: string) => rowKey(call.uid, call.spaceId, id);

export function findConversation(call: Call, id: string): Conversation | undefined {
  const conversation = conversations(call.service).get(keyOf(call, id));
  if (conversation) followWorkflow(call.service, conversation);
  return conversation;
}

export function addConversation(call: Call, fields: Pick<Conversation, 'id' | 'language' | 'context'>): Conversation {
  const { uid, spaceId } = call;
  const conversation: Conversation = { ...fields, uid, spaceId, scopeVersion: 1, messages: [], answers: [] };
  conversations(call.service).set(keyOf(call, fields.id), conversation);
  return conversation;
}

/** As a client without previews sees it. */
export function spokenText({ content, draft }: AgentMessage): string {
  return draft?.text.content ?? content;
}

export function forgetConversations(service: Service): void {
  conversations(service).clear();
}

export function addMessage(
  service: Service,
  conversation: Conversation,
  fields: Omit<AgentMessage, 'id' | 'scopeVersion'>,
): AgentMessage {
  const id = nextNumber(service, 'summaryAgentMessage');
  const message = { ...fields, id, scopeVersion: conversation.scopeVersion };
  conversation.messages.push(message);
  return message;
}

/** The newest draft, unless the scope has changed since. */
export function currentDraft({ messages, scopeVersion }: Conversation): (AgentMessage & { draft: Draft }) | undefined {
  const message = messages.findLast(({ draft }) => draft);
  return message?.draft && message.scopeVersion === scopeVersion ? { ...message, draft: message.draft } : undefined;
}

/** Does a thing once for each key: a repeated request gets the answer of the first. */
export function answerOnce<Answer extends object>({ answers }: Conversation, key: string, act: () => Answer): Answer {
  const kept = answers.find((one) => one.key === key);
  if (kept) return kept.answer as Answer;
  const answer = act();
  answers.push({ key, answer });
  answers.splice(0, answers.length - MAX_KEPT_ANSWERS);
  return answer;
}

/** Once its task has ended, one way or another, the conversation says so. */
function followWorkflow(service: Service, conversation: Conversation): void {
  const { workflow, messages, language } = conversation;
  const announcement = messages.find(({ id }) => id === workflow?.messageId);
  if (!workflow || announcement?.resultType === 'workflow_completed') return;
  const task = findTask(service, workflow.taskId);
  if (task && isActive(task)) return;

  if (task?.status === TaskStatus.completed) {
    const content = PHRASES.completed[language];
    const { id, scopeVersion } = addMessage(service, conversation, {
      role: 'assistant',
      content,
      resultType: 'workflow_completed',
    });
    conversation.workflow = { ...workflow, messageId: id, scopeVersion };
    return;
  }
  const reason = task?.status === TaskStatus.failed ? 'failed' : 'cancelled';
  addMessage(service, conversation, { role: 'assistant', content: PHRASES[reason][language], resultType: 'error' });
  conversation.workflow = undefined;
}
