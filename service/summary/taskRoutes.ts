/*
 * Registers the routes that list, create, configure, repeat, cancel and delete summary tasks.
 * Handlers for a single task look it up through taskIn or ownTaskIn first, and the two that change
 * what the next round goes by also put it through requireEnded. Creating, configuring and
 * regenerating share the body readers below, so a request or a source means the same in each. The
 * readers run before anything is stored or assigned, so a refusal from them leaves no half-changed
 * task.
 */
import { invalid } from '../domain/Refusal';
import { type Call, languageOf } from '../http/api';
import type { Fields } from '../http/Fields';
import { keywordIn, pageOf } from '../http/requestParts';
import { attentionCounts, attentionTo, markSeen, tasksOf } from './attention';
import { createTask } from './creation';
import { RefusalCode, refusal, type SummaryApi } from './envelope';
import { invitablePeople } from './people';
import { ownTaskIn, requireEnded, taskIn } from './requestedTask';
import { beginRound, cancel } from './rounds';
import { findSchedule, removeSchedule } from './schedules';
import { checkSource, lastDays, SourceType, sourceRecord, sourcesIn } from './sources';
import { languageOfRequest } from './summariser/summarise';
import { taskDetail, taskRecord } from './taskRecords';
import { isActive, Mode, type Task, type TimeRange, Trigger, tasks } from './tasks';

const DEFAULT_DAYS = 7;
const DEFAULT_PAGE_SIZE = 20;
const MAX_PAGE_SIZE = 100;
const MAX_REQUEST_LENGTH = 20_000;

/** The order matters: what is named comes before ":id". */
export function taskRoutes(api: SummaryApi): void {
  api.get('summaries', listTasks);
  api.post('summaries', createFromRequest);
  api.get('summaries/attention', ({ service, uid, spaceId }) => attentionCounts(tasksOf(service, uid, spaceId), uid));
  api.post('summaries/batch-status', ({ service, uid, spaceId, body }) => {
    // Ids are compared as text, because the body gives texts and a task holds a number. An id that
    // matches none of the caller's tasks is left out of the reply without an error.
    const wanted = new Set(body.texts('task_ids'));
    const found = tasksOf(service, uid, spaceId).filter(({ id }) => wanted.has(String(id)));
    return { tasks: found.map(({ id, status }) => ({ id, status })) };
  });

  api.get('summaries/:id', (call) => taskDetail(call.service, taskIn(call), call.uid));
  api.delete('summaries/:id', (call) => deleteTask(call, ownTaskIn(call)));
  api.post('summaries/:id/cancel', (call) => cancel(call.service, ownTaskIn(call)));
  api.post('summaries/:id/read', (call) => {
    const { uid, body } = call;
    const task = taskIn(call);
    // The team's id wins when both are sent; the personal one is read only in its absence.
    markSeen(task, uid, body.optionalCount('team_result_id') ?? body.count('personal_version_id'));
    return attentionTo(task, uid);
  });
  api.put('summaries/:id/generation-config', (call) => configure(call, requireEnded(ownTaskIn(call))));
  api.post('summaries/:id/regenerate', (call) => {
    const task = requireEnded(ownTaskIn(call));
    configure(call, task);
    // Without a new request the round answers the topic that the task already has. With one, the
    // title follows the topic, even a title that was chosen at creation; a task saved by an agent
    // keeps its own.
    if (requestIn(call.body)) {
      task.topic = task.requirement;
      if (task.trigger !== Trigger.agent) task.title = task.topic;
    }
    beginRound(call.service, task, { operation: 'regenerate', note: task.topic });
  });
}

function listTasks({ service, uid, spaceId, query }: Call) {
  const own = tasksOf(service, uid, spaceId);
  const [status, trigger] = [query.optionalCount('status'), query.optionalCount('trigger_type')];
  const chat = query.optionalText('origin_channel_id');
  const isWanted = keywordIn(query);

  // Compares the id in the record made for this caller, not the one stored in the origin. A task
  // without an origin never matches.
  const comesFrom = (task: Task) => task.origin && sourceRecord(service, task, uid, task.origin).source_id === chat;
  // Filtering makes a new array, so the reversing and sorting below leave "own" in order for the
  // counts. Status is compared with undefined because 0, pending, is a real value to filter by.
  const matching = own.filter(
    (task) =>
      (status === undefined || task.status === status) &&
      (trigger === undefined || task.trigger === trigger) &&
      isWanted(task.title, task.topic) &&
      (!chat || comesFrom(task)),
  );
  // Of the same moment, the higher id is the newer one.
  matching.reverse().sort((a, b) => (a.createdAt === b.createdAt ? 0 : a.createdAt < b.createdAt ? 1 : -1));
  const { list, total } = pageOf(matching, query, DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE);
  // The counts come from all the caller's tasks, not from the matching ones, so a filter or a page
  // doesn't change them.
  return { items: list.map((task) => taskRecord(service, task, uid)), total, ...attentionCounts(own, uid) };
}

function createFromRequest({ service, uid, spaceId, body, http }: Call) {
  const topic = requestIn(body);
  const mode = body.count('summary_mode', Mode.byPerson);
  if (!topic) throw refusal(RefusalCode.invalid, '请填写总结内容', 'Say what to summarize.');
  if (!Object.values<number>(Mode).includes(mode)) throw invalid('summary_mode');
  const origin = body.optionalText('origin_channel_id')
    ? checkSource(service, uid, { type: body.count('origin_channel_type'), id: body.text('origin_channel_id') })
    : undefined;
  const sources = sourcesIn(service, uid, body);
  const people = body.has('participants') ? body.items('participants').map((item) => item.text('user_id')) : [];
  // With no sources named, the chat of origin becomes the only one; with neither, the list stays
  // empty, which stands for all chats.
  const fields = {
    spaceId,
    creatorUid: uid,
    title: body.optionalText('title')?.trim() || topic,
    topic,
    language: languageOfRequest(topic, languageOf(http)),
    mode,
    sources: sources.length === 0 && origin ? [origin] : sources,
    // A document has no period.
    range: sources.some(({ type }) => type === SourceType.document) ? undefined : lastDays(DEFAULT_DAYS),
    origin,
  };
  // People are checked while the arguments are evaluated, so a refusal there comes before any task
  // is made.
  const task = createTask(service, fields, invitablePeople(service, spaceId, uid, people));
  return taskDetail(service, task, uid);
}

function deleteTask({ service }: Call, task: Task): void {
  // Pending, waiting and processing tasks are cancelled first, while the task is still in the
  // table. The schedule goes before the task too, so that none is left pointing at a deleted one.
  if (isActive(task)) cancel(service, task);
  const schedule = findSchedule(service, task);
  if (schedule) removeSchedule(service, schedule);
  tasks(service).delete(String(task.id));
}

/** What the next rounds go by: a new request, and sources and a period where they are named. */
function configure({ service, uid, body }: Call, task: Task): void {
  const [sources, range] = [sourcesIn(service, uid, body), timeRangeIn(body)];
  task.requirement = requestIn(body) || task.requirement;
  // An empty list counts as "not named" and keeps the old sources, so this can't set a task back
  // to all chats.
  if (sources.length > 0) task.sources = sources;
  if (range) task.range = range;
}

/**
 * A missing request and one of blanks both give an empty text, which creation refuses and
 * configure takes as "keep the old one".
 */
function requestIn(body: Fields): string {
  return body.optionalText('topic', MAX_REQUEST_LENGTH)?.trim() ?? '';
}

function timeRangeIn(body: Fields): TimeRange | undefined {
  if (!body.has('time_range')) return undefined;
  const { start, end } = body.record('time_range');
  const [from, to] = [Date.parse(String(start)), Date.parse(String(end))];
  // A missing or unreadable time parses to NaN, and every comparison with NaN is false. The
  // negated test therefore refuses those along with equal or reversed times; "from >= to" would
  // let them through to toISOString, which throws a RangeError.
  if (!(from < to)) throw refusal(RefusalCode.invalid, '时间范围无效', 'The period must end after it begins.');
  // Stored in UTC, whatever offset was sent: 08:00+08:00 becomes 00:00Z of the same day.
  return { start: new Date(from).toISOString(), end: new Date(to).toISOString() };
}
