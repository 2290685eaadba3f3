/*
 * Drives the summary agent over HTTP as Ann and reads most turns and histories through the page's
 * own adapters, so a wire format that the page can't read fails here too. A workbench keeps the
 * scope, its version and a turn counter, and its helpers build each request from them, so calls
 * must be awaited in the order in which a user would make them. Most tests use the session s1 and
 * count on finding no earlier conversation there. Refusals are told apart by the code in the
 * answer's body.
 */
import { expect, it, vi } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { adaptSummaryWorkspaceHistory, adaptSummaryWorkspaceTurn } from '@/summary/workbench/protocol/adapt';
import { decodeSummaryWorkspaceCapabilities } from '@/summary/workbench/protocol/decode';
import { SAMPLE_SPACES } from '../../sample/sampleIds';
import { serveSampleData } from '../../testing/sampleService';

const { service, as } = serveSampleData();

const DESIGN = { chat_id: 'design', chat_type: 'group', name: 'Design' };
const LAUNCH = { chat_id: 'launch', chat_type: 'group', name: 'Launch' };
const BO = { user_id: 'bo' };
/**
 * The label comes back as the task title in the test of a finished workflow, where the message is
 * only "Go".
 */
const TEMPLATE = { template_id: 'weekly_report', label: 'Weekly report', requirement: 'By member' };

/**
 * The body of an answer: code is 0 on success, and otherwise names the reason for a refusal, such
 * as 40900 for a conflict.
 */
interface Answer {
  status: number;
  code: number;
  data: JsonObject;
}

/** Ann's workbench. It checks each answer as the page does. */
async function openWorkbench(chosen: JsonObject = { selected_channels: [DESIGN] }) {
  const { session } = await as('ann', SAMPLE_SPACES.acme);
  const headers = { 'content-type': 'application/json', token: session.token, 'x-space-id': SAMPLE_SPACES.acme };
  // The keys of chosen replace the defaults whole, so passing other fields without
  // selected_channels leaves the scope with no chat.
  let context: JsonObject = { selected_channels: [], participants: [], referenced_task_ids: [], ...chosen };
  // The scope version begins at 1, as it does in a new conversation on the server.
  let [scope_version, turns] = [1, 0];

  // Returns the raw text, since the streaming route doesn't answer with a single JSON value. An
  // empty key sends no idempotency header, because spreading an empty string adds nothing.
  async function send(method: string, path: string, body?: JsonObject, key = ''): Promise<string> {
    const response = await fetch(`${service().origin}/summary/api/v1/${path}`, {
      method,
      headers: { ...headers, ...(key && { 'idempotency-key': key }) },
      body: body && JSON.stringify(body),
    });
    return response.text();
  }
  const call = async (...request: Parameters<typeof send>): Promise<Answer> => JSON.parse(await send(...request));
  // Each call takes a new request_id, so two calls are two turns even with the same message. To
  // repeat a turn, build the request once and send it twice. Fields in more come last and override
  // the others, even the scope.
  const request = (message: string, more?: JsonObject) => ({
    session_id: 's1',
    profile: 'summary_workspace',
    message,
    request_id: `r${++turns}`,
    scope_version,
    summary_context: context,
    ...more,
  });

  return {
    send,
    call,
    request,
    /** Changes the scope as the page does, which counts the change. */
    choose(change: JsonObject) {
      // Replaces whole fields: a new list of channels must name those that stay.
      context = { ...context, ...change };
      scope_version++;
    },
    async say(message: string, more?: JsonObject) {
      const { message: answer, state } = adaptSummaryWorkspaceTurn(
        (await call('POST', 'agent/chat', request(message, more))).data,
      );
      return { ...answer, state };
    },
    // Gives null while there is no conversation, as the route does, since the adapter is only for
    // real histories.
    async history() {
      const { data } = await call('GET', 'agent/chat/history?session_id=s1&profile=summary_workspace');
      return data && adaptSummaryWorkspaceHistory(data).model;
    },
    // Sends the present scope version with the version of the draft that is meant. The key marks a
    // repeat of the same save.
    save: (messageId: string, version: number, key: string, more?: JsonObject) =>
      call(
        'POST',
        'summaries/agent',
        {
          session_id: 's1',
          agent_message_id: Number(messageId),
          snapshot_version: 1,
          scope_version,
          expected_artifact_version: version,
          ...more,
        },
        key,
      ),
    // The adapted proposal has other field names than the wire, where its version goes into the
    // path and its token into the body. The present scope is sent along because the server
    // compares it with the one proposed for.
    confirm(proposal: JsonObject, key: string) {
      const { proposalVersion, proposalToken: proposal_token } = proposal;
      const path = `agent/summary-sessions/s1/proposals/${proposalVersion}/confirm`;
      return call('POST', path, { proposal_token, scope_version, summary_context: context }, key);
    },
  };
}

it('drafts, revises, and saves the last draft once', async () => {
  const ann = await openWorkbench();
  expect(await ann.history()).toBeNull();
  const first = await ann.say('Route card decisions');
  const second = await ann.say('shorter');

  expect(first).toMatchObject({
    resultType: 'agent_preview',
    artifact: { version: 1, assumptions: [expect.stringContaining('7 days')] },
  });
  expect(second).toMatchObject({ resultType: 'agent_revision', artifact: { version: 2 } });
  const contents = [first, second].map(({ state }) => state.currentPreview?.content ?? '');
  // The draft opens with the request itself, and its first point ends in a numbered citation.
  expect(contents[0]).toMatch(/^Route card decisions\n\n## Decisions\n\n- .+ \[\d+\]/);
  expect(contents[1]?.length).toBeLessThan(contents[0]?.length ?? 0);

  // The second draft has replaced version 1 by now, so saving the first is a conflict.
  expect(await ann.save(first.id, 1, 'old')).toMatchObject({ code: 40900 });
  const saved = await ann.save(second.id, 2, 'a', { title: 'Mine' });
  expect(saved).toMatchObject({ code: 0, data: { status: 3 } });
  // The key alone decides: without the title, the repeat still gets the first answer.
  expect(await ann.save(second.id, 2, 'a')).toEqual(saved);
  const { task_id } = saved.data;
  // Under a new key the same draft isn't saved twice; the refusal leads to the task that exists.
  const again = { code: 40903, data: { recovery_action: 'open_existing_summary', task_id } };
  expect(await ann.save(second.id, 2, 'b')).toMatchObject(again);

  const task = { title: 'Mine', trigger_type: 3, summary_mode: 2, is_unread: false, origin_channel_id: 'design' };
  expect((await ann.call('GET', `summaries/${task_id}`)).data).toMatchObject(task);
  const model = await ann.history();
  // Messages of the user have no result type. Neither the saves nor the refused attempts add a
  // message.
  expect(model?.messages.map(({ resultType }) => resultType)).toEqual([
    undefined,
    'agent_preview',
    undefined,
    'agent_revision',
  ]);
  // Once saved, the draft only offers to go on talking.
  expect(model?.currentPreview).toMatchObject({ version: 2, availableActions: ['continue_chat'] });
});

// Each row holds the expected result, the message, what differs from a scope of the design group
// alone, and further request fields. An empty scope gets a question back, while a referenced
// summary is enough for a draft without any channel. Participants lead to a confirmation first,
// unless the action starts the team at once.
it.each([
  ['clarification', 'Summarize', { selected_channels: [] }, {}],
  ['workflow_confirmation', 'Summarize', { participants: [BO] }, {}],
  ['workflow_started', 'Go', { participants: [BO] }, { action: 'start_team_workflow' }],
  ['workflow_started', 'Go', { template: TEMPLATE }, { input_origin: 'system_intent' }],
  ['workflow_started', 'Go', { documents: [{ document_id: 'route-card-brief' }] }, { input_origin: 'system_intent' }],
  ['agent_preview', 'Go', {}, { input_origin: 'system_intent' }],
  ['agent_preview', 'Make it shorter', { selected_channels: [], referenced_task_ids: [1] }, {}],
  ['explanation', 'Which colours are in the palette?', {}, {}],
  [
    'error',
    'Summarize',
    { time_range: { start: '2020-01-01T00:00:00Z', end: '2020-01-02T00:00:00Z', label: 'Then', source: 'picker' } },
    {},
  ],
])('answers with "%s" to "%s" about %j', async (resultType, message, chosen, more) => {
  const ann = await openWorkbench({ selected_channels: [DESIGN], ...chosen });
  expect(await ann.say(message, more)).toMatchObject({ resultType });
  // The question and its answer are both kept, even where the answer is an error.
  expect((await ann.history())?.messages).toHaveLength(2);
});

it('starts anew when the scope has changed, whoever counted the change', async () => {
  const ann = await openWorkbench();
  await ann.say('Decisions');
  ann.choose({ selected_channels: [DESIGN, LAUNCH] });
  expect(await ann.say('Decisions')).toMatchObject({ resultType: 'agent_preview', scopeVersion: 2 });

  // Changes the scope without counting it: scope_version still says 2, but the server compares the
  // contents and moves on to 3.
  const uncounted = { summary_context: { selected_channels: [LAUNCH], participants: [], referenced_task_ids: [] } };
  expect(await ann.say('Decisions', uncounted)).toMatchObject({ resultType: 'agent_preview', scopeVersion: 3 });
  // Naming a group in the message adds it to the scope, which makes version 4 though the client
  // sent the same context as before.
  const named = await ann.say('And what was said in 全员', uncounted);
  expect(named).toMatchObject({ resultType: 'agent_preview', scopeVersion: 4 });
  expect(named.state.scope.selectedChannels.map(({ chatId }) => chatId)).toEqual(['launch', 'everyone']);
  expect((await ann.history())?.currentPreview?.messageId).toBe(named.id);
});

it('streams its steps, and answers a repeated request as before', async () => {
  const ann = await openWorkbench();
  // Built once and sent to both routes below, so that both carry the same request_id.
  const request = ann.request('Decisions');
  // A blank line ends each event. The last one holds the answer, so the steps are all but that
  // one.
  const events = (await ann.send('POST', 'agent/chat/stream', request)).trim().split('\n\n');
  const steps = events.slice(0, -1).map((event) => JSON.parse(event.split('data: ')[1] ?? ''));
  expect(steps.map(({ phase }) => phase)).toEqual(['understand', 'retrieve', 'filter', 'compose', 'reply']);
  expect(steps[1].count).toBeGreaterThan(100);

  const [name, data = ''] = events.at(-1)?.split('\ndata: ') ?? [];
  expect(name).toBe('event: done');
  // The plain route finds the answer kept for this request_id, so no second turn is added to the
  // two messages.
  expect((await ann.call('POST', 'agent/chat', request)).data).toEqual(JSON.parse(data));
  expect((await ann.history())?.messages).toHaveLength(2);
});

it('starts a proposed team summary once, and tells how it ended', async () => {
  const ann = await openWorkbench({ selected_channels: [DESIGN], participants: [BO] });
  const { state } = await ann.say('Weekly report');
  const proposal = { ...state.pendingProposal };
  expect(proposal).toMatchObject({ participantNames: ['Bo Berg'], requirement: 'Weekly report' });
  // A refused confirmation uses nothing up: the proposal stays open for the right token.
  expect(await ann.confirm({ ...proposal, proposalToken: 'guess' }, 'x')).toMatchObject({ code: 40900 });

  const started = await ann.confirm(proposal, 'a');
  const workflow = adaptSummaryWorkspaceTurn(started.data).state.workflow;
  // Ann counts as a participant here, whereas the names in the proposal leave her out.
  expect(workflow).toMatchObject({ resultType: 'workflow_started', participantCount: 2 });
  // The same key gets the kept answer, while a new key is checked afresh and finds no open
  // proposal.
  expect(await ann.confirm(proposal, 'a')).toEqual(started);
  expect(await ann.confirm(proposal, 'b')).toMatchObject({ code: 40900 });

  await ann.call('POST', `summaries/${workflow?.taskId}/cancel`);
  // Reading the history is what notices the cancelled task: it adds the closing message and clears
  // the workflow.
  const model = await ann.history();
  expect(model).toMatchObject({ workflow: null, pendingProposal: null });
  expect(model?.messages.at(-1)?.resultType).toBe('error');
});

it('announces a finished workflow', async () => {
  await service().summary({ paceMs: 0 });
  const ann = await openWorkbench({ selected_channels: [DESIGN], template: TEMPLATE });
  await ann.say('Go', { input_origin: 'system_intent' });
  // The task ends some time after the request, so the history is read until it tells of it.
  // Reading again doesn't announce it twice.
  await vi.waitFor(async () =>
    expect((await ann.history())?.workflow).toMatchObject({
      resultType: 'workflow_completed',
      taskTitle: 'Weekly report',
      availableActions: ['view_summary'],
    }),
  );
});

it('speaks plain text to clients without previews, and saves its last reply', async () => {
  const ann = await openWorkbench();
  // This profile puts the scope beside the message and sends no scope version. The message serves
  // as request_id, so the same words twice would count as a repeat.
  const plain = (message: string, more?: JsonObject) =>
    ann.call('POST', 'agent/chat', { session_id: 's2', profile: 'summary', message, request_id: message, ...more });
  const save = (more?: JsonObject) => ann.call('POST', 'summaries/agent', { session_id: 's2', title: 'Talk', ...more });

  // There is nothing to save before the first message, nor after a reply that is no summary.
  expect(await save()).toMatchObject({ code: 40004 });
  await plain('Hello');
  expect(await save()).toMatchObject({ code: 40004 });
  const { data } = await plain('Route cards', { selected_channels: [DESIGN] });
  expect(data).toMatchObject({ session_id: 's2', reply: expect.stringContaining('## ') });
  const { messages } = (await ann.call('GET', 'agent/chat/history?session_id=s2')).data;
  expect(messages).toHaveLength(4);
  // The history gives the text of the draft itself, so it matches the reply word for word.
  expect(messages).toContainEqual({ role: 'assistant', content: data.reply });

  const { task_id } = (await save()).data;
  const task = {
    title: 'Talk',
    generation_requirement: '',
    time_range_start: null,
    sources: [{ source_id: 'design' }],
  };
  expect((await ann.call('GET', `summaries/${task_id}`)).data).toMatchObject(task);
});

it('refuses what the user cannot read, and what is too much to read', async () => {
  const ann = await openWorkbench();
  // Replaces the whole context, so each request asks only for what is listed.
  const ask = (context: JsonObject) => ann.call('POST', 'agent/chat', ann.request('Go', { summary_context: context }));
  expect(await ask({ selected_channels: [{ ...DESIGN, chat_id: 'showcase' }] })).toMatchObject({ code: 40300 });
  expect(await ask({ documents: [{ document_id: 'route-budget' }] })).toMatchObject({ code: 40300 });
  expect(await ask({ referenced_task_ids: [7] })).toMatchObject({ code: 40001 });
  expect(await ask({ selected_channels: [DESIGN], participants: [{ user_id: 'helper' }] })).toMatchObject({
    code: 40000,
  });
  // 10,000 times three characters, less the trimmed last space, makes 29,999, above the limit of
  // 20,000.
  const endless = await ann.call('POST', 'agent/chat', ann.request('Go '.repeat(10_000)));
  expect(endless).toMatchObject({ code: 40000, message: expect.stringContaining('too long') });
  // The checks come before the conversation is added, so refused first messages leave no trace.
  expect(await ann.history()).toBeNull();
});

it('is offered in Acme but not in Blue Lab', async () => {
  const { session } = await as('ann');
  const capabilitiesIn = async (spaceId: string) => {
    const path = '/summary/api/v1/summary-workbench/capabilities';
    return decodeSummaryWorkspaceCapabilities(
      (await service().callAt<Answer>({ ...session, spaceId }, 'GET', path)).data,
    );
  };
  expect(await capabilitiesIn(SAMPLE_SPACES.acme)).toMatchObject({ enabled: true, max_time_range_days: 90 });
  expect(await capabilitiesIn(SAMPLE_SPACES.blueLab)).toMatchObject({ enabled: false });
  // Names no space, and so reaches Acme too.
  await service().summary({ capabilities: { enabled: false } });
  expect(await capabilitiesIn(SAMPLE_SPACES.acme)).toMatchObject({ enabled: false });
});
