/*
 * Drives SummaryWorkbenchController against a mocked service and a fake clock. The tests queue
 * answers or failures, call the controller as a page would, and then read its model, its failure
 * and the ids that reached the service. They cover repetition under the same id or key, answers
 * that arrive late or by polling, and the end of that polling. An answer has to be queued before
 * the step that asks for it, and time moves only when a test advances it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { adaptSummaryWorkspaceHistory, adaptSummaryWorkspaceTurn } from '../protocol/adapt';
import { SummaryWorkspaceApiError } from '../protocol/errors';
import type { SummaryWorkbenchService } from '../protocol/workbenchService';
import * as answers from '../testing/answers';
import { SummaryWorkbenchController } from './SummaryWorkbenchController';
import { EMPTY_SCOPE } from './scope';

const { turn, history, context, proposal, workflow } = answers;
const typed = { origin: 'user', action: 'chat' } as const;
/**
 * Retryable, so the controller remembers the message and its id for a repetition. The refusal
 * below isn't, and makes it forget them.
 */
const lost = new SummaryWorkspaceApiError('transport', 'Network Error', { retryable: true });
const refused = new SummaryWorkspaceApiError('business', 'Not yours');

const stateWith = (artifacts: object) => ({ scope_version: 1, summary_context: context, ...artifacts });
const aProposal = turn({
  result_type: 'workflow_confirmation',
  available_actions: ['confirm_workflow'],
  state: stateWith({ pending_proposal: proposal }),
});
const aTask = turn({ result_type: 'workflow_started', state: stateWith({ workflow }) });

/**
 * With a session id the controller waits for an earlier conversation, which start() has to load
 * before anything else. Without one it makes up its own id and can send at once.
 */
function open(sessionId?: string) {
  const service = {
    getCapabilities: vi.fn<SummaryWorkbenchService['getCapabilities']>(),
    sendMessage: vi.fn<SummaryWorkbenchService['sendMessage']>(async () => adaptSummaryWorkspaceTurn(turn())),
    loadSession: vi.fn<SummaryWorkbenchService['loadSession']>(async () => adaptSummaryWorkspaceHistory(history())),
    confirmWorkflow: vi.fn<SummaryWorkbenchService['confirmWorkflow']>(async () => adaptSummaryWorkspaceTurn(aTask)),
    savePreview: vi.fn<SummaryWorkbenchService['savePreview']>(async () => ({ task_id: 50 })),
  };
  const [onSessionIdChange, onAnswered] = [vi.fn(), vi.fn()];
  const options = { scope: EMPTY_SCOPE, sessionId, onSessionIdChange, onAnswered };
  const controller = new SummaryWorkbenchController(options, service);
  const requestIds = () => service.sendMessage.mock.calls.map(([, { requestId }]) => requestId);
  const texts = () => controller.model.messages.map(({ content }) => content);
  return { controller, service, onSessionIdChange, onAnswered, requestIds, texts };
}

// The controller polls at pauses of 3 seconds and more, and waits up to 120 seconds for an answer.
// The fake clock moves Date as well, by which that limit is measured.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('a message', () => {
  it('is sent again with the same id after a lost connection, and stands in the conversation once', async () => {
    const { controller, service, requestIds, texts } = open();
    service.sendMessage.mockImplementationOnce(async (_context, _message, options) => {
      // One step is enough for the failed attempt to leave a process on the user's message. The
      // repetition replaces that message under the same id, and the process goes with it.
      options?.onProgress?.({ phase: 'retrieve', step: '' });
      throw lost;
    });
    expect(await controller.send('Hi', typed)).toBeUndefined();
    expect(controller.failure).toBe(lost);
    expect(controller.model.messages[0]?.process?.status).toBe('failed');
    await controller.send('Hi', typed);
    expect(controller.model.messages[0]?.process).toBeUndefined();
    expect(new Set(requestIds()).size).toBe(1);
    expect(texts()).toEqual(['Hi', 'Here it is']);
    expect(controller.failure).toBeUndefined();
  });

  // A refusal drops the remembered message, so even the same text gets a new id. After a lost
  // connection the id is kept, but only for the same text, scope, origin and action.
  it.each([
    ['a refusal', refused, 'Hi'],
    ['another text', lost, 'Hello'],
  ])('has a new id after %s', async (_what, failure, next) => {
    const { controller, service, requestIds } = open();
    service.sendMessage.mockRejectedValueOnce(failure);
    await controller.send('Hi', typed);
    await controller.send(next, typed);
    expect(new Set(requestIds()).size).toBe(2);
  });

  type Said = ReturnType<typeof history>['messages'];
  const hello: Said[0] = { role: 'assistant', id: 2, content: 'Hello', scope_version: 1, result_type: 'explanation' };

  // The columns are the name, the messages before the question, the way in which the answer
  // arrives, and how often onAnswered is called. An answer to a repeated send goes to its caller,
  // so it counts 0; one found in the history is announced once.
  it.each<[string, Said, (controller: SummaryWorkbenchController) => unknown, number]>([
    ['is sent again', [hello], (controller) => controller.send('Why?', typed), 0],
    ['is looked for after the next outage', [], (controller) => controller.renew(), 1],
    ['is answered by itself', [], () => vi.advanceTimersByTimeAsync(3000), 1],
  ])('that got through, but whose answer was lost, stands there once when it %s', async (_, earlier, goOn, told) => {
    const { controller, service, onAnswered, texts } = open(earlier.length > 0 ? 's1' : undefined);
    // Sets what the service's history holds from now on, for renew() as well as for polling.
    const say = (...messages: Said) => {
      const session = history({ state: stateWith({}), messages: [...earlier, ...messages] });
      service.loadSession.mockResolvedValue(adaptSummaryWorkspaceHistory(session));
    };
    say();
    await controller.start();
    service.sendMessage.mockRejectedValueOnce(lost);
    await controller.send('Why?', typed);
    const question: Said[0] = { role: 'user', id: 3, content: 'Why?', scope_version: 1 };
    say(question);
    // The history now ends with the question, so the lost message takes over the service's id 3
    // and 'Why?' doesn't appear twice. There is no answer yet, so the failure stays. isAnswering
    // is false because this page's own message can be sent again.
    await controller.renew();
    expect([texts().at(-1), controller.failure, controller.isAnswering]).toEqual(['Why?', lost, false]);

    const answer = turn({ message_id: 4, result_type: 'explanation', reply: 'Because', state: stateWith({}) });
    service.sendMessage.mockResolvedValue(adaptSummaryWorkspaceTurn(answer));
    // Both ways to the answer are ready with the same id 4: the reply to a repeated send, and the
    // history that renew() or the poll loads.
    say(question, { ...hello, id: 4, content: 'Because' });
    await goOn(controller);
    const before = earlier.map(({ content }) => content);
    expect([texts(), controller.failure]).toEqual([[...before, 'Why?', 'Because'], undefined]);
    expect(onAnswered).toHaveBeenCalledTimes(told);
    // The page opened with EMPTY_SCOPE, so the one channel has come from the service.
    expect(controller.model.scope.selectedChannels).toHaveLength(1);
  });

  it('keeps everything else waiting, and a change of scope calls it off', async () => {
    const { controller, service, texts } = open();
    let answer = () => {};
    service.sendMessage.mockImplementationOnce(
      () =>
        new Promise((resolve) => {
          answer = () => resolve(adaptSummaryWorkspaceTurn(turn()));
        }),
    );
    const sent = controller.send('Hi', typed);
    // The second call comes back at once with nothing, since one operation is already under way.
    expect(await controller.send('Hi', typed)).toBeUndefined();
    expect(service.sendMessage).toHaveBeenCalledOnce();

    // Aborts the request and raises the scope version from 1 to 2. The answer that still arrives
    // is dropped, while the question stays in the conversation.
    controller.updateScope({ ...EMPTY_SCOPE, referencedTaskIds: [7] });
    answer();
    expect(await sent).toBeUndefined();
    expect(service.sendMessage.mock.lastCall?.[2]?.signal?.aborted).toBe(true);
    expect([texts(), controller.model.scopeVersion, controller.activity]).toEqual([['Hi'], 2, undefined]);
  });

  it('shows how the answer came about, the last 50 steps of it', async () => {
    const { controller, service } = open();
    service.sendMessage.mockImplementationOnce(async (_context, _message, options) => {
      // Counts 0 to 50 make 51 steps. The oldest is dropped, so the first one left has count 1.
      for (let count = 0; count <= 50; count++) options?.onProgress?.({ phase: 'retrieve', step: '', count });
      return adaptSummaryWorkspaceTurn(turn({ result_type: 'error', reply: 'Too much' }));
    });
    await controller.send('Hi', typed);
    const process = controller.model.messages.at(-1)?.process;
    expect([process?.status, process?.steps.length, process?.steps[0]?.count]).toEqual(['failed', 50, 1]);
    expect(controller.failure?.message).toBe('Too much');
  });
});

it('saves a preview under one key for each title, and names the message that made it', async () => {
  const { controller, service, requestIds } = open();
  await controller.send('Hi', typed);
  // Both attempts with 'A' fail, and the one with 'B' succeeds. The title is part of what the key
  // stands for, so the two for 'A' share a key and 'B' gets another.
  service.savePreview.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost);
  for (const title of ['A', 'A', 'B']) await controller.savePreview(title);
  const [first, again, other] = service.savePreview.mock.calls;
  expect(first?.[2]).toEqual({ title: 'A', requestId: requestIds()[0] });
  expect(again?.[3].idempotencyKey).toBe(first?.[3].idempotencyKey);
  expect(other?.[3].idempotencyKey).not.toBe(first?.[3].idempotencyKey);
  // The preview now counts as saved, so nothing more is sent and the calls stay at three.
  expect(await controller.savePreview('B')).toBeUndefined();
  expect(service.savePreview).toHaveBeenCalledTimes(3);
});

// The key belongs to the proposal's message and version, so a second try after a lost connection
// can't count as another confirmation.
it('repeats a confirmation with the same key', async () => {
  const { controller, service } = open();
  service.sendMessage.mockResolvedValueOnce(adaptSummaryWorkspaceTurn(aProposal));
  service.confirmWorkflow.mockRejectedValueOnce(lost);
  await controller.send('Hi', typed);
  expect(await controller.confirmWorkflow()).toBeUndefined();
  expect(await controller.confirmWorkflow()).toMatchObject({ message: { resultType: 'workflow_started' } });
  const keys = service.confirmWorkflow.mock.calls.map(([, , { idempotencyKey }]) => idempotencyKey);
  expect(keys[1]).toBe(keys[0]);
});

describe('an earlier conversation', () => {
  it('goes on', async () => {
    const { controller, service, texts } = open('s1');
    await controller.start();
    expect(texts()).toEqual(['Summarize this week', 'Here it is']);
    expect(service.loadSession).toHaveBeenCalledWith('s1', expect.anything());
    // Nobody knows any more which message made the preview.
    await controller.savePreview('A');
    expect(service.savePreview.mock.lastCall?.[2].requestId).toBeUndefined();
  });

  it('shows the answer that was still to come, unless that takes too long', async () => {
    const { controller, service, texts } = open('s1');
    const { messages } = history();
    // Cut off after the user's question, the history tells the controller that an answer is still
    // due.
    const unanswered = history({ state: stateWith({}), messages: messages.slice(0, 1) });
    service.loadSession.mockResolvedValue(adaptSummaryWorkspaceHistory(unanswered));
    await controller.start();
    const isShownAnswering = vi.fn();
    controller.addListener(() => isShownAnswering(controller.isAnswering));
    expect(controller.isAnswering).toBe(true);
    // Far beyond the limit of 120 seconds. The listener has to hear of the end although no poll
    // brought anything new, or the page would go on showing an answer under way.
    await vi.advanceTimersByTimeAsync(600_000);
    expect(isShownAnswering).toHaveBeenLastCalledWith(false);
    // One load by start(), then one every 3 seconds for 120 seconds: 1 + 40 = 41.
    expect(service.loadSession).toHaveBeenCalledTimes(1 + 120 / 3);

    // Here only the first load lacks the answer, so the first poll finds it.
    const { controller: next, ...opened } = open('s1');
    opened.service.loadSession.mockResolvedValueOnce(adaptSummaryWorkspaceHistory(unanswered));
    await next.start();
    await vi.advanceTimersByTimeAsync(3000);
    expect([texts(), opened.texts()]).toEqual([['Summarize this week'], ['Summarize this week', 'Here it is']]);
  });

  it('shows that answer also to whoever has asked something else meanwhile', async () => {
    const { controller, service, texts } = open('s1');
    const { messages } = history();
    const unanswered = history({ state: stateWith({}), messages: messages.slice(0, 1) });
    service.loadSession.mockResolvedValueOnce(adaptSummaryWorkspaceHistory(unanswered));
    await controller.start();
    const next = turn({ message_id: 4, result_type: 'explanation', reply: 'Because', state: stateWith({}) });
    service.sendMessage.mockResolvedValue(adaptSummaryWorkspaceTurn(next));
    // The new question takes the place of the remembered one, but the time since which an answer
    // is due stays. Polling therefore resumes once this send is over.
    await controller.send('Why?', typed);
    expect(texts()).not.toContain('Here it is');
    await vi.advanceTimersByTimeAsync(3000);
    expect(texts()).toContain('Here it is');
  });

  it('that the service has forgotten is forgotten here, too', async () => {
    const { controller, service, onSessionIdChange } = open('s1');
    // An undefined session means that the service no longer has it, which is no failure: the
    // controller takes a new id and has the old one forgotten.
    service.loadSession.mockResolvedValueOnce(undefined);
    await controller.start();
    expect(onSessionIdChange).toHaveBeenLastCalledWith(undefined);
    await controller.send('Hi', typed);
    expect(service.sendMessage.mock.lastCall?.[0].sessionId).not.toBe('s1');
  });
});

describe('a started task', () => {
  const running = adaptSummaryWorkspaceHistory(
    history({
      state: stateWith({ workflow }),
      messages: [{ role: 'assistant', id: 2, content: '', scope_version: 1, result_type: 'workflow_started' }],
    }),
  );
  const completed = { ...workflow, result_type: 'workflow_completed', saved: true, message_id: 3 } as const;
  const finished = adaptSummaryWorkspaceHistory(
    history({
      state: stateWith({ workflow: completed }),
      messages: [
        { role: 'assistant', id: 2, content: '', scope_version: 1, result_type: 'workflow_started' },
        { role: 'assistant', id: 3, content: 'Done', scope_version: 1, result_type: 'workflow_completed' },
      ],
    }),
  );

  // This conversation is new, so start() loads nothing and only marks the page as shown, without
  // which no task is followed. Calls of loadSession counted below are therefore polls or renewals.
  async function start() {
    const opened = open();
    await opened.controller.start();
    opened.service.sendMessage.mockResolvedValueOnce(adaptSummaryWorkspaceTurn(aTask));
    await opened.controller.send('Hi', typed);
    opened.service.loadSession.mockResolvedValue(running);
    return opened;
  }

  it('is followed to its end and no further', async () => {
    const { controller, service, texts } = await start();
    await vi.advanceTimersByTimeAsync(3000);
    expect(controller.model.workflow?.resultType).toBe('workflow_started');
    // Queued for one call, so a third poll would find the task running again. The count of two
    // shows that polling stopped at the end of the task.
    service.loadSession.mockResolvedValueOnce(finished);
    await vi.advanceTimersByTimeAsync(3000);
    expect(texts().at(-1)).toBe('Done');
    await vi.advanceTimersByTimeAsync(60_000);
    expect(service.loadSession).toHaveBeenCalledTimes(2);
  });

  it('is given up after five failures in a row, with longer and longer pauses, until the line is back', async () => {
    const { controller, service, texts } = await start();
    service.loadSession.mockRejectedValue(lost);
    // The pause doubles up to a ceiling of 30 seconds. The failure shows only after the fifth
    // poll, 75 seconds in all.
    for (const seconds of [3, 6, 12, 24, 30]) {
      expect(controller.failure).toBeUndefined();
      await vi.advanceTimersByTimeAsync(seconds * 1000);
    }
    expect(controller.failure).toBe(lost);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(service.loadSession).toHaveBeenCalledTimes(5);

    service.loadSession.mockResolvedValueOnce(running).mockResolvedValueOnce(finished);
    // Clears the failure, since a task that was given up is followed again. This load still finds
    // it running; the next poll, 3 seconds later, finds its end.
    await controller.renew();
    expect(controller.failure).toBeUndefined();
    await vi.advanceTimersByTimeAsync(3000);
    expect(texts().at(-1)).toBe('Done');
  });

  it('is left alone while a message is under way, and when the page has closed', async () => {
    const { controller, service } = await start();
    // Never settles, so the operation stays open and polling has to pause for as long.
    service.sendMessage.mockReturnValueOnce(new Promise(() => {}));
    void controller.send('And?', typed);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(service.loadSession).not.toHaveBeenCalled();
    controller.stop();
    await vi.advanceTimersByTimeAsync(10_000);
    // Closing the page doesn't bring the polling back, and no pause is left running.
    expect([service.loadSession.mock.calls.length, vi.getTimerCount()]).toEqual([0, 0]);
  });

  it('leaves a new conversation when the service has forgotten the old one', async () => {
    const { controller, service } = await start();
    service.loadSession.mockResolvedValueOnce(undefined);
    await vi.advanceTimersByTimeAsync(3000);
    // Unlike a conversation forgotten before it was opened, this one was on the screen, so a
    // failure explains why it has gone.
    expect([controller.model.messages, controller.failure?.kind]).toEqual([[], 'business']);
  });
});
