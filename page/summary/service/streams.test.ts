/*
 * Checks how a body of server-sent events becomes blocks, how a block becomes a summary event, and
 * what the summary streams and the agent report to their callers. Answers are stubbed, and the
 * requests that the stub notes show which method, path and body were sent. A summary stream fails
 * by rejecting its promise, whereas the agent's stream reports failures through a callback, so the
 * two are asserted differently.
 */
import { afterEach, describe, expect, it, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { agentChat, agentChatStream, decodeAgentStreamHttpError, getAgentChatHistory } from './agentChat';
import { type EventBlock, readEventBlocks } from './eventLines';
import { type SummaryStreamEvent, streamRefineSummary, streamSummary, toStreamEvent } from './streams';
import { envelope, streamed, stubSummary } from './testing/stubSummary';

afterEach(resetApp);

describe('the events of a body', () => {
  // The comment line yields no block, two data lines are joined by a line break, and the last
  // block counts although no empty line closes it. The emoji takes three bytes, so some cuts below
  // fall inside a character.
  const lines = [
    ': hello',
    '',
    'event: delta',
    'data: {"delta":"进展 ✅"}',
    '',
    'data: a',
    'data: b',
    '',
    'data: last',
  ];
  const expected: EventBlock[] = [
    { name: 'delta', data: '{"delta":"进展 ✅"}' },
    { name: '', data: 'a\nb' },
    { name: '', data: 'last' },
  ];

  async function blocksOf(pieces: Uint8Array[]): Promise<EventBlock[]> {
    const blocks: EventBlock[] = [];
    await readEventBlocks(streamed(...pieces).body as ReadableStream<Uint8Array>, (block) => blocks.push(block));
    return blocks;
  }

  it.each(['\n', '\r\n', '\r'])('are the same wherever the body is cut, with line ends %j', async (lineEnd) => {
    const bytes = new TextEncoder().encode(lines.join(lineEnd));
    // One byte at a time also parts each \r from its \n, which must not count as two line ends.
    expect(await blocksOf([...bytes].map((byte) => Uint8Array.of(byte)))).toEqual(expected);
    for (let at = 0; at <= bytes.length; at++) {
      expect(await blocksOf([bytes.slice(0, at), bytes.slice(at)])).toEqual(expected);
    }
  });

  it('end where their reader fails, and the body is given up', async () => {
    const cancel = vi.fn();
    const body = new ReadableStream<Uint8Array>({
      // This body has no end of its own, so reading can stop just through the failing reader.
      pull: (controller) => controller.enqueue(new TextEncoder().encode('data: x\n\n')),
      cancel,
    });
    const reader = vi.fn(() => {
      throw new Error('enough');
    });
    await expect(readEventBlocks(body, reader)).rejects.toThrow('enough');
    expect(reader).toHaveBeenCalledOnce();
    expect(cancel).toHaveBeenCalledOnce();
    expect(body.locked).toBe(false);
  });
});

// A type inside the data wins over the name of the block, and a block without a name counts as a
// message. Text that isn't JSON is kept as a delta.
test.each<[EventBlock, SummaryStreamEvent]>([
  [
    { name: 'delta', data: '{"content":"abc"}' },
    { type: 'delta', content: 'abc' },
  ],
  [{ name: 'delta', data: '{"type":"snapshot"}' }, { type: 'snapshot' }],
  [
    { name: '', data: 'plain text' },
    { type: 'message', delta: 'plain text' },
  ],
  [{ name: '', data: '[DONE]' }, { type: 'done' }],
])('%o is the stream event %o', (block, event) => {
  expect(toStreamEvent(block)).toEqual(event);
});

describe('a summary stream', () => {
  it('hands over its events in order', async () => {
    // The name of the second event is cut between two pieces, so it comes out whole only if the
    // rest is carried over.
    const requests = stubSummary(() => streamed('event: start\ndata: {}\n\nevent: del', 'ta\ndata: {"delta":"a"}\n\n'));
    const types: string[] = [];
    await streamSummary(7, { scope: 'team', onEvent: ({ type }) => types.push(type) });
    expect(types).toEqual(['start', 'delta']);
    expect(requests[0]).toMatchObject({ method: 'GET', path: 'summaries/7/stream?scope=team' });
    expect(requests[0]?.headers.get('accept')).toBe('text/event-stream');
  });

  // The message comes from a JSON body if there is one; an HTML page can't be parsed, so the
  // status makes up the text.
  it.each([
    [Response.json({ message: 'Old version' }, { status: 409 }), { message: 'Old version', status: 409 }],
    [new Response('<html>', { status: 503 }), { message: 'Summary stream failed (503)', status: 503 }],
  ])('fails with the service’s words when it is refused', async (answer, expected) => {
    const requests = stubSummary(() => answer);
    const body = { feedback: 'shorter', base_result_id: 3 };
    await expect(streamRefineSummary(7, body, { onEvent: vi.fn() })).rejects.toMatchObject(expected);
    expect(requests[0]).toMatchObject({ method: 'POST', path: 'summaries/7/refine/stream', body });
  });
});

describe('the agent', () => {
  const request = { session_id: 's1', message: 'Hi', profile: 'summary', request_id: 'r1' } as const;
  const event = (name: string, data: unknown) => `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`;
  const progress = event('progress', { phase: 'retrieve', step: 'Reading' });
  const done = event('done', { reply: 'Done', session_id: 's2' });
  // Expected when a stream ends with neither an answer nor an error of its own, and also when the
  // answer can't be parsed.
  const unfinished = { code: 50_000, message: 'stream closed without done', transient: true };

  // The callbacks write to one list, so a report through the wrong one, or in the wrong order,
  // changes the comparison.
  function talk(answer: () => Response | Promise<Response>) {
    stubSummary(answer);
    const calls: unknown[][] = [];
    const note = (name: string) => (value: unknown) => void calls.push([name, value]);
    const stream = agentChatStream(request, {
      onProgress: note('progress'),
      onDone: note('done'),
      onError: note('error'),
    });
    return { calls, stream };
  }

  it.each<[string, () => Response | Promise<Response>, unknown[][]]>([
    [
      'an answer',
      () => streamed(progress, done),
      [
        ['progress', expect.anything()],
        ['done', { reply: 'Done', session_id: 's2' }],
      ],
    ],
    [
      'its own error',
      () => streamed(event('error', { code: 1, message: 'No' })),
      [['error', { code: 1, message: 'No' }]],
    ],
    [
      'an end without an answer',
      () => streamed(progress),
      [
        ['progress', expect.anything()],
        ['error', unfinished],
      ],
    ],
    ['a garbled answer', () => streamed('event: done\ndata: {oops\n\n'), [['error', unfinished]]],
    [
      'a lost connection',
      () => Promise.reject(new Error('gone')),
      [['error', { code: 50_000, message: 'gone', transient: true }]],
    ],
    [
      'a refused login',
      () => new Response('', { status: 401 }),
      [['error', { code: 401, message: 'Unauthorized', transient: false }]],
    ],
  ])('reports %s once', async (_name, answer, expected) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const { calls } = talk(answer);
    await expect.poll(() => calls).toEqual(expected);
  });

  it('reports nothing after it was closed', async () => {
    let arrive = () => {};
    // The resolver is set as soon as the promise is made, so the test decides when the answer
    // arrives: after the close.
    const answer = new Promise<Response>((resolve) => (arrive = () => resolve(streamed(done))));
    const { calls, stream } = talk(() => answer);
    stream.close();
    arrive();
    // Gives the pending promises time to run; without it the list would be empty in any case.
    await new Promise((resolve) => setTimeout(resolve, 5));
    expect(calls).toEqual([]);
  });

  // A code in the body wins over the status and keeps its type, text or number. Without a usable
  // message the status is named. In the last row the error is transient with an http_status of
  // 502, though the code stays the outer 400.
  it.each([
    [503, 'busy', { code: 503, message: 'HTTP 503', transient: true }],
    [404, '{}', { code: 404, message: 'HTTP 404', transient: true }],
    [400, '{"error":{"code":"40902","message":"Wait"}}', { code: '40902', message: 'Wait', transient: true }],
    [400, '{"code":40001,"message":"Lost"}', { code: 40_001, message: 'Lost', transient: false }],
    [400, '{"error":{"http_status":502},"message":"Down"}', { code: 400, message: 'Down', transient: true }],
  ])('is refused with status %i and %s', (status, body, error) => {
    expect(decodeAgentStreamHttpError(status, body)).toEqual(error);
  });

  it('answers in one piece, and an empty answer is none', async () => {
    // Read anew at each request, so reassigning it changes the next answer.
    let answer = envelope({ reply: 'Done', session_id: 's2' });
    stubSummary(() => answer);
    expect(await agentChat(request)).toMatchObject({ reply: 'Done', session_id: 's2' });
    answer = envelope({ reply: '' });
    await expect(agentChat(request)).rejects.toThrow('agent chat failed');
    answer = envelope(null);
    // A null history is turned into an empty one under the session that was asked for.
    expect(await getAgentChatHistory('s1')).toEqual({ session_id: 's1', messages: [] });
    // None of these answers may be taken for a lost login.
    expect(ZERuv.apiClient.logoutCallback).not.toHaveBeenCalled();
  });
});
