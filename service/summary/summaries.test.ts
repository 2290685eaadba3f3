/*
 * Drives the summary endpoints of a running test service over HTTP, signed in as one sample person
 * at a time, and checks the answers, refusals and event streams they get. Writing goes on in the
 * background after a request has returned, so the tests poll for a state instead of expecting it
 * at once. Pace, holds, failures and broken streams are set through the service's summary settings
 * before the request they are meant to affect. Expected ids and version numbers come from the
 * sample data, which each test must find untouched.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { startTestService, type TestService } from '../testing/testService';
import { invitations } from './people';

// biome-ignore lint/suspicious/noExplicitAny: each test reads a few fields of many records.
type Data = any;

/**
 * A function, called anew at each use. Several tests take task 4 from version 1 to 2, so none of
 * them could stand on what another left behind.
 */
const { service } = serveSampleData();
const DESIGN = { source_type: 1, source_id: 'design' };
const ROOT = '/summary/api/v1/';

/**
 * Binds one person and one space to a set of request helpers. The same person in two spaces needs
 * two calls.
 */
async function actIn(running: TestService, uid: string, spaceId: string = SAMPLE_SPACES.acme) {
  const session = { ...(await running.signIn(uid)), spaceId };
  // Unwraps the `data` of the answer. A refusal arrives as a rejected promise carrying a `status`,
  // which `refused` matches.
  const call = async (method: string, path: string, body?: unknown): Promise<Data> =>
    (await running.callAt<{ data: Data }>(session, method, ROOT + path, body)).data;
  return {
    get: (path: string) => call('GET', path),
    post: (path: string, body: unknown = {}) => call('POST', path, body),
    put: (path: string, body: unknown) => call('PUT', path, body),
    delete: (path: string) => call('DELETE', path),
    /** All events until the stream ends. */
    async follow(path: string, body?: object): Promise<Data[]> {
      // The text resolves only when the server ends the stream, so a caller that must act in the
      // meantime may not await `follow` yet.
      const response = await fetch(running.origin + ROOT + path, {
        method: body ? 'POST' : 'GET',
        headers: { 'content-type': 'application/json', token: session.token, 'x-space-id': spaceId },
        body: JSON.stringify(body),
      });
      // A blank line ends each event. The empty piece after the last one, and blocks that don't
      // open with an event name, are dropped here.
      const blocks = (await response.text()).split('\n\n').filter((block) => block.startsWith('event: '));
      return blocks.map((block) => {
        // The `s` flag lets the data run over line breaks. A block that doesn't fit leaves `data`
        // empty, and `JSON.parse('')` throws, so a malformed event fails the test instead of
        // vanishing.
        const [, type, data = ''] = /^event: (\w+)\ndata: (.*)$/s.exec(block) ?? [];
        return { type, ...JSON.parse(data) };
      });
    },
  };
}
const as = (uid: string, spaceId?: string) => actIn(service(), uid, spaceId);
/**
 * Compares the status alone; the refusal's message and code may be anything.
 */
const refused = (status: number) => expect.objectContaining({ status });
/**
 * Tries again while the check throws or rejects, every 20 ms for up to 5 s. A plain request can
 * therefore serve as the check, repeated until it is accepted.
 */
const until = (check: () => unknown) => vi.waitFor(check, { timeout: 5000, interval: 20 });

// Without a pace, runs end about as fast as they can. Tests that must catch a task at work set a
// pace or a hold of their own.
beforeEach(() => service().summary({ paceMs: 0 }));

describe('the list', () => {
  it('holds the eight tasks of Ann, of which two wait for her', async () => {
    const ann = await as('ann');
    // The page holds five tasks, yet the counts below cover the whole list.
    const { items, ...counts } = await ann.get('summaries?page_size=5');
    expect(items.map((item: Data) => item.task_id)).toEqual([8, 3, 9, 4, 2]);
    expect(counts).toMatchObject({ total: 8, attention_count: 2, unread_count: 1, pending_invitation_count: 1 });
    expect(await (await as('ann', SAMPLE_SPACES.blueLab)).get('summaries')).toMatchObject({ total: 0 });

    const idsOf = async (query: string) =>
      (await ann.get(`summaries?${query}`)).items.map((item: Data) => item.task_id);
    expect(await idsOf('keyword=ROUTE')).toEqual([1]);
    expect(await idsOf('status=4')).toEqual([5]);
    expect(await idsOf('trigger_type=3')).toEqual([8, 1]);
    expect(await idsOf('origin_channel_id=launch')).toEqual([2, 5, 6]);
    // Eight tasks in pages of three make 3, 3 and 2, so the third page holds just the last two of
    // the same order.
    expect(await idsOf('page=3&page_size=3')).toEqual([6, 1]);
  });

  it('counts a task until its newest text is read', async () => {
    const ann = await as('ann');
    const { result_id } = await ann.get('summaries/2');
    // Naming an older result leaves the task unread, so a text that appears while someone reads
    // the previous one isn't lost to them.
    expect(await ann.post('summaries/2/read', { team_result_id: result_id - 1 })).toMatchObject({ is_unread: true });
    expect(await ann.post('summaries/2/read', { team_result_id: result_id })).toMatchObject({ needs_attention: false });
    // Down from the two that the sample data starts with.
    expect(await ann.get('summaries/attention')).toMatchObject({ attention_count: 1 });
  });
});

describe('rights', () => {
  it('lets only a task’s people see it, and only in its space', async () => {
    const [ann, liming, nora] = [await as('ann'), await as('liming'), await as('nora')];
    await expect(ann.get('summaries/7')).rejects.toEqual(refused(403));
    await expect(liming.get('summaries/S1001')).rejects.toEqual(refused(403));
    // Someone outside the space is refused the list itself, not given an empty one.
    await expect(nora.get('summaries')).rejects.toEqual(refused(403));
    // Seen from another space the task doesn't exist, hence 404, while inside its own space an
    // outsider gets 403.
    await expect((await as('ann', SAMPLE_SPACES.blueLab)).get('summaries/1')).rejects.toEqual(refused(404));
    // Unlike a single request, a batch leaves out what Ann can't see: 7, which was refused above,
    // and 99 simply have no entry.
    expect(await ann.post('summaries/batch-status', { task_ids: [1, 7, 99, 3] })).toEqual({
      tasks: [
        { id: 1, status: 3 },
        { id: 3, status: 1 },
      ],
    });
  });

  it.each([
    ['delete', 'summaries/4'],
    ['post', 'summaries/3/cancel'],
    ['post', 'summaries/4/regenerate'],
    ['put', 'summaries/4/edit'],
    ['post', 'summaries/4/members'],
    ['post', 'summary-schedules'],
  ] as const)('leaves it to the creator to %s %s', async (method, path) => {
    // The body names the task for the schedule, whose path has no id. The edit brings no content
    // and must still get 403, so rights have to be judged before the body.
    await expect((await as('chen'))[method](path, { task_id: 4 })).rejects.toEqual(refused(403));
  });

  it('reads for each person only what they can read, and hands nobody another’s citations', async () => {
    const ann = await as('ann');
    await expect(
      (await as('chen')).post('summaries', { topic: 'x', sources: [{ source_type: 1, source_id: 'launch' }] }),
    ).rejects.toEqual(refused(403));
    await expect(ann.post('summaries', { topic: 'x', participants: [{ user_id: 'helper' }] })).rejects.toEqual(
      refused(400),
    );
    await expect(ann.post('summaries', { topic: 'x', participants: [{ user_id: 'sam' }] })).rejects.toEqual(
      refused(400),
    );

    // Chen can read neither of these: the group refused Chen above, and the second is Ann's direct
    // chat with Bo, named from Ann's side.
    const sources = [
      { source_type: 1, source_id: 'launch' },
      { source_type: 3, source_id: 'bo' },
    ];
    const { task_id } = await ann.post('summaries', {
      topic: 'The launch',
      sources,
      participants: [{ user_id: 'chen' }],
    });
    const chen = await as('chen');
    await chen.post(`summaries/${task_id}/respond`, { action: 'accept' });
    await until(async () =>
      expect(await chen.get(`summaries/${task_id}/personal`)).toMatchObject({ worker_status: 2 }),
    );
    // An accepted invitation with nothing readable still ends in a finished report, though one
    // without messages or citations.
    expect(await chen.get(`summaries/${task_id}/personal`)).toMatchObject({ msg_count: 0, citations: [] });
    // To Chen the id `bo` would mean Chen's own chat with Bo. Someone outside a direct chat
    // therefore gets both people's ids joined by `@`.
    expect((await chen.get(`summaries/${task_id}`)).sources[1]).toMatchObject({ source_id: 'ann@bo' });

    await ann.post(`summaries/${task_id}/submit`);
    // The markers stay in the submitted text, but the passages behind them are withheld from other
    // members.
    const [annsReport] = (await chen.get(`summaries/${task_id}/members`)).members;
    expect(annsReport).toMatchObject({ status: 'submitted', citations: [], content: expect.stringContaining('[1]') });
  });
});

describe('a task of one person', () => {
  it('streams its stages and its text, which then stands as the report', async () => {
    const ann = await as('ann');
    // Slow enough for the stream to be joined while the text is being written. A finished report
    // would send only a snapshot and the end, as checked last.
    await service().summary({ paceMs: 5 });
    const { task_id, status } = await ann.post('summaries', { topic: 'Route card', sources: [DESIGN] });
    expect(status).toBe(0);
    const events = await ann.follow(`summaries/${task_id}/stream?scope=personal`);
    // A set keeps the order of first appearance, so this checks the sequence of event types
    // however many deltas there are.
    expect([...new Set(events.map(({ type }) => type))]).toEqual(['start', 'snapshot', 'stage', 'delta', 'done']);
    expect(events.findLast(({ type }) => type === 'stage')).toMatchObject({ stage: 'generate_summary' });

    const report = await ann.get(`summaries/${task_id}/personal`);
    // The snapshot gives the text so far and each delta the next piece. Joined they must equal the
    // report, so no piece may be missing or sent twice.
    expect(events.map(({ content, delta }) => content ?? delta ?? '').join('')).toBe(report.content);
    expect(report).toMatchObject({ version: 1, worker_status: 2, operation_note: 'Route card' });
    expect(await ann.get(`summaries/${task_id}`)).toMatchObject({ status: 3, is_unread: true, referenceable: true });
    expect(await ann.follow(`summaries/${task_id}/stream?scope=personal`)).toMatchObject([
      { type: 'snapshot', content: report.content },
      { type: 'done' },
    ]);
  });

  it('fails without messages, or when it is told to, and can be tried again', async () => {
    const ann = await as('ann');
    // Must come before the task is made, since it strikes the next run to begin.
    await service().summary({ failNext: true });
    const { task_id } = await ann.post('summaries', { topic: '周报', sources: [DESIGN] });
    await until(async () => expect(await ann.get(`summaries/${task_id}`)).toMatchObject({ status: 4 }));
    expect(await ann.get(`summaries/${task_id}/personal`)).toMatchObject({
      worker_status: 3,
      workflow_stage: 'analyze_chat_content',
    });
    const time_range = { start: '2001-01-01', end: '2001-02-01' };
    await ann.post(`summaries/${task_id}/regenerate`, { time_range });
    // Waits for the message, because status 4 alone could still be left from the first failure.
    await until(async () =>
      expect(await ann.get(`summaries/${task_id}`)).toMatchObject({ error_message: '该时间段内没有消息。' }),
    );
  });

  it('is cancelled only while it is active, which ends its streams', async () => {
    const ann = await as('ann');
    // Keeps the run from finishing, so that the regenerate is refused and the cancel finds it
    // active.
    await service().summary({ hold: true });
    const { task_id } = await ann.post('summaries', { topic: 'Route card', sources: [DESIGN] });
    await expect(ann.post(`summaries/${task_id}/regenerate`)).rejects.toEqual(refused(409));
    // Not awaited here: under the hold this stream ends only through the cancel below, and waiting
    // for it would block the test.
    const following = ann.follow(`summaries/${task_id}/stream?scope=personal`);
    await service().summary({ step: true });
    expect(await ann.get(`summaries/${task_id}`)).toMatchObject({ status: 2 });
    await ann.post(`summaries/${task_id}/cancel`);
    expect((await following).at(-1)).toMatchObject({ type: 'error' });
    await expect(ann.post(`summaries/${task_id}/cancel`)).rejects.toEqual(refused(409));
  });

  it('goes on after a restart', async () => {
    const dataFolder = mkdtempSync(join(tmpdir(), 'zuno-summaries-'));
    onTestFinished(() => rmSync(dataFolder, { recursive: true }));
    const first = await startTestService({ dataFolder });
    // With the first service held, the finished text can only be the work of the second.
    await first.summary({ hold: true });
    const { task_id } = await (await actIn(first, 'ann')).post('summaries', { topic: 'Route card', sources: [DESIGN] });
    await first.summary({ step: true });
    await first.close();

    const second = await startTestService({ dataFolder });
    const ann = await actIn(second, 'ann');
    // Settings aren't saved, so the hold is gone after the restart and the pace is back at 200 ms.
    // Fifteen steps of that would take 3 of the 5 seconds allowed.
    await second.summary({ paceMs: 0 });
    await until(async () => expect(await ann.get(`summaries/${task_id}`)).toMatchObject({ status: 3 })).finally(
      second.close,
    );
  });
});

describe('a team', () => {
  const statuses = async (person: Data, id: number) =>
    (await person.get(`summaries/${id}/members`)).members.map((member: Data) => member.status);

  it('waits for answers, then for reports, and then has a text of its own', async () => {
    // All three sign in before the task exists; invitations of people who aren't signed in would
    // be answered for them.
    const [ann, bo, chen] = [await as('ann'), await as('bo'), await as('chen')];
    const participants = ['bo', 'chen'].map((user_id) => ({ user_id }));
    const { task_id } = await ann.post('summaries', { topic: 'Our week', sources: [DESIGN], participants });
    const path = `summaries/${task_id}`;
    // The creator's own report doesn't wait for the others' answers.
    await until(async () => expect(await statuses(ann, task_id)).toEqual(['completed', 'pending', 'pending']));
    await expect(bo.get(`${path}/personal`)).rejects.toEqual(refused(404));
    expect(await bo.get('summaries/attention')).toMatchObject({ pending_invitation_count: 1 });

    await expect(bo.post(`${path}/confirm`, { sources: [] })).rejects.toEqual(refused(400));
    // The refused attempt left the invitation open. Bo brings sources of Bo's own, with the direct
    // chat named from Bo's side.
    await bo.post(`${path}/confirm`, { sources: [DESIGN, { source_type: 3, source_id: 'ann' }] });
    expect(await ann.get(path)).toMatchObject({ status: 1 });
    await chen.post(`${path}/respond`, { action: 'reject' });
    // A rejection is an answer too. With none outstanding, the task moves from 1, waiting, to 2,
    // at work.
    expect(await ann.get(path)).toMatchObject({ status: 2 });
    await expect(chen.post(`${path}/decline`)).rejects.toEqual(refused(409));

    await ann.post(`${path}/submit`);
    // Repeated until accepted, as Bo's report is still being written after the confirmation.
    await until(() => bo.put(`${path}/personal-draft`, { content: 'We ship on the 14th.' }));
    await bo.post(`${path}/submit`);
    await expect(bo.put(`${path}/personal-draft`, { content: 'Too late' })).rejects.toEqual(refused(409));
    // Two reports are enough, since Chen declined.
    await until(async () => expect(await ann.get(path)).toMatchObject({ status: 3 }));
    expect(await statuses(ann, task_id)).toEqual(['submitted', 'submitted', 'declined']);
    const { result } = await chen.get(path);
    expect(result).toMatchObject({
      version: 1,
      citations: [],
      team_citations: [{ user_id: 'ann' }, { user_id: 'bo' }],
    });
    // The number counts within `team_citations`: Ann is first and Bo second, so Bo's statement
    // carries P2.
    expect(result.content).toContain('We ship on the 14th. [P2]');

    // Editing a report that is already submitted gives the team's text a new version at once,
    // credited to the editor.
    await bo.put(`${path}/personal-edit`, { content: 'We ship on the 15th.' });
    expect(await ann.get(path)).toMatchObject({ status: 3, result: { version: 2, created_by: 'bo' } });
  });

  it('is reopened by a new member and finished by one who leaves', async () => {
    const [ann, liming] = [await as('ann'), await as('liming')];
    await ann.post('summaries/4/members', { user_ids: ['liming'] });
    expect(await liming.get('summaries/4')).toMatchObject({ status: 1, has_pending_invitation: true });
    await liming.post('summaries/4/leave');
    // Nobody is left to wait for, so the team's text is written again. The version tells this
    // apart from the finished state before the invitation.
    await until(async () => expect(await ann.get('summaries/4')).toMatchObject({ status: 3, result: { version: 2 } }));
    await expect(liming.get('summaries/4')).rejects.toEqual(refused(403));
    await expect(ann.post('summaries/4/leave')).rejects.toEqual(refused(409));
  });

  it('submits by itself when it is written anew', async () => {
    const ann = await as('ann');
    await ann.post('summaries/4/regenerate', { topic: 'The beta' });
    await until(async () => expect(await ann.get('summaries/4')).toMatchObject({ status: 3, result: { version: 2 } }));
    expect(await ann.get('summaries/4')).toMatchObject({ title: 'The beta', result: { operation_type: 'regenerate' } });
    expect((await ann.get('summaries/4/versions')).versions).toHaveLength(2);
  });

  it('gets answers from people who aren’t signed in', async () => {
    const ann = await as('ann');
    const participants = [{ user_id: 'bo' }];
    const { task_id } = await ann.post('summaries', { topic: 'Our week', sources: [DESIGN], participants });
    await until(async () => {
      // Brings each invitation's due time into the past. Doing so on every try also covers a time
      // set between two tries.
      for (const invitation of invitations(service().service).values()) invitation.actsAt = 0;
      expect(await statuses(ann, task_id)).toEqual(['completed', 'submitted']);
    });
  });
});

describe('versions', () => {
  it('are added by edits and restores, of which a stale one is refused', async () => {
    const ann = await as('ann');
    const { result_id: first } = await ann.get('summaries/2');
    const edit = (base_result_id: number, content = 'Mine') => ann.put('summaries/2/edit', { content, base_result_id });
    await expect(edit(first, ' ')).rejects.toEqual(refused(400));
    // Both edits build on the same result. Whichever comes second no longer has the newest as its
    // base and is refused; sorting makes the check independent of which one that is.
    const results = await Promise.allSettled([edit(first), edit(first)]);
    expect(results.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
    expect(await ann.get('summaries/2')).toMatchObject({
      result_is_edited: true,
      result: { version: 2, content: 'Mine' },
    });

    // A restore adds a version instead of going back: 1 is the first text, 2 the edit, 3 the
    // restored copy.
    await ann.post(`summaries/2/versions/${first}/restore`);
    const restored = await ann.get('summaries/2');
    expect(restored).toMatchObject({ result_is_edited: false, result: { version: 3, parent_result_id: first } });
    await edit(restored.result_id);
    const { versions, keep_limit } = await ann.get('summaries/2/versions?limit=3');
    // The next edit made version 4. Three are kept, so 4, 3 and 2 remain, and the first can't be
    // fetched any more.
    expect([keep_limit, ...versions.map((version: Data) => version.version)]).toEqual([3, 4, 3, 2]);
    await expect(ann.get(`summaries/2/versions/${first}`)).rejects.toEqual(refused(404));
  });

  it('come from a refinement only once its stream has reached the end', async () => {
    const ann = await as('ann');
    const { id, version } = await ann.get('summaries/1/personal');
    const refine = () =>
      ann.follow('summaries/1/personal-refine/stream', {
        feedback: 'shorter',
        base_result_id: id,
        base_version: version,
      });
    // Applies to one stream only, so the two refinements further down run to their end.
    await service().summary({ cutStreamAfter: 2 });
    expect(await refine()).toMatchObject([{ type: 'delta' }, { type: 'delta' }]);
    expect(await ann.get('summaries/1/personal')).toMatchObject({ id, version: 3 });

    // Both start from version 3. The first to finish becomes version 4, and the other learns of
    // the conflict from an event inside its stream.
    const both = await Promise.all([refine(), refine()]);
    // `done` sorts before `error`, which puts the winner first whichever request it was.
    const ends = both.map((events) => events.at(-1)).sort((a, b) => a.type.localeCompare(b.type));
    expect(ends).toMatchObject([
      { type: 'done', version: 4, operation_type: 'refine' },
      { type: 'error', code: 40_900 },
    ]);
    expect(await ann.get('summaries/1/personal')).toMatchObject({ id: ends[0].result_id, content: ends[0].content });
  });
});

describe('schedules', () => {
  const weekly = { interval_days: 7, day_of_week: 1, run_time: '09:00' };

  it('repeat a task, which has at most one', async () => {
    const ann = await as('ann');
    await expect(ann.post('summary-schedules', { task_id: 1, ...weekly })).rejects.toEqual(refused(409));
    await expect(ann.post('summary-schedules', { task_id: 9, ...weekly })).rejects.toEqual(refused(400));
    await expect(ann.put('summary-schedules/1', { interval_days: 3654 })).rejects.toEqual(refused(400));
    // Changing one field leaves the rest of the schedule as it was, and the next run falls on the
    // hour of `run_time`.
    expect(await ann.put('summary-schedules/1', { generation_instruction: 'Only the maps' })).toMatchObject({
      ...weekly,
      next_run_at: expect.stringMatching(/^\d{4}-\d\d-\d\d 09:00:00$/),
    });
    // Starts the run now instead of a week from now; the report goes from version 3 to 4.
    await service().runSchedule(1);
    await until(async () =>
      expect(await ann.get('summaries/1/personal')).toMatchObject({
        version: 4,
        operation_type: 'scheduled_generate',
        operation_note: 'Only the maps',
      }),
    );
    await ann.delete('summary-schedules/1');
    expect((await ann.get('summaries/1')).schedule_id).toBeUndefined();
  });

  it('wait once for the agreement of a team', async () => {
    const [ann, bo, chen] = [await as('ann'), await as('bo'), await as('chen')];
    const { schedule_id } = await ann.post('summary-schedules', { task_id: 4, ...weekly, confirm_policy: 1 });
    await service().runSchedule(schedule_id);
    // The run waits for agreement, and the previous text stands meanwhile.
    expect(await ann.get('summaries/4')).toMatchObject({ status: 1, result: { version: 1 } });
    await bo.post(`summary-schedules/${schedule_id}/confirm`);
    expect((await chen.get(`summary-schedules/${schedule_id}`)).participant_config.participants).toEqual([
      { user_id: 'ann', confirmed: true },
      { user_id: 'bo', confirmed: true },
      { user_id: 'chen', confirmed: false },
    ]);
    // The last confirmation sets off the waiting run by itself; Ann, who made the schedule,
    // counted as confirmed from the start.
    await chen.post(`summary-schedules/${schedule_id}/confirm`);
    await until(async () => expect(await ann.get('summaries/4')).toMatchObject({ status: 3, result: { version: 2 } }));
    // Agreement holds for later runs, so this one reaches version 3 without asking again.
    await service().runSchedule(schedule_id);
    await until(async () => expect(await ann.get('summaries/4')).toMatchObject({ status: 3, result: { version: 3 } }));
  });
});
