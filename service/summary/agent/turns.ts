/*
 * Answers a user's message within a conversation. `takeTurn` first brings the scope up to date,
 * then stores the message, lets `replyTo` choose an answer and hands that to `addReply`, which
 * stores it and links a started task or a proposal to it. `replyTo` itself only describes the
 * answer, though it may create a task through `startTask`, the way that `startProposed` takes as
 * well. Drafts build on one another: `writeDraft` continues from the current draft of the
 * conversation where there is one.
 */
import { randomId } from '../../domain/secrets';
import type { Call } from '../../http/api';
import { createTask } from '../creation';
import { NO_MESSAGES } from '../runs';
import { countPassages, readMaterial } from '../sources';
import { refine } from '../summariser/refine';
import { closestQuotation, type Material, summarise, titleFor } from '../summariser/summarise';
import { findTask, mainVersions, type Task, Trigger, type Version } from '../tasks';
import { type Context, chatsNamedIn, isSameScope, sourcesForTask, sourcesOf } from './context';
import {
  type AgentMessage,
  addMessage,
  type Conversation,
  currentDraft,
  type Draft,
  type ResultType,
} from './conversations';
import { PHRASES } from './phrases';

export interface Ask {
  message: string;
  /** The client wrote the message by itself, so that only the selection says something. */
  isIntent: boolean;
  /**
   * Starts the task at once, even with participants chosen, who would otherwise lead to a proposal
   * first.
   */
  startsTeam: boolean;
  context: Context;
  /** The client's count of the changes of the context. */
  scopeVersion: number;
}

/** A stage of the agent's work, with how much went through it. */
export interface Step {
  phase: 'understand' | 'retrieve' | 'filter' | 'compose' | 'reply';
  count?: number;
}

/**
 * An answer before it is stored. `addReply` puts the text and draft into the message, and turns
 * `task` and `proposes` into the workflow and the proposal of the conversation.
 */
interface Reply {
  resultType: ResultType;
  content: string;
  draft?: Draft;
  /** What a team would be asked for. */
  proposes?: string;
  task?: Task;
  steps?: Step[];
}

/**
 * Matches an ASCII or full-width question mark at the very end, with spaces allowed after it.
 * "Why? Tell me." is no question by this rule.
 */
const QUESTION = /[?？]\s*$/;

/** Takes a message of the user and answers it. */
export function takeTurn(call: Call, conversation: Conversation, ask: Ask): { answer: AgentMessage; steps: Step[] } {
  // Must come first, since `replyTo` reads the context that this stores in the conversation.
  takeScope(call, conversation, ask);
  addMessage(call.service, conversation, { role: 'user', content: ask.message });
  const reply = replyTo(call, conversation, ask);
  const steps: Step[] = [{ phase: 'understand' }, ...(reply.steps ?? []), { phase: 'reply' }];
  return { answer: addReply(call, conversation, reply), steps };
}

/** Invites the team that was proposed. */
export function startProposed(call: Call, conversation: Conversation, requirement: string): AgentMessage {
  // Cleared before the task is created, so the proposal is gone even if starting fails.
  conversation.proposal = undefined;
  return addReply(call, conversation, startTask(call, conversation, requirement));
}

/** The client counts the changes of its scope. The agent counts on when it finds a change that wasn't counted. */
function takeScope(call: Call, conversation: Conversation, { context, scopeVersion, message, isIntent }: Ask): void {
  // With 4 stored, a changed context sent as 4 gives 5, one sent as 6 gives 6, and an unchanged
  // one sent as 3 leaves 4. The number never falls, so drafts and proposals of an earlier scope
  // can be told from present ones.
  const isUncounted = scopeVersion <= conversation.scopeVersion && !isSameScope(context, conversation.context);
  conversation.scopeVersion = Math.max(scopeVersion, conversation.scopeVersion + Number(isUncounted));
  conversation.context = context;

  // Only words the user typed can name a chat; a message written by the client is not searched.
  const named = isIntent ? [] : chatsNamedIn(call, message, context);
  if (named.length === 0) return;
  // Builds new objects, so the context in `ask` stays as the client sent it. The added chats are a
  // further change of scope, hence the second step of the count.
  conversation.context = { ...context, selected_channels: [...context.selected_channels, ...named] };
  conversation.scopeVersion++;
}

/** The first rule that fits decides. */
function replyTo(call: Call, conversation: Conversation, ask: Ask): Reply {
  const { context, language } = conversation;
  const { topic } = subjectOf(ask, context);
  const sources = sourcesOf(context);

  if (ask.startsTeam) return startTask(call, conversation, topic);
  // Nothing is read or written for a proposal; the topic is kept until the user confirms.
  if (context.participants.length > 0)
    return { resultType: 'workflow_confirmation', content: PHRASES.proposal[language], proposes: topic };
  const reference = referencedText(call, context);
  if (sources.length === 0 && !reference)
    return { resultType: 'clarification', content: PHRASES.whichSources[language] };
  // A template or documents chosen without typed words go straight to a task. Chats alone go on to
  // a draft in the conversation.
  if (ask.isIntent && (context.template || context.documents.length > 0)) return startTask(call, conversation, topic);

  const { service, uid, spaceId } = call;
  const range = context.time_range ?? undefined;
  // The referenced summary serves as material only when no chat or document is chosen; otherwise
  // it merely adds its title to the request.
  const isAboutReference = sources.length === 0 && reference;
  const material = isAboutReference ? citedIn(reference) : readMaterial(service, uid, { spaceId, sources, range });
  const read: Step = { phase: 'retrieve', count: countPassages(material) };
  // Comes before the check for empty material, so a question about a silent period is answered
  // with "nothing found" and not with an error.
  if (QUESTION.test(ask.message)) {
    const quotation = closestQuotation(ask.message, material);
    const content = quotation ? `${PHRASES.closestAnswer[language]}\n\n${quotation}` : PHRASES.nothingAboutIt[language];
    return { resultType: 'explanation', content, steps: [read] };
  }
  // A reference without quotations passes, because its text can still be revised.
  if (sources.length > 0 && read.count === 0)
    return { resultType: 'error', content: NO_MESSAGES[language], steps: [read] };

  const draft = writeDraft(conversation, ask, material, reference);
  const steps: Step[] = [read, { phase: 'filter', count: draft.text.citations.length }, { phase: 'compose' }];
  const [resultType, content] =
    draft.version > 1 ? (['agent_revision', 'revision'] as const) : (['agent_preview', 'preview'] as const);
  return { resultType, content: PHRASES[content][language], draft, steps };
}

/** Changes the draft of this scope if there is one, or the referenced summary if nothing else was chosen. */
function writeDraft(conversation: Conversation, ask: Ask, material: Material[], reference?: Version): Draft {
  const { context, language } = conversation;
  const { title, topic } = subjectOf(ask, context);
  const earlier = currentDraft(conversation)?.draft;
  const hasSources = sourcesOf(context).length > 0;
  // An earlier draft goes before the reference, and the reference is a base only when there are no
  // sources to summarise.
  const base = earlier ?? (hasSources ? undefined : reference);
  const request = [title, topic, context.template?.requirement, reference?.text.title].filter(Boolean).join('\n');

  let text = base?.text;
  // Without a base, or when the client asks again for a selection with sources, the text is
  // written anew. Typed words refine the base. A client's message with nothing but a reference
  // leaves the base unchanged.
  if (!text || (ask.isIntent && hasSources)) text = summarise({ request, language, material });
  else if (!ask.isIntent) text = refine(text, ask.message, language);
  const isDefaultPeriod = context.selected_channels.length > 0 && !context.time_range;
  // A revision of version 2 becomes version 3 but keeps the first request, so that "make it
  // shorter" doesn't become the topic of the saved task.
  return {
    version: (earlier?.version ?? 0) + 1,
    request: earlier?.request ?? topic,
    text,
    messageCount: hasSources ? countPassages(material) : (reference?.messageCount ?? 0),
    assumptions: isDefaultPeriod ? [PHRASES.defaultPeriod[language]] : [],
  };
}

/** What to write about. Where the client wrote the message, the selection speaks. */
function subjectOf({ message, isIntent }: Ask, { template, selected_channels, documents }: Context) {
  if (!isIntent) return { title: message, topic: message };
  const names = [...selected_channels.map(({ name }) => name), ...documents.map((document) => document.title)].join(
    ', ',
  );
  // Without a template the names stand for both: chats "A" and "B" with document "C" give "A, B,
  // C".
  return { title: template?.label ?? names, topic: template?.requirement ?? names };
}

/**
 * Only the first referenced task counts. A task that isn't found, or has no version yet, gives
 * undefined.
 */
function referencedText({ service }: Call, { referenced_task_ids: [id] }: Context): Version | undefined {
  const task = id === undefined ? undefined : findTask(service, id);
  return task && mainVersions(task)[0];
}

/** A text alone can't be searched, but what it quotes can. */
function citedIn({ text }: Version): Material[] {
  const passages = text.citations.map(({ content, sender, sender_uid, sent_at, message_seq = 0 }) => ({
    text: content,
    sender,
    senderUid: sender_uid,
    sentAt: sent_at,
    seq: message_seq,
  }));
  return [{ name: text.title, passages }];
}

function startTask(call: Call, conversation: Conversation, topic: string): Reply {
  const { service, uid, spaceId } = call;
  const { context, language } = conversation;
  const fields = {
    spaceId,
    creatorUid: uid,
    title: titleFor(context.template?.label ?? topic, language),
    topic,
    language,
    trigger: Trigger.agent,
    sources: sourcesForTask(call, context),
    range: context.time_range ?? undefined,
  };
  const participants = context.participants.map(({ user_id }) => user_id);
  // An empty list invites nobody and leaves the mode to `createTask`; otherwise the task becomes
  // one by person.
  const task = createTask(service, fields, participants);
  return { resultType: 'workflow_started', content: PHRASES.started[language], task };
}

function addReply({ service }: Call, conversation: Conversation, reply: Reply): AgentMessage {
  const { resultType, content, draft, proposes, task } = reply;
  // Stored first, because the workflow and the proposal point to the message by its id.
  const message = addMessage(service, conversation, { role: 'assistant', resultType, content, draft });
  const { id: messageId, scopeVersion } = message;
  if (task) conversation.workflow = { messageId, scopeVersion, taskId: task.id };
  // Compared with undefined, since an empty topic is still a proposal.
  if (proposes !== undefined) {
    // Counts the confirmations in the conversation, so a later proposal gets a higher number, next
    // to its own random token.
    const version = conversation.messages.filter((one) => one.resultType === 'workflow_confirmation').length;
    conversation.proposal = { messageId, scopeVersion, version, token: randomId(), requirement: proposes };
  }
  return message;
}
