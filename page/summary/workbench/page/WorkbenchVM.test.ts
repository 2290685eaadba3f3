/*
 * Runs the real view model against a stubbed summary service and checks what the user would see
 * and what is sent. Many tests close the view model and open another, which stands for leaving the
 * page and coming back: drafts, scope and session must then be found again in browser storage or
 * come from the service. Some write the session key into storage themselves to play another
 * window. The helper open sets up each such visit, and close ends the latest one.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { subscribeBus } from '@/framework/app/bus';
import { closeAllOverlays } from '@/framework/controls/overlays';
import { toastStack } from '@/framework/controls/toastStack';
import { resetApp } from '@/framework/testing/testApp';
import { Channel } from '@/imClient/records';
import { legacySummaryMessagingPort } from '../../port/legacySummaryMessagingPort';
import { envelope, streamed, stubSummary } from '../../service/testing/stubSummary';
import { createLastDaysTimeRange, scopeDates } from '../../service/timeRanges';
import { canSaveCurrentPreview } from '../model/artifacts';
import type { SummaryWorkspaceContext } from '../protocol/wireRecords';
import { context, history, preview, proposal, turn, workflow } from '../testing/answers';
import { type WorkbenchSetting, WorkbenchVM } from './WorkbenchVM';

type Answer = Parameters<typeof stubSummary>[0];

/**
 * Answers any request with a stream of one done event, which carries a complete turn. The blank
 * line at its end is what completes the event.
 */
const answered: Answer = () => streamed(`event: done\ndata: ${JSON.stringify(turn())}\n\n`);
const template = { templateId: 't1', label: 'Weekly', requirement: 'By member' };
const member = (uid: string) => ({ uid, name: uid, isBot: false, isDeleted: false });

/**
 * Does nothing until open replaces it, so the cleanup can call it even if a test fails before
 * that.
 */
let close = () => {};

afterEach(() => {
  close();
  closeAllOverlays();
  resetApp();
});

/**
 * Starts one visit to the page. Storage isn't reset between two visits of the same test, so the
 * second finds what the first has left. The given setting is spread last and wins over the
 * defaults. From here on, close belongs to the newest view model, so a test that wants the earlier
 * one gone calls close before it opens the next.
 */
async function open(answer: Answer = answered, setting: Partial<WorkbenchSetting> = {}) {
  const requests = stubSummary(answer);
  const loadConversationMembers = vi.fn(async () => [member('ann'), member('bo')]);
  const onOpenTask = vi.fn();
  const vm = new WorkbenchVM(
    { spaceId: 'acme', source: 'summary_home', directTeamWorkflow: false, onOpenTask, ...setting },
    { ...legacySummaryMessagingPort, loadConversationMembers },
  );
  vm.didMount();
  close = () => vm.didUnMount();
  // A stored session makes the view model load its history on mounting; the tests begin when that
  // has ended, well or badly.
  await vi.waitUntil(() => !vm.isBusy);
  // A function, so it lists the requests made up to the moment of the call. Loading a history
  // doesn't count as sending, hence the filter.
  const sent = () => requests.filter(({ method }) => method === 'POST').map(({ body }) => body);
  return { vm, sent, requests, loadConversationMembers, onOpenTask };
}

describe('a message', () => {
  it('is back in the composer when it could not be sent, beside the error', async () => {
    const { vm, sent } = await open(() => Response.json({}, { status: 503 }));
    vm.type('Hello');
    await vm.send();
    expect([vm.text, vm.hasStarted]).toEqual(['Hello', false]);
    expect(vm.notice).toBe('The summary service is temporarily unavailable. Try again later.');
    await vm.send();
    // Both attempts are compared as text, and a set of one means that the second repeats the first
    // exactly, with the same identifiers.
    expect(new Set(sent().map((body) => JSON.stringify(body))).size).toBe(1);
    vm.type('Hello!');
    expect(vm.notice).toBeUndefined();
  });

  it('stays as a draft where it was typed, until the agent has it', async () => {
    const { vm } = await open();
    vm.type('Hello');
    close();
    // Another channel is another place, so the draft typed without a channel must not show up
    // there.
    expect((await open(answered, { channel: new Channel('design', 2) })).vm.text).toBe('');
    close();
    const again = await open();
    expect(again.vm.text).toBe('Hello');
    await again.vm.send();
    close();
    // The message has gone out by now, so a draft that was still there would invite the user to
    // send it twice.
    expect((await open(() => envelope(history()))).vm.text).toBe('');
  });

  it('about a summary that is to be refined waits for that one, in another conversation each time', async () => {
    const refine = (task_id: number) => open(answered, { derivedFromTask: { task_id, title: 'Plan' } });
    const { vm, sent } = await refine(7);
    vm.type('Hello');
    await vm.send();
    vm.type('And the risks?');
    // Removing the reference must not detach the draft from summary 7: below, neither the plain
    // page nor summary 8 gets the text, and returning to 7 sends it with 7 referenced again.
    vm.scopeEditor.remove('reference', '7');
    close();
    expect([(await open()).vm.text, (await refine(8)).vm.text]).toEqual(['', '']);
    close();
    const again = await refine(7);
    await again.vm.send();
    expect(again.sent()).toMatchObject([{ message: 'And the risks?', summary_context: { referenced_task_ids: [7] } }]);
    // The same summary is refined, but under another session than the first message had.
    expect(again.sent()).not.toMatchObject([{ session_id: (sent() as { session_id: string }[])[0]?.session_id }]);
  });

  it.each(['Hello', ''])('%j is not meant for the conversation that another window has begun', async (text) => {
    const { vm } = await open();
    vm.type(text);
    close();
    // Only localStorage changes, as another window would change it. The session that this window
    // has for itself stays, so no history is requested and even an empty text keeps its
    // conversation.
    localStorage.setItem('summary-workbench-session:v2:ann:acme:global', 's1');
    const { vm: next, requests } = await open(() => envelope(history()));
    expect([next.text, requests]).toEqual([text, []]);
  });

  it('covers what its conversation was about, whatever another window had chosen for none', async () => {
    const { vm } = await open();
    const launch = { chat_id: 'launch', chat_type: 'group', name: 'Launch', member_count: null } as const;
    // Chooses a chat and then none, which leaves behind a scope that was edited and is empty. It
    // must not hide the Design chat from the history below.
    for (const chats of [[launch], []]) vm.scopeEditor.chooseChats(chats);
    close();
    // Both windows have been closed: the next one finds the other's conversation.
    sessionStorage.removeItem('summary-workbench-session:v2:ann:acme:global');
    localStorage.setItem('summary-workbench-session:v2:ann:acme:global', 's1');
    const { vm: next } = await open(() => envelope(history()));
    expect(next.controller.model.scope.selectedChannels).toMatchObject([{ chatId: 'design' }]);
  });

  it('keeps what was chosen for it in a new session', async () => {
    const { vm, sent } = await open();
    vm.scopeEditor.chooseDocuments([{ docId: 'd1', title: 'Plan' }]);
    // Nothing has been typed yet, so the new session starts with an empty scope. The next one,
    // with "Hello" in the composer, keeps both the text and the chat chosen for it.
    vm.startNewSession();
    expect(vm.controller.model.scope.documents).toEqual([]);
    vm.scopeEditor.chooseChats([{ chat_id: 'launch', chat_type: 'group', name: 'Launch', member_count: null }]);
    vm.type('Hello');
    vm.startNewSession();
    await vm.send();
    expect(sent()).toMatchObject([
      { message: 'Hello', summary_context: { selected_channels: [{ chat_id: 'launch' }] } },
    ]);

    // Also when the conversation in which it was typed, which is about Design by now, can't be loaded.
    vm.type('And the risks?');
    close();
    // The first request, for the history, fails, and the later ones are answered. The draft must
    // survive this, together with the scope that the conversation had reached.
    const answer = vi.fn(answered).mockReturnValueOnce(Response.json({}, { status: 503 }));
    const { vm: next, sent: sentNext } = await open(answer);
    expect(next.controller.awaitsHistory).toBe(true);
    next.startNewSession();
    await next.send();
    expect(sentNext()).toMatchObject([
      { message: 'And the risks?', summary_context: { selected_channels: [{ chat_id: 'design' }] } },
    ]);
  });

  it.each(['Summarize Launch', ''])('%j leaves the scope to the agent once it has gone out', async (text) => {
    // The request is never answered, so the page is left between sending and the first reply.
    const { vm, sent } = await open(() => new Promise(() => {}));
    vm.scopeEditor.chooseChats([{ chat_id: 'launch', chat_type: 'group', name: 'Launch', member_count: null }]);
    vm.type(text);
    void vm.send();
    await vi.waitUntil(() => sent().length > 0);
    close();

    // With an empty composer the message is worded by the program, so the history below repeats
    // whatever was really sent.
    const [{ message: content }] = sent() as [{ message: string }];
    const question = { role: 'user', id: 1, content, scope_version: 2 } as const;
    const asked = { scope_version: 2, summary_context: context };
    const unanswered = await open(() => envelope(history({ state: asked, messages: [question] })));
    // The question is in the history without an answer. The conversation has started all the same,
    // and the chat chosen before sending must not count as a fresh choice that could be generated
    // from.
    expect([unanswered.vm.hasStarted, unanswered.vm.canGenerate]).toEqual([true, false]);
    close();

    // The agent has meanwhile widened the scope from version 2 to 3 by adding summary 7, and its
    // preview belongs to version 3. It can be saved only if the choice from before is not laid
    // over that scope.
    const wider = { scope_version: 3, summary_context: { ...context, referenced_task_ids: [7] } };
    const answer = { role: 'assistant', id: 2, content: '', scope_version: 3, result_type: 'agent_preview' } as const;
    const state = { ...wider, current_preview: { ...preview, scope_version: 3 } };
    const { vm: next } = await open(() => envelope(history({ state, messages: [question, answer] })));
    expect(canSaveCurrentPreview(next.controller.model)).toBe(true);
  });

  it('that was under way when the page was left is no draft any more', async () => {
    const { vm } = await open(() => new Promise(() => {}));
    vm.type('Summarize this week');
    void vm.send();
    close();
    const { vm: next } = await open(() => envelope(history()));
    await vi.waitUntil(() => next.controller.model.messages.length > 0);
    // The text may still be there at first and has to go once the history shows that the message
    // arrived.
    await vi.waitUntil(() => next.text === '');
  });
});

it('a confirmation leaves what was typed', async () => {
  const proposed = turn({
    result_type: 'workflow_confirmation',
    available_actions: ['confirm_workflow'],
    state: { ...turn().state, current_preview: undefined, pending_proposal: proposal },
  });
  const started = turn({ result_type: 'workflow_started', state: { ...turn().state, workflow } });
  // One stub plays both steps: the confirmation gets a plain answer, and other requests get the
  // stream with the proposal.
  const { vm } = await open(({ path }) =>
    path.endsWith('confirm') ? envelope(started) : streamed(`event: done\ndata: ${JSON.stringify(proposed)}\n\n`),
  );
  vm.type('Report');
  await vm.send();
  vm.type('And the risks?');
  vm.act('confirm_workflow');
  // The action isn't awaited, so the test waits for the workflow to appear and then for the work
  // to end before it looks at the text.
  await vi.waitUntil(() => vm.controller.model.workflow);
  await vi.waitUntil(() => !vm.isBusy);
  expect(vm.text).toBe('And the risks?');
});

// Each row holds the wording for the test name, the service's answer, the one message expected and
// how often the list of summaries is refreshed.
it.each([
  ['is told of', () => envelope({ task_id: 50, task_no: 'S50', status: 3, created_at: 'now' }), 'Summary saved', 1],
  ['complains', () => Response.json({}, { status: 503 }), 'Failed to create. Please try again.', 0],
])('what was being saved when the page was left %s, and opens nothing', async (_, answer, notice, refreshes) => {
  let finish = () => {};
  const { vm, onOpenTask } = await open(({ path }) => {
    if (path !== 'summaries/agent') return answered({} as never);
    return new Promise((resolve) => {
      // Keeps the save pending until the test calls finish, by which time the page has been left
      // and opened again.
      finish = () => resolve(answer());
    });
  });
  vm.type('Hello');
  await vm.send();
  vm.act('save_preview');
  const saved = vm.save();
  close();
  const next = await open(() => envelope(history()));
  next.vm.type('And the risks?');
  // Watched from here on, so only messages caused by the end of the save are counted.
  const shown = vi.spyOn(toastStack, 'show');
  const refresh = vi.fn();
  onTestFinished(subscribeBus('summary-list-refresh-requested', refresh));
  finish();
  await saved;
  expect(shown.mock.calls.map(([, text]) => text)).toEqual([notice]);
  // A saved summary refreshes the list once and a failed one doesn't, but neither may open a task,
  // as the user has moved on.
  expect([refresh.mock.calls.length, onOpenTask.mock.calls.length]).toEqual([refreshes, 0]);
  close();
  // The late end of the first visit's save must not wipe the draft typed in the second.
  expect((await open(() => envelope(history()))).vm.text).toBe('And the risks?');
});

it('shows a conversation that could not be loaded as missing, not as empty, and goes on with it later', async () => {
  localStorage.setItem('summary-workbench-session:v2:ann:acme:global', 's1');
  const answer = vi.fn<Answer>(() => envelope(history()));
  // Only the first attempt fails; the default answer then serves the history when renew asks
  // again.
  answer.mockReturnValueOnce(Response.json({}, { status: 500 }));
  const { vm } = await open(answer);
  expect([vm.controller.awaitsHistory, vm.notice]).toEqual([true, expect.stringContaining('temporarily unavailable')]);
  vm.renew();
  await vi.waitUntil(() => !vm.isBusy);
  expect([vm.controller.awaitsHistory, vm.notice, vm.hasStarted]).toEqual([false, undefined, true]);
});

describe('a period that waits for a week', () => {
  // Months count from 0, so this is 2 March 2026, and seven days ending there begin on 24
  // February.
  const week = createLastDaysTimeRange(new Date(2026, 2, 2), 7, 'Last 7 days');
  const days = ({ controller }: WorkbenchVM) =>
    scopeDates(controller.model.scope.timeRange)?.map((date) => date.getDate());

  // A period labelled as the last seven days moves with the calendar: opened on 9 March it covers
  // 3 to 9, sent on 10 March 4 to 10. A label made of two dates names fixed days, so that period
  // stays at 24 February to 2 March.
  it.each([
    [week.label, [3, 9], [4, 10]],
    ['2/24/2026 – 3/2/2026', [24, 2], [24, 2]],
  ])('as %j covers the days from %j, and a day later those from %j', async (label, expected, sentLater) => {
    // Only Date is faked; the timers stay real, since the waiting in open relies on them.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 2) });
    const { vm } = await open();
    vm.scopeEditor.chooseTimeRange({ ...week, label });
    close();
    vi.setSystemTime(new Date(2026, 2, 9));
    const { vm: next, sent } = await open();
    expect(days(next)).toEqual(expected);
    // A day passes while the page is open, so the period has to be worked out again on sending and
    // not just on opening.
    vi.setSystemTime(new Date(2026, 2, 10));
    next.type('Hello');
    await next.send();
    const [{ summary_context }] = sent() as [{ summary_context: SummaryWorkspaceContext }];
    expect(scopeDates(summary_context.time_range)?.map((date) => date.getDate())).toEqual(sentLater);
  });

  it('stays as it is when the agent has answered for it', async () => {
    const { state } = history();
    // The label is again that of the last seven days, but here the period comes from the agent's
    // history. Moving it would part it from the answer already given, so the days stay 24 and 2.
    const summary_context = { ...state.summary_context, time_range: week };
    const answer = () => envelope(history({ state: { ...state, summary_context } }));
    localStorage.setItem('summary-workbench-session:v2:ann:acme:global', 's1');
    const { vm } = await open(answer);
    vm.type('And the risks?');
    close();
    expect(days((await open(answer)).vm)).toEqual([24, 2]);
  });
});

describe('a template', () => {
  it('writes a text that is not sent as the user’s own', async () => {
    const { vm, sent } = await open();
    vm.scopeEditor.chooseTemplate(template);
    expect([vm.text, vm.canSend, vm.canGenerate]).toEqual(['By member', true, true]);
    await vm.send();
    // The template's text travels in the scope alone. The message is a fixed sentence and its
    // origin says that the user didn't write it.
    expect(sent()[0]).toMatchObject({
      input_origin: 'system_intent',
      message: 'Generate a summary from the current selection',
      summary_context: { template: { requirement: 'By member' } },
    });
  });

  it('goes when its text is deleted, but not when another text is', async () => {
    const { vm } = await open();
    vm.scopeEditor.chooseTemplate(template);
    vm.type('By member, in short');
    // What is deleted here is the edited text and no longer the template's own, so the template
    // stays. The second time the exact text is deleted, and the template goes with it.
    vm.type('');
    expect(vm.controller.model.scope.template).toEqual(template);
    vm.scopeEditor.chooseTemplate(template);
    vm.type('');
    expect(vm.controller.model.scope.template).toBeNull();
  });
});

it('offers the people of its chat before anything else was done', async () => {
  const { vm } = await open(answered, { channel: new Channel('design', 2) });
  // Opening the picker is what starts the loading; no message has to be sent first.
  vm.scopeEditor.open('participant');
  await vi.waitUntil(() => vm.candidates.status === 'ready');
  // The chat has ann and bo as members, but ann, who also appears in the session keys above, isn't
  // offered.
  expect(vm.candidates.people.members.map(({ uid }) => uid)).toEqual(['bo']);
});

it('asks whom it can ask before anything is sent to people, and drops those who have left', async () => {
  const { vm, loadConversationMembers } = await open(answered, { channel: new Channel('design', 2) });
  vm.type('Report');
  loadConversationMembers.mockRejectedValueOnce(new Error('offline'));
  // Neither person has been confirmed as a member yet, so sending is blocked at once, and stays
  // blocked when the members fail to load.
  vm.scopeEditor.chooseParticipants([member('bo'), member('chen')]);
  expect(vm.canSend).toBe(false);
  await vi.waitUntil(() => vm.candidates.status === 'failed');
  expect([vm.canSend, vm.notice]).toEqual([false, 'Some group members failed to load. Try again.']);

  // The second attempt returns ann and bo. As chen is not among them, the scope loses chen without
  // a question, and sending is possible again.
  vm.renew();
  await vi.waitUntil(() => vm.candidates.status === 'ready');
  expect(vm.candidates.people.members.map(({ uid }) => uid)).toEqual(['bo']);
  expect(vm.controller.model.scope.participants.map(({ userId }) => userId)).toEqual(['bo']);
  expect([vm.canSend, vm.notice]).toEqual([true, undefined]);
});
