/*
 * Drives a real SummaryDetailVM through whole page lives, with fake timers and a stubbed service
 * in place of time and network. `openTask` mounts the page against a table of answers keyed by
 * request path. A test changes that table between steps, lets time run with `pass`, and then reads
 * `vm.state` or counts requests with `asked`. `held` and `openStream` leave a request unfinished,
 * so that a test decides in which order answers and events arrive. The page opened last is kept in
 * `closing`, which the teardown calls before it resets what the tests share.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Zoz } from '@/framework/analytics/zoz';
import { bus } from '@/framework/app/bus';
import { resetApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { titleContextStore } from '@/framework/title/titleContextStore';
import { clearSummaryAttentionBadge } from '../../attention/badge';
import { listenToSummaryEvent, sendSummaryEvent } from '../../events';
import { requestSummaryDetailAction } from '../../service/pendingActions';
import { SummaryMode, type SummaryTask, TaskStatus, WorkerStatus } from '../../service/records';
import { envelope, stubSummary } from '../../service/testing/stubSummary';
import type { DetailActions } from '../createDetailActions';
import { messaging, reportOf, TEAM, taskOf } from '../testing/task';
import { personalReady, shownPersonalStream } from './detailRules';
import { runQueuedAction } from './queuedAction';
import { type SummaryDetailProps, SummaryDetailVM } from './SummaryDetailVM';

const PROCESSING = { status: TaskStatus.PROCESSING };
/**
 * A report with no text yet. Its stage is the one that the tests below see as workflow index 1.
 */
const running = reportOf({ worker_status: WorkerStatus.WORKING, workflow_stage: 'find_relevant_chats', content: '' });
/**
 * A task in by-person mode without a team result: its record leads the page on to the personal
 * report and the members, and to no team versions. `change` is spread last, so a test can override
 * these fields too.
 */
const mine = (change: Partial<SummaryTask> = {}) =>
  taskOf({ summary_mode: SummaryMode.BY_PERSON, result: null, result_id: undefined, ...change });

/**
 * For the type checker this union is plain `unknown`. The second half tells the reader that a
 * function is called for each request and has to return a whole Response, where other values are
 * wrapped in an envelope.
 */
type Answer = unknown | (() => Response | Promise<Response>);

/** The page of one task, against a service that answers each path as it is told to. */
function openTask(answers: Record<string, Answer>, props: SummaryDetailProps = {}) {
  // Keys are matched exactly, query included. The task's record and the personal report have no
  // default here, so they answer 404 unless a test supplies them.
  const service: Record<string, Answer> = {
    'summaries/7/versions?limit=3': { versions: [], keep_limit: 3 },
    'summaries/7/personal-versions?limit=3': { versions: [], keep_limit: 3 },
    'summaries/7/members': { members: [] },
    'summaries/attention?fresh=1': { attention_count: 0 },
    'summaries/7/read': { is_unread: false, needs_attention: false, has_pending_submission: false },
    ...answers,
  };
  // The table is read anew at each request, so replacing an entry of `service` changes what the
  // next request gets, while one that is already out keeps its answer.
  const requests = stubSummary(({ path }) => {
    const answer = service[path];
    if (typeof answer === 'function') return answer();
    return answer === undefined ? new Response(null, { status: 404 }) : envelope(answer);
  });
  const vm = new SummaryDetailVM(() => ({ taskId: 7, ...props }), messaging);
  // Mounting sends the first request at once, but its answer is taken up only when the test awaits
  // `pass`. Between the two a test can still add listeners or close the page.
  vm.didMount();
  // Holds one page. A test that opens a second has to close the first itself.
  closing = () => vm.didUnMount();
  // Counts by prefix over the requests made so far: 'summaries' takes in all of them that start
  // so, and 'summaries/7/personal' also takes in 'summaries/7/personal-versions'.
  const asked = (path: string) => requests.filter((request) => request.path.startsWith(path)).length;
  return { vm, service, asked };
}

/**
 * With 0 ms no time passes, but pending promises and timers that are already due get their turn,
 * which is enough for answers that aren't held.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

/** Answers when it is released. */
function held(data: unknown) {
  let release = () => {};
  // The executor runs synchronously, so `release` is the real one by the time `held` returns. All
  // requests given this answer share one Response, whose body can be read once.
  const answer = new Promise<Response>((resolve) => {
    release = () => resolve(envelope(data));
  });
  return { answer: () => answer, release: () => release() };
}

/** A stream that stays open. The test writes its events. */
function openStream() {
  let controller: ReadableStreamDefaultController<Uint8Array> | undefined;
  const answer = () =>
    new Response(
      new ReadableStream<Uint8Array>({
        // Runs when the page's request is answered, not when `openStream` is called. Events
        // written before that have no controller and are dropped silently, so a test awaits `pass`
        // before its first write.
        start(opened) {
          controller = opened;
        },
      }),
    );
  const write = async (...events: object[]) => {
    // Each event is a server-sent message: a `data:` line closed by a blank line.
    for (const event of events) controller?.enqueue(new TextEncoder().encode(`data: ${JSON.stringify(event)}\n\n`));
    await pass(20);
  };
  return { answer, write, end: () => controller?.close() };
}

const PERSONAL_STREAM = 'summaries/7/stream?scope=personal';
const TEAM_STREAM = 'summaries/7/stream?scope=team';

let closing = () => {};
beforeEach(() => void vi.useFakeTimers());
// The page goes first, while what it shares with others is still in place. Where a test has closed
// the page itself this is the second time, so `didUnMount` must bear being called twice.
afterEach(() => {
  closing();
  clearSummaryAttentionBadge();
  resetApp();
});

describe('a report that is being written', () => {
  it('shows with its task when the poll sees its end before a slow record has arrived', async () => {
    const { vm, service } = openTask({ 'summaries/7': mine(PROCESSING), 'summaries/7/personal': running });
    await pass(100);
    // The record now hangs, while the report's next poll will find it finished. This is the order
    // in which the report overtakes its task.
    const record = held(mine());
    service['summaries/7'] = record.answer;
    service['summaries/7/personal'] = reportOf();
    // Not awaited: the promise can't settle before `release`, so awaiting it here would hang the
    // test.
    void vm.loadDetail();
    await pass(3000);
    expect(vm.state).toMatchObject({ loading: true, personalResult: { content: 'Mine' } });
    record.release();
    await pass();
    expect(vm.state).toMatchObject({ loading: false, personalLoading: false, membersLoading: false });
    expect(vm.state.detail?.status).toBe(TaskStatus.COMPLETED);
  });

  it('is held back until its last stage was seen, unless it was finished when the page opened', async () => {
    const { vm, service } = openTask({ 'summaries/7': mine(PROCESSING), 'summaries/7/personal': running });
    await pass();
    expect(vm.state.workflow).toEqual({ index: 1, isGated: true, isRevealed: false });
    service['summaries/7/personal'] = reportOf();
    // The poll has found the finished report, so progress moves from 1 to 4, yet the text stays
    // hidden. The last stage gets its time on view, which is over within another 650 ms.
    await pass(1500);
    expect(vm.state.workflow).toEqual({ index: 4, isGated: true, isRevealed: false });
    await pass(650);
    expect(vm.state.workflow.isRevealed).toBe(true);
    // Closed by hand, because the next `openTask` overwrites `closing` and the first page would go
    // on polling.
    closing();

    const later = openTask({ 'summaries/7': mine(), 'summaries/7/personal': reportOf() });
    await pass();
    expect(later.vm.state.workflow.isGated).toBe(false);
  });

  it('grows as it is streamed, and stays until the stored one takes its place', async () => {
    const stream = openStream();
    const task = { 'summaries/7': mine(PROCESSING), 'summaries/7/personal': running };
    const { vm, service, asked } = openTask({ ...task, [PERSONAL_STREAM]: stream.answer });
    await pass();
    // The earlier stage comes second on purpose: progress must stay at 4 and not fall back.
    await stream.write({ type: 'stage', stage: 'generate_summary' }, { type: 'stage', stage: 'understand_question' });
    expect(vm.state.workflow.index).toBe(4);
    // A snapshot sets the text and a delta adds to it: 'A', then 'Ab'.
    await stream.write({ type: 'snapshot', content: 'A' }, { type: 'delta', delta: 'b' });
    expect(vm.state.streamingContent).toBe('Ab');
    // This event carries the whole text as well as the addition. Taking both would give 'Abcc', so
    // the result shows that only one counts.
    await stream.write({ type: 'delta', content: 'Abc', delta: 'c' });
    expect(vm.state.streamingContent).toBe('Abc');

    // Holding the record stretches the moment between the stream's end and the reload, in which
    // the page would go blank if the streamed text were dropped too soon.
    const record = held(mine());
    service['summaries/7'] = record.answer;
    service['summaries/7/personal'] = reportOf({ content: 'Abc.' });
    await stream.write({ type: 'done' });
    expect(shownPersonalStream(vm.state)).toBe('Abc');
    record.release();
    await pass();
    expect(shownPersonalStream(vm.state)).toBeUndefined();
    expect(personalReady(vm.state)).toBe(true);

    // A run that was ordered elsewhere isn't streamed a second time, and shows nothing of this one.
    service['summaries/7'] = mine(PROCESSING);
    service['summaries/7/personal'] = running;
    await vm.loadDetail();
    await pass();
    expect(asked(PERSONAL_STREAM)).toBe(1);
    expect(shownPersonalStream(vm.state)).toBeUndefined();
  });

  // The user's own report is finished and only the team's part still runs, so the reload at the
  // stream's end happens while the user is typing.
  it('leaves the reader’s edit alone when the team’s stream ends', async () => {
    const stream = openStream();
    const team = mine({ ...PROCESSING, participants: TEAM });
    const { vm } = openTask({ 'summaries/7': team, 'summaries/7/personal': reportOf(), [TEAM_STREAM]: stream.answer });
    await pass();
    const edit = {
      target: 'draft',
      baseResultId: 71,
      initialContent: 'Mine',
      content: 'Mine, too',
      isSaving: false,
    } as const;
    vm.patch({ edit });
    await stream.write({ type: 'error', message: 'No more' });
    await pass(1000);
    // Compared by identity: even an equal copy would fail.
    expect(vm.state.edit).toBe(edit);
  });

  it('is left alone once the page has closed, also by an answer that comes late', async () => {
    const stream = openStream();
    const task = { 'summaries/7': mine(PROCESSING), 'summaries/7/personal': running, [PERSONAL_STREAM]: stream.answer };
    const first = openTask(task);
    await pass();
    first.vm.didUnMount();
    const { state } = first.vm;
    await stream.write({ type: 'snapshot', content: 'Late' });
    // Longer than the 5 s and 15 s waits of the status poll, so a timer that outlived the page
    // would show as a further request.
    await pass(30_000);
    expect(first.vm.state).toBe(state);
    expect(first.asked('summaries/7/personal')).toBe(1);

    // The second page closes before its first record arrives. The late answer must not set off
    // what normally hangs on a record, so the count stays at that one request.
    const record = held(mine(PROCESSING));
    const second = openTask({ ...task, 'summaries/7': record.answer });
    second.vm.didUnMount();
    record.release();
    await pass(30_000);
    expect(second.asked('summaries')).toBe(1);
  });
});

describe('a running task', () => {
  const status = (value: TaskStatus) => ({ tasks: [{ id: 7, status: value }] });

  it('is looked at after 5 s and then every 15 s, and brings its versions when it ends', async () => {
    const { vm, service, asked } = openTask({
      'summaries/7': taskOf(PROCESSING),
      'summaries/batch-status': status(TaskStatus.PROCESSING),
    });
    await pass(5000);
    // Now at 19 s: the look at 5 s has happened and the next is due at 20 s. The final 1000 ms
    // below reach it.
    await pass(14_000);
    expect(asked('summaries/batch-status')).toBe(1);
    // The batch answer tells only the status. Because it differs from the last known one the page
    // reads the record again, and the ended record with its result brings the versions.
    service['summaries/batch-status'] = status(TaskStatus.COMPLETED);
    service['summaries/7'] = taskOf();
    service['summaries/7/versions?limit=3'] = {
      versions: [
        { result_id: 2, version: 2 },
        { result_id: 1, version: 1 },
      ],
    };
    await pass(1000);
    expect(vm.state.detail?.status).toBe(TaskStatus.COMPLETED);
    expect(vm.state.versions.versions).toHaveLength(2);
    await pass(60_000);
    expect(asked('summaries/batch-status')).toBe(2);
  });

  it('is left to a list that looks at it, until that falls silent; the page’s own word is no list’s', async () => {
    const { vm, asked } = openTask({
      'summaries/7': taskOf(PROCESSING),
      'summaries/batch-status': status(TaskStatus.PROCESSING),
    });
    await pass();
    // This sends the same event that a list would. If the page took it for a list's, the poll
    // would step back and the look at 5 s would be missing.
    vm.sendStatusChange();
    await pass(5000);
    expect(asked('summaries/batch-status')).toBe(1);

    // Ten beats 2 s apart cover 20 s, more than the 15 s between two looks, so an unaffected poll
    // would have asked again.
    for (let beats = 0; beats < 10; beats++) {
      sendSummaryEvent('summary-batch-heartbeat', { taskIds: [3, 7] });
      await pass(2000);
    }
    expect(asked('summaries/batch-status')).toBe(1);
    // The last beat was 2 s before the loop ended, so this makes 15 s of silence.
    await pass(13_000);
    expect(asked('summaries/batch-status')).toBe(2);

    // The beat puts the poll off again, then the list's closing takes that back: the next look
    // comes within 5 s instead of 15.
    sendSummaryEvent('summary-batch-heartbeat', { taskIds: [7] });
    sendSummaryEvent('summary-list-unmount');
    await pass(5000);
    expect(asked('summaries/batch-status')).toBe(3);
  });

  it('that was deleted elsewhere is said to be gone, and left alone', async () => {
    const { vm, service, asked } = openTask({
      'summaries/7': mine(PROCESSING),
      'summaries/7/personal': running,
      'summaries/batch-status': { tasks: [] },
    });
    // Stops 1 s short of the first status check. That check finds no entry for the task, which
    // makes the page load the record, and the record's 404 supplies the message.
    await pass(4000);
    service['summaries/7'] = () => Response.json({ code: 40400, message: 'No such summary' }, { status: 404 });
    await pass(1000);
    expect(vm.state).toMatchObject({ loading: false, error: 'No such summary' });
    const before = asked('summaries');
    await pass(60_000);
    expect(asked('summaries')).toBe(before);
  });

  it('shows who has accepted as soon as a list tells that it goes on', async () => {
    const waiting = mine({ status: TaskStatus.WAITING_CONFIRM, participants: TEAM });
    const { vm, service } = openTask({ 'summaries/7': waiting, 'summaries/7/personal': reportOf() });
    await pass();
    service['summaries/7'] = { ...waiting, ...PROCESSING };
    service['summaries/7/members'] = { members: [{ user_id: 'bo', user_name: 'Bo', status: 'accepted' }] };
    // No time passes after this, so the members can't come from a poll: the event makes the page
    // read the record, and the changed status brings the members along.
    sendSummaryEvent('summary-status-change', { taskIds: [7] });
    await pass();
    expect(vm.state.members).toMatchObject([{ status: 'accepted' }]);
  });

  it('shows who of a team has answered, though its status stays the same and a list looks at it', async () => {
    const { vm, service } = openTask({
      'summaries/7': mine({ status: TaskStatus.WAITING_CONFIRM, participants: TEAM }),
      'summaries/batch-status': status(TaskStatus.WAITING_CONFIRM),
    });
    await pass();
    service['summaries/7/members'] = { members: [{ user_id: 'bo', user_name: 'Bo', status: 'declined' }] };
    // The beats span 6 s, past the first look at 5 s. For a team they don't put the poll off, and
    // an unchanged status makes it load the members.
    for (let beats = 0; beats < 3; beats++) {
      sendSummaryEvent('summary-batch-heartbeat', { taskIds: [7] });
      await pass(2000);
    }
    expect(vm.state.members).toMatchObject([{ status: 'declined' }]);
  });

  it('is reported once for each run that the page sees end', async () => {
    const track = vi.spyOn(Zoz.shared, 'track');
    const outcomes = () => track.mock.calls.filter(([event]) => event === 'smart_summary_completed').length;
    const { service } = openTask({ 'summaries/7': taskOf() });
    const change = async (next: TaskStatus) => {
      service['summaries/7'] = taskOf({ status: next });
      sendSummaryEvent('summary-status-change', { taskIds: [7] });
      await pass();
      return outcomes();
    };
    await pass();
    // A task that had already ended when the page opened has no previous status, so nothing is
    // reported.
    expect(outcomes()).toBe(0);
    expect(await change(TaskStatus.PENDING)).toBe(0);
    expect(await change(TaskStatus.COMPLETED)).toBe(1);
    // Leaving an ended status reports nothing but allows the next end to count, so the failure
    // below brings the total to 2.
    expect(await change(TaskStatus.PENDING)).toBe(1);
    expect(await change(TaskStatus.FAILED)).toBe(2);
  });
});

describe('the page', () => {
  it('keeps what it shows when it can’t be loaded again, and says why', async () => {
    const { vm, service } = openTask({ 'summaries/7': taskOf() });
    await pass();
    service['summaries/7'] = () => Response.json({ code: 50000, message: 'Out of order' }, { status: 500 });
    // Can be awaited although the service fails: the failure ends up in the state and the promise
    // resolves.
    await vm.loadDetail();
    expect(vm.state).toMatchObject({ loading: false, error: 'Out of order', detail: { task_id: 7 } });
  });

  it('says that a part of it is missing, unless the service refuses that part', async () => {
    const down = () => Response.json({ code: 50000, message: 'Out of order' }, { status: 500 });
    const { vm, service } = openTask({ 'summaries/7': mine(), 'summaries/7/members': down });
    await pass();
    expect(vm.state.error).toBe('Out of order');
    service['summaries/7/members'] = { members: [{ user_id: 'bo', user_name: 'Bo', status: 'accepted' }] };
    // Neither status nor result has changed, but the error on show makes this a load that the user
    // waits for, and such a load fetches the members again. The personal report still answers 404,
    // and that leaves no error.
    sendSummaryEvent('summary-status-change', { taskIds: [7] });
    await pass();
    expect(vm.state).toMatchObject({ error: undefined, members: [{ user_id: 'bo' }] });
  });

  // The two rows take different ways: a new `result_id` makes the record itself news, while a
  // rewritten personal report leaves the record as it was and is found only by asking for the
  // report again.
  it.each([
    ['a result', { 'summaries/7': taskOf({ result_id: 75, result: { content: 'New', version: 2 } }) }],
    ['the user’s own report', { 'summaries/7/personal': reportOf({ version: 2, content: 'New' }) }],
  ])('brings %s that was changed elsewhere once somebody looks, and leaves an edit alone', async (_, changed) => {
    const task = 'summaries/7' in changed ? taskOf() : mine();
    const { vm, service, asked } = openTask({ 'summaries/7': task, 'summaries/7/personal': reportOf() });
    await pass();
    const edit = { target: 'result', baseResultId: 70, initialContent: '', content: 'My', isSaving: false } as const;
    vm.patch({ edit });
    Object.assign(service, changed);
    const before = asked('summaries');
    // A hidden page must not ask, since loading a result would mark it as read though nobody has
    // seen it.
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    bus.emit('summary-attention-changed');
    await pass();
    expect(asked('summaries')).toBe(before);

    visibility.mockReturnValue('visible');
    bus.emit('vz:app-foreground');
    await pass();
    // One check serves both rows, as each changes just one of the two texts.
    expect([vm.state.personalResult?.content, vm.state.detail?.result?.content]).toContain('New');
    expect(vm.state.edit).toBe(edit);
    const reads = asked('summaries/7/read');
    // This look finds nothing new, so it must not send another read mark.
    bus.emit('summary-attention-changed');
    await pass();
    expect(asked('summaries/7/read')).toBe(reads);
  });

  it('names itself in the title and to the lists, and tells them what was read', async () => {
    const heard: unknown[] = [];
    const events = ['summary-detail-active', 'summary-read', 'summary-detail-inactive'] as const;
    // Listening starts before the page opens, because mounting already announces it.
    const stops = events.map((name) => listenToSummaryEvent(name, ({ taskId }) => heard.push([name, taskId])));
    const { vm } = openTask({ 'summaries/7': taskOf({ topic: '', title: 'Launch status' }) }, { emitSelection: true });
    await pass();
    expect(titleContextStore.get('summary')).toEqual({ primaryTitle: 'Launch status', moduleTitle: 'AI Summary' });
    vm.didUnMount();
    expect(titleContextStore.get('summary')).toBeUndefined();
    // 'summary-detail-active' is expected twice: once on mounting and once when the record has
    // arrived.
    expect(heard).toEqual([events[0], ...events].map((name) => [name, 7]));
    for (const stop of stops) stop();
  });

  it('does what a list has asked for once, when all that it needs is there', async () => {
    const start = vi.fn();
    const actions = { scheduling: {}, regenerate: {}, editing: { start } } as unknown as DetailActions;
    // Has to come before `openTask`: mounting is the moment when the page takes up a request kept
    // for its task and space.
    requestSummaryDetailAction(7, 'acme', 'edit');
    const report = held(reportOf());
    const { vm } = openTask({ 'summaries/7': mine(), 'summaries/7/personal': report.answer });
    // Tried at each state change, so a start that comes too early shows as well as a second one.
    vm.addListener(() => runQueuedAction(vm, actions));
    await pass();
    expect(vm.state.detail).toBeDefined();
    expect(start).not.toHaveBeenCalled();
    report.release();
    await pass();
    // A further load changes the state again after the action has run, and must not start it anew.
    await vm.loadDetail();
    expect(start.mock.calls).toEqual([['result']]);
  });

  it('forgets what was asked for with the page that it was meant for', async () => {
    const start = vi.fn();
    const actions = { scheduling: {}, regenerate: {}, editing: { start } } as unknown as DetailActions;
    requestSummaryDetailAction(7, 'acme', 'edit');
    const report = held(reportOf());
    const answers = { 'summaries/7': mine(), 'summaries/7/personal': report.answer };
    // Mounting takes the request out of the store, so it goes with this page and the next one
    // finds none. Closed before its record came, this page never asks for the held report either.
    openTask(answers).vm.didUnMount();
    const { vm } = openTask(answers);
    vm.addListener(() => runQueuedAction(vm, actions));
    report.release();
    await pass();
    // Shows that the report did arrive, so the missing start isn't just a matter of waiting for
    // it.
    expect(vm.state.personalResult).toBeDefined();
    expect(start).not.toHaveBeenCalled();
  });

  it('tells who waits for a schedule’s dialog that the schedule can’t be loaded', async () => {
    requestSummaryDetailAction(7, 'acme', 'schedule');
    const told = noteToldFailures();
    // The schedule's path has no answer in the table, so loading it fails and the waiting action
    // is dropped with a message.
    const { vm } = openTask({ 'summaries/7': taskOf({ schedule_id: 3 }) });
    await pass();
    expect(told).toEqual(['Failed to load']);
    expect(vm.queuedAction).toBeUndefined();
  });
});
