// @vitest-environment node
import { SAMPLE_GROUPS, SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { resetApp } from '@/framework/testing/testApp';
import {
  type AgentChatReply,
  type AgentChatRequest,
  agentChat,
  agentChatStream,
  getAgentChatHistory,
} from './agentChat';
import { genRequestId, genSessionId } from './agentChatKeys';
import { fetchSummaryAttentionCounts } from './calls/attention';
import { getMembers, respondToTask } from './calls/members';
import { editSummary, getPersonalResult, listSummaryVersions } from './calls/results';
import { createSchedule, deleteSchedule, listSchedules, toggleSchedule } from './calls/schedules';
import {
  batchStatus,
  createAgentSummary,
  createSummary,
  deleteSummary,
  getChatCandidates,
  getSummaryDetail,
  listSummaries,
} from './calls/tasks';
import { createCustomTopicTemplate, getTopicTemplatesConfig } from './calls/templates';
import { SourceType, SummaryMode, TaskStatus, WorkerStatus } from './records';
import { scheduleToParams } from './scheduleRules';
import { streamRefineSummary, streamSummary } from './streams';

const { service } = serveSampleData();

// The pace is set first, by a bare `fetch` that needs no token from the app. Signing in then
// points the app's calls at this service, as ann in the acme space.
beforeEach(async () => {
  const pace = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: '{"paceMs":5}' };
  await fetch(`${service().origin}/__control/summary`, pace);
  await signInAgainst(service(), 'ann', SAMPLE_SPACES.acme);
});
afterEach(resetApp);

const launch = { source_type: SourceType.GROUP_CHAT, source_id: SAMPLE_GROUPS.launch };

test('a summary is made, followed while it is written, and deleted', async () => {
  const body = { topic: 'Launch', title: 'Launch', summary_mode: SummaryMode.BY_PERSON, sources: [launch] };
  const { task_id } = await createSummary(body);
  const seen: string[] = [];
  let text = '';
  // The promise settles when the stream is over, so the checks below see all events.
  await streamSummary(task_id, {
    scope: 'personal',
    onEvent: ({ type, content, delta = '' }) => {
      seen.push(type);
      // An event with `content` replaces the whole text, and one with `delta` adds to it. After
      // "La" and "unch" the text is "Launch", and a later `content` would take its place.
      text = content ?? text + delta;
    },
  });
  expect(seen[0]).toBe('start');
  expect(seen.at(-1)).toBe('done');

  const report = await getPersonalResult(task_id);
  // What was put together from the stream must equal what the service has stored.
  expect(report).toMatchObject({ worker_status: WorkerStatus.FINISHED, content: text });
  expect(report.citations?.[0]).toMatchObject({ index: 1, channel_id: SAMPLE_GROUPS.launch, channel_type: 2 });
  expect(await batchStatus([task_id])).toEqual([{ id: task_id, status: TaskStatus.COMPLETED }]);

  await deleteSummary(task_id, 'list');
  // Proves the deletion by asking again: the failure carries the service's 404.
  await expect(getSummaryDetail(task_id)).rejects.toMatchObject({ status: 404 });
});

test('a result is refined and edited, but not from an older version', async () => {
  const { items } = await listSummaries({ keyword: 'Launch status' });
  // The 0 satisfies the type. If the search found nothing, the calls below would go out with id 0
  // and fail.
  const id = items[0]?.task_id ?? 0;
  // Kept as the base of the refinement and, further down, as the outdated base of an edit.
  const { result_id: first = 0 } = await getSummaryDetail(id);
  const versions: unknown[] = [];
  // Collects the version from the closing event and passes over the others.
  const onEvent = ({ type, version }: { type: string; version?: number }) => type === 'done' && versions.push(version);
  await streamRefineSummary(id, { feedback: 'shorter', base_result_id: first }, { onEvent });
  expect(versions).toEqual([2]);
  // The refinement has made version 2, so an edit that names the first result as its base is a
  // conflict.
  await expect(editSummary(id, 'Mine', first)).rejects.toMatchObject({ status: 409 });
  // Read again for the id of the new result. With that as the base the edit goes through and
  // becomes version 3, listed first.
  const { result_id: second = 0 } = await getSummaryDetail(id);
  await editSummary(id, 'Mine', second);
  expect((await listSummaryVersions(id)).versions.map(({ version }) => version)).toEqual([3, 2, 1]);
});

test('an invitation is answered, and the counts follow', async () => {
  // Taken before the answer, so the test checks a fall by one and does not depend on how many the
  // sample holds.
  const before = await fetchSummaryAttentionCounts();
  const { items } = await listSummaries({ keyword: 'Weekly report' });
  const id = items[0]?.task_id ?? 0;
  await respondToTask(id, 'reject');
  expect((await fetchSummaryAttentionCounts()).attention_count).toBe(before.attention_count - 1);
  // The answer is sent as "reject" but reads back as "declined".
  expect((await getMembers(id)).find(({ user_id }) => user_id === 'ann')?.status).toBe('declined');
});

test('a schedule is made, switched and deleted', async () => {
  // The schedule is found by its task, not by its place in the list.
  const id = (await listSummaries({ keyword: 'Launch status' })).items[0]?.task_id;
  const paused = (await listSchedules()).find(({ task_id }) => task_id === id);
  expect(paused).toMatchObject({ is_active: false, cron_expr: '0 9 * * 1-5' });
  const scheduleId = paused?.schedule_id ?? 0;
  expect(await toggleSchedule(scheduleId, true)).toMatchObject({ is_active: true });
  // The old schedule goes before another is made for the same task.
  await deleteSchedule(scheduleId);
  // Every 2 weeks turns into an interval of 2 × 7 = 14 days, while the weekday and the time come
  // back as they were given.
  const rhythm = scheduleToParams({ unit: 'week', every: 2, time: '08:30', dayOfWeek: 3 });
  const made = await createSchedule({ ...rhythm, scope: 'task', task_id: id, time_range_type: 2, is_active: true });
  expect(made).toMatchObject({ interval_days: 14, day_of_week: 3, run_time: '08:30', is_active: true });
});

test('the agent answers in both forms, remembers, and its answer is saved', async () => {
  // The same request, with the same session and request ids, is sent in both forms below.
  const request: AgentChatRequest = {
    session_id: genSessionId(),
    request_id: genRequestId(),
    profile: 'summary',
    message: 'Summarize the launch',
    selected_channels: [{ chat_id: SAMPLE_GROUPS.launch, chat_type: 'group', name: 'Launch' }],
  };
  const phases: string[] = [];
  // Turns the callbacks into a promise. A failed stream rejects it, so the test fails at once and
  // does not wait for an answer.
  const answer = await new Promise<AgentChatReply>((onDone, onError) => {
    agentChatStream(request, { onProgress: ({ phase }) => phases.push(phase), onDone, onError });
  });
  expect(phases).toContain('retrieve');
  // Sent again under the same request id, the question gets the same reply.
  expect((await agentChat(request)).reply).toBe(answer.reply);
  const { messages } = await getAgentChatHistory(answer.session_id);
  // One question and one answer, although the request went out twice: the repeat added nothing to
  // the history.
  expect(messages.map(({ role }) => role)).toEqual(['user', 'assistant']);

  // Saving needs the session's id and a title, as the service has the conversation itself.
  const { task_id } = await createAgentSummary({ session_id: answer.session_id, title: 'From the agent' });
  expect(await getSummaryDetail(task_id)).toMatchObject({ title: 'From the agent', referenceable: true });
});

test('templates and chats are offered', async () => {
  await createCustomTopicTemplate({ label: 'Risks', description: 'List the risks' });
  // Read after the new template is made, so the 9 is the number after the addition.
  const { templates, custom_template_limit } = await getTopicTemplatesConfig();
  expect([templates.length, custom_template_limit]).toEqual([9, 30]);
  const launchChat = (await getChatCandidates({})).find(({ chat_id }) => chat_id === SAMPLE_GROUPS.launch);
  // If the chat were not offered, `find` would give undefined and this would fail. The number of
  // members is left open.
  expect(launchChat).toMatchObject({ chat_type: 'group', name: 'Launch', member_count: expect.any(Number) });
});
