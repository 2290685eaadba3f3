/*
 * Runs the workbench service against stubbed answers and checks both what it returns and which
 * requests it made. The first tests follow one message through the stream, the single repetition
 * after a break, and the failures that must not be repeated. Others cover an absent or empty
 * conversation and a preview that was saved earlier. The last group asks
 * `SummaryWorkbenchAvailability`, which stands on the same service, how often it asks and how long
 * it keeps an answer.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { envelope, streamed, stubSummary } from '../../service/testing/stubSummary';
import { EMPTY_SCOPE } from '../model/scope';
import { history, turn } from '../testing/answers';
import { adaptSummaryWorkspaceTurn } from './adapt';
import { SummaryWorkbenchAvailability } from './availability';
import { summaryWorkbenchService } from './workbenchService';

afterEach(resetApp);

const context = { sessionId: 's1', scope: EMPTY_SCOPE, scopeVersion: 1 };
const message = { text: 'Hi', origin: 'user', action: 'chat', requestId: 'r1' } as const;
/**
 * One server-sent event as text. The blank line at its end is what completes the event for the
 * reader.
 */
const event = (name: string, data: unknown) => `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`;
const progress = event('progress', { phase: 'retrieve', step: '', count: 3 });

describe('a message', () => {
  it('is answered by the stream, which then holds no connection', async () => {
    const requests = stubSummary(() => streamed(progress, event('done', turn())));
    const fetching = vi.spyOn(globalThis, 'fetch');
    const onProgress = vi.fn();
    const answer = await summaryWorkbenchService.sendMessage(context, message, { spaceId: 'other', onProgress });
    expect(answer.message).toMatchObject({ id: '2', content: 'Here it is' });
    expect(onProgress).toHaveBeenCalledOnce();
    expect(requests.map(({ path }) => path)).toEqual(['agent/chat/stream']);
    expect(requests[0]?.headers.get('X-Space-Id')).toBe('other');
    // The second argument of `fetch` holds the signal, and its abort shows that the connection was
    // given up once the answer had come.
    expect(fetching.mock.lastCall?.[1]?.signal?.aborted).toBe(true);
  });

  it('is asked once more in one piece when the stream breaks off', async () => {
    // The stream ends after a progress event without "done", which counts as broken off. Only the
    // plain path gets a whole turn, so the call can succeed by the second request alone.
    const requests = stubSummary(({ path }) => (path === 'agent/chat' ? envelope(turn()) : streamed(progress)));
    await summaryWorkbenchService.sendMessage(context, message);
    expect(requests.map(({ path }) => path)).toEqual(['agent/chat/stream', 'agent/chat']);
    // Equal bodies mean an equal `request_id`, by which the service can tell that both requests
    // are one message.
    expect(requests[1]?.body).toEqual(requests[0]?.body);
    expect(requests[0]?.body).toMatchObject({ profile: 'summary_workspace', request_id: 'r1', scope_version: 1 });
  });

  // The two rows fail at different points: the error event rejects the stream itself, while the
  // incomplete "done" ends the stream well and fails only when the turn is adapted.
  it.each([
    ['refuses', event('error', { code: 40001, message: 'No source' }), { kind: 'business', message: 'No source' }],
    ['breaks the contract', event('done', { reply: 'Hi' }), { kind: 'protocol' }],
  ])('is not repeated when the stream %s', async (_how, body, expected) => {
    const requests = stubSummary(() => streamed(body));
    await expect(summaryWorkbenchService.sendMessage(context, message)).rejects.toMatchObject(expected);
    expect(requests).toHaveLength(1);
  });
});

// No conversation (`null`) and one without messages both give `undefined`; the full history gives
// its 2 messages.
it.each([
  [null, undefined],
  [history({ state: { ...history().state, current_preview: undefined }, messages: [] }), undefined],
  [history(), 2],
])('a session is there only with something said', async (data, messages) => {
  stubSummary(() => envelope(data));
  const session = await summaryWorkbenchService.loadSession('s1');
  expect(session?.model.messages.length).toBe(messages);
});

it('takes a preview that was saved before as saved', async () => {
  const refusal = { code: 40903, message: 'Saved', data: { recovery_action: 'open_existing_summary', task_id: 77 } };
  const requests = stubSummary(() => Response.json(refusal, { status: 409 }));
  // The preview takes the way it takes in the page: message id 2 is adapted first, and the request
  // below must carry it as a number again.
  const preview = adaptSummaryWorkspaceTurn(turn()).state.currentPreview;
  if (!preview) throw new Error('no preview');
  const options = { idempotencyKey: 'k1' };
  const saved = await summaryWorkbenchService.savePreview(context, preview, { title: 'Launch' }, options);
  expect(saved).toEqual({ task_id: 77 });
  expect(requests[0]?.headers.get('Idempotency-Key')).toBe('k1');
  expect(requests[0]?.body).toEqual({
    session_id: 's1',
    agent_message_id: 2,
    snapshot_version: 1,
    scope_version: 1,
    expected_artifact_version: 1,
    title: 'Launch',
  });
});

describe('the workbench', () => {
  // `direct_team_workflow` is left out here, and `there` expects it to be read as false.
  const capabilities = { enabled: true, contract_version: '2', max_time_range_days: 90 };
  const there = { enabled: true, maxTimeRangeDays: 90, directTeamWorkflow: false };
  const on = () => envelope(capabilities);
  const failing = (status: number) => () => Response.json({}, { status });

  // Each row holds the replies in order, the expected result and the number of requests. A 404
  // settles the matter at once, whereas a 500 or a foreign contract version is asked about a
  // second time.
  it.each([
    ['is there', [on], there, 1],
    ['is switched off', [() => envelope({ ...capabilities, enabled: false })], { enabled: false }, 1],
    ['is unknown to the service', [failing(404)], { enabled: false }, 1],
    ['is there at the second try', [failing(500), on], there, 2],
    ['speaks another version', [() => envelope({ ...capabilities, contract_version: '3' })], { enabled: false }, 2],
    ['cannot be asked', [failing(500)], { enabled: false }, 2],
  ])('%s', async (_how, replies, expected, asked) => {
    // The request is already listed when its reply is chosen, so the first takes index 0 and the
    // second index 1. With a single reply in the row, the second request gets that one again.
    const requests = stubSummary(() => (replies[requests.length - 1] ?? replies[0])?.() ?? on());
    expect(await new SummaryWorkbenchAvailability().resolve('acme')).toEqual(expected);
    expect(requests).toHaveLength(asked);
  });

  it('is asked for once by everybody, and again after a while or a change of space', async () => {
    let now = 0;
    const requests = stubSummary(on);
    const availability = new SummaryWorkbenchAvailability(summaryWorkbenchService, () => now);
    const waiting = availability.resolve('acme');
    expect([await waiting, await availability.resolve('acme')]).toEqual([there, there]);
    expect([availability.peek('acme'), requests.length]).toEqual([there, 1]);
    // The clock is moved by hand: 30 seconds after the first answer it no longer counts.
    now = 30_000;
    expect(availability.peek('acme')).toBeUndefined();
    const overtaken = availability.resolve('acme');
    // The space changes while a request is under way, so the next call doesn't share it and sends
    // its own. With the one from the start that makes 3 requests.
    ZERuv.shared.currentSpaceId = 'blue';
    expect(await Promise.all([overtaken, availability.resolve('acme')])).toEqual([there, there]);
    expect(requests).toHaveLength(3);
    expect(await availability.resolve('')).toEqual({ enabled: false });
  });
});
