/*
 * Saves what a conversation has produced as a completed summary task and tells the client its
 * number and status. A request that names a message goes to `savePreview`, which demands that this
 * draft is still the current one; otherwise `saveLastReply` takes the newest draft or explanation
 * and looks for sources. Both end in `saveMessage`, which creates the task and notes its id in the
 * draft's `savedAs`, the mark that `requireUnsaved` checks beforehand.
 */
import { invalid } from '../../domain/Refusal';
import type { Call } from '../../http/api';
import { type NewTask, saveFinishedTask } from '../creation';
import { RefusalCode, refusal } from '../envelope';
import { type SourceRef, sourcesIn } from '../sources';
import { abstractOf, type SummaryText } from '../summariser/summarise';
import { type Task, Trigger, taskNumber } from '../tasks';
import { referencesIn, sourcesForTask } from './context';
import { type AgentMessage, answerOnce, type Conversation, currentDraft, findConversation } from './conversations';
import { SNAPSHOT_VERSION } from './records';

const MAX_TITLE_LENGTH = 200;

const nothingToSave = () => refusal(RefusalCode.nothingToSave, '没有可保存的总结内容', 'There is nothing to save yet.');

/** Makes a finished task of what a conversation has come to. */
export function saveConversation(call: Call): object {
  const { body, http } = call;
  const conversation = findConversation(call, body.text('session_id'));
  if (!conversation) throw nothingToSave();
  const save = () => {
    const task = body.has('agent_message_id') ? savePreview(call, conversation) : saveLastReply(call, conversation);
    return {
      task_id: task.id,
      task_no: taskNumber(task),
      status: task.status,
      created_at: task.createdAt,
      finish_status: 'COMPLETE',
      gaps: [],
    };
  };
  // The prefix keeps this key apart from the same header value used for another kind of request in
  // the conversation. Without the header the save runs directly.
  const key = http.req.header('idempotency-key');
  return key ? answerOnce(conversation, `save ${key}`, save) : save();
}

/** Saves the preview that the client names, as long as it is the one that counts. */
function savePreview(call: Call, conversation: Conversation): Task {
  const { body } = call;
  if (body.count('snapshot_version') !== SNAPSHOT_VERSION) throw invalid('snapshot_version');
  const message = conversation.messages.find(({ id, draft }) => draft && id === body.count('agent_message_id'));
  if (!message?.draft) throw nothingToSave();
  // Comes before the check for the current draft, so that a saved preview is answered with its
  // task id and not with a conflict.
  requireUnsaved(message);

  // If the client still shows version 1 after a revision made version 2, the current draft is
  // another message and the save ends in a conflict. The scope and draft versions it sends must
  // match the message as well.
  const isCurrent =
    currentDraft(conversation)?.id === message.id &&
    body.count('scope_version') === message.scopeVersion &&
    body.count('expected_artifact_version') === message.draft.version;
  if (!isCurrent)
    throw refusal(
      RefusalCode.conflict,
      '预览已更新，请刷新后重试',
      'The preview has changed meanwhile. Please refresh.',
    );
  const { context } = conversation;
  const settings = { range: context.time_range ?? undefined, requirement: message.draft.request };
  return saveMessage(call, conversation, message, sourcesForTask(call, context), settings);
}

/** In a plain conversation the last answer is what the user has come to. Its settings are completed later. */
function saveLastReply(call: Call, conversation: Conversation): Task {
  // Passes over clarifications, errors and workflow messages, which carry no summary text.
  const message = conversation.messages.findLast(({ draft, resultType }) => draft || resultType === 'explanation');
  if (!message) throw nothingToSave();
  requireUnsaved(message);
  const referenced_task_ids = referencesIn(call, call.body).map(({ id }) => id);
  const chosen = sourcesIn(call.service, call.uid, call.body);
  // Sources in the request win. Otherwise those of the conversation are used, with its referenced
  // tasks replaced by the ones from the request.
  const sources = chosen.length > 0 ? chosen : sourcesForTask(call, { ...conversation.context, referenced_task_ids });
  if (sources.length === 0)
    throw refusal(RefusalCode.noSource, '没有可用的来源', 'There is no source to save this summary with.');
  // The empty requirement is kept as it is, because `addTask` falls back to the topic only for
  // undefined.
  return saveMessage(call, conversation, message, sources, { requirement: '' });
}

function requireUnsaved({ draft }: AgentMessage): void {
  if (draft?.savedAs === undefined) return;
  throw refusal(RefusalCode.alreadySaved, '该预览已保存', 'This preview was saved already.').withDetails({
    recovery_action: 'open_existing_summary',
    task_id: draft.savedAs,
  });
}

function saveMessage(
  { service, uid, spaceId, body }: Call,
  { language }: Conversation,
  { draft, content }: AgentMessage,
  sources: SourceRef[],
  settings: Pick<NewTask, 'range' | 'requirement'>,
): Task {
  const words: SummaryText = { title: '', abstract: abstractOf(content), content, citations: [], team_citations: [] };
  const text = draft?.text ?? words;
  // A missing or blank title gives way to that of the draft; for a plain answer that one is empty
  // too.
  const title = body.optionalText('title', MAX_TITLE_LENGTH)?.trim() || text.title;
  const fields = {
    ...settings,
    spaceId,
    creatorUid: uid,
    title,
    topic: draft?.request ?? title,
    language,
    trigger: Trigger.agent,
    sources,
  };
  const task = saveFinishedTask(service, fields, { ...text, title }, draft?.messageCount ?? 0);
  // Set only after the task exists, so a failed save leaves the draft free for another try.
  if (draft) draft.savedAs = task.id;
  return task;
}
