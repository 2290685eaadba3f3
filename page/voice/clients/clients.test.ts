/*
 * Checks the voice clients against a stubbed `fetch`, a spied API client and a faked clock, so
 * that minutes of caching and backing off pass at once. The local server's tests look at which
 * addresses are asked and when, the context test counts requests, and the feedback test looks at
 * uploads and their abort signals. Each test makes its own service instead of using the shared
 * one, so nothing remembered passes from one to the next.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { LocalModelService } from './localModelService';
import type { Utterance } from './utterance';
import { VoiceFeedback } from './voiceFeedback';
import { VoiceService } from './voiceService';

const utterance: Utterance = { audio: new Blob(['hum'], { type: 'audio/mp4' }), mode: 'append_only', channelType: 0 };
const fetch = vi.fn<(address: string, request: RequestInit) => Promise<Response>>();
/**
 * Empties the record as it reads it, so each call reports only the requests since the one before.
 */
const calls = () => fetch.mock.calls.splice(0).map(([address]) => new URL(address).pathname);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', fetch.mockReset());
});

function localServer() {
  const local = new LocalModelService();
  local.updateConfig({ enabled: true, endpoint: 'http://near/v1/' });
  return local;
}

it('shares a probe, and asks an absent server ever more seldom', async () => {
  const local = localServer();
  const askedAt: number[] = [];
  const start = Date.now();
  fetch.mockImplementation(async () => {
    askedAt.push((Date.now() - start) / 1000);
    throw new TypeError('Failed to fetch');
  });
  for (let second = 0; second < 200; second++) {
    // Two probes at once must lead to a single request, or each time would appear twice in
    // `askedAt`.
    await Promise.all([local.probe(), local.probe()]);
    vi.advanceTimersByTime(1000);
  }
  // The gaps are 5, 10, 20 and 40 seconds; the next doubling would give 80 but is capped at 60.
  expect(askedAt).toEqual([0, 5, 15, 35, 75, 135, 195]);
});

it('ignores the answer to a probe of the server before', async () => {
  const local = localServer();
  fetch.mockResolvedValueOnce(new Response(null, { status: 500 })).mockRejectedValue(new TypeError());
  // The 500 counts as reachable, but it is written to the record that `updateConfig` has replaced.
  // Both probes then read the new record, so both give false.
  const early = local.probe();
  local.updateConfig({ probeUrl: 'http://other/' });
  expect([await early, await local.probe()]).toEqual([false, false]);
});

const TRANSCRIBE = '/v1/voice/transcribe';

// A 200 with a bad inner status leaves the server available, so no new probe is needed. Unreadable
// JSON or a 502 makes its state unknown and brings a probe first. A 405 rules it out for 300
// seconds, so nothing is asked.
it.each([
  [200, '{"status":200,"text":"hi"}', { text: 'hi', m: 'local' }, [TRANSCRIBE]],
  [200, '{"status":500,"text":"hi"}', undefined, [TRANSCRIBE]],
  [200, 'no JSON', undefined, ['/', TRANSCRIBE]],
  [502, '', undefined, ['/', TRANSCRIBE]],
  [405, '', undefined, []],
])('after %i %s the local server gives %j and is next asked for %j', async (status, body, result, next) => {
  const local = localServer();
  fetch.mockImplementation(async () => new Response(body, { status }));
  expect(await local.transcribe(utterance)).toEqual(result);
  calls();
  await local.transcribe(utterance);
  expect(calls()).toEqual(next);
  vi.advanceTimersByTime(300_000);
  await local.transcribe(utterance);
  expect(calls()).toEqual(['/', TRANSCRIBE]);
});

it('keeps a space’s context for five minutes, but neither a failure nor what was asked before a clearing', async () => {
  const service = new VoiceService();
  const get = vi.spyOn(ZERuv.apiClient, 'get').mockRejectedValueOnce(new Error()).mockResolvedValue({});
  await service.getVoiceContext('a').catch(() => {});
  // Asked before the clearing and answered after it, so its answer must not be kept.
  const overtaken = service.getVoiceContext('a');
  service.clearVoiceContextCache('a');
  await overtaken;
  await Promise.all([service.getVoiceContext('a'), service.getVoiceContext('a')]);
  vi.advanceTimersByTime(299_000);
  await service.getVoiceContext('a');
  // One request failed, one was overtaken, and one was shared by the two parallel calls; the call
  // at 299 seconds came from the cache.
  expect(get).toHaveBeenCalledTimes(3);
  vi.advanceTimersByTime(1000);
  await service.getVoiceContext('a');
  expect(get).toHaveBeenCalledTimes(4);
});

it('uploads a local result at once, and pairs no message with a dictation of long ago or of another space', () => {
  const feedback = new VoiceFeedback();
  const dictate = () =>
    feedback.onTranscribeResult({
      utteranceId: 'u',
      modelText: 'hi',
      scene: 'chat',
      source: 'local',
      model: 'm',
      utterance,
    });
  fetch.mockRejectedValue(new TypeError());
  feedback.enable('http://maker/feedback//');
  dictate();
  feedback.submitAll('hi!');
  feedback.submitAll('and more');
  expect(calls()).toEqual(['/feedback/local', '/feedback/final']);

  // 121 seconds exceed the limit of 120, so this dictation is dropped before the message is paired
  // with it.
  dictate();
  vi.advanceTimersByTime(121_000);
  feedback.submitAll('hours later');
  dictate();
  feedback.disable();
  dictate();
  feedback.submitAll('elsewhere');
  // Two entries also prove that nothing was sent after `disable`: they are the local uploads of
  // the two dictations before it, both cut off by its abort.
  expect(fetch.mock.calls.map(([, { signal }]) => signal?.aborted)).toEqual([true, true]);
});
