/*
 * Runs `QuickMuteStore` against a `fetch` that records each request and leaves it pending until
 * the test answers it, so that a test decides when and in which order answers arrive. The clock
 * and the timers are fake, which makes an expiry hours away reachable at once. Each test starts
 * with a new store and an empty list of requests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectApp, resetApp } from '@/framework/testing/testApp';
import type { PauseRecord } from './quickMuteState';
import { QuickMuteStore } from './quickMuteStore';
import { defaultQuickMuteTime } from './quickMuteTime';

const HOUR = 3_600_000;
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString();

let store: QuickMuteStore;
let requests: { method?: string; body: unknown; answer(record: PauseRecord, status?: number): Promise<unknown> }[];

beforeEach(() => {
  vi.useFakeTimers();
  requests = [];
  connectApp('http://service.test/v1/');
  vi.stubGlobal(
    'fetch',
    (_url: string, { method, body }: RequestInit) =>
      new Promise((resolve) => {
        const answer = (record: PauseRecord, status = 200) => {
          resolve(Response.json(record, { status }));
          // Advancing by nothing still lets pending promise callbacks run, so the store has dealt
          // with the answer once this resolves.
          return vi.advanceTimersByTimeAsync(0);
        };
        requests.push({ method, body: body && JSON.parse(String(body)), answer });
      }),
  );
  store = new QuickMuteStore();
});

afterEach(() => {
  // Clears a pending expiry timer while the fake timers are still in place.
  store.reset();
  resetApp();
  vi.useRealTimers();
});

test('readers share one request, whose failure gives the state held so far and has the next one ask again', async () => {
  const states = Promise.all([store.getState(), store.getState()]);
  await requests[0]?.answer({}, 500);
  expect((await states).map(({ active }) => active)).toEqual([false, false]);

  const next = store.getState();
  await requests[1]?.answer({ paused: true, revision: 1 });
  expect((await next).active).toBe(true);
  // A pause without an end counts as manual and stays in force, so this read is answered from
  // memory.
  await store.getState();
  expect(requests).toHaveLength(2);
});

test('only the newest change is applied, and a pause that ends in the past is never sent', async () => {
  await expect(store.setMute({ duration: 'custom', endAt: Date.now() })).rejects.toThrow('A future notification');
  void store.setMute({ duration: '30m' });
  void store.resume();
  expect(requests).toMatchObject([{ method: 'PUT', body: { duration: '30m' } }, { method: 'DELETE' }]);
  // `resume` has raised the store's version since the PUT was sent, so this answer is ignored and
  // the revision stays 0.
  await requests[0]?.answer({ paused: true, revision: 1 });
  expect(store.getSnapshot()).toMatchObject({ active: false, revision: 0 });
});

// Revision 3 is not newer and 4 is the next in line. 5 shows that 4 was missed, so it is applied
// and the state fetched as well. A revision given as text can't be read, which leaves only the
// fetch.
test.each([
  [{ revision: 3, paused: true }, false, 0],
  [{ revision: 4, paused: true }, true, 0],
  [{ revision: 5, paused: true }, true, 1],
  [{ revision: '4' }, false, 1],
])('at revision 3 the pushed %o is applied: %s, with %i refreshes', (param, applied, refreshes) => {
  store.applyRemoteCMD({ revision: 3, paused: false });
  expect([store.applyRemoteCMD(param), store.getSnapshot().active]).toEqual([applied, applied]);
  expect(requests).toHaveLength(refreshes);
});

test('a timed pause ends by the service’s clock, also when the service can’t be reached then', async () => {
  // This device is five hours fast: by its own clock the pause would be over already.
  store.applyRemoteCMD({ revision: 1, paused: true, server_time: inHours(-5), paused_until: inHours(-2) });
  // By the service's clock the end is -2 - (-5) = 3 hours away, and one millisecond earlier the
  // pause must still hold.
  await vi.advanceTimersByTimeAsync(3 * HOUR - 1);
  expect([store.getSnapshot().active, requests.length]).toEqual([true, 0]);

  await vi.advanceTimersByTimeAsync(1);
  await requests[0]?.answer({}, 503);
  expect(store.getSnapshot()).toMatchObject({ active: false, endAt: undefined });
  // After ending the pause by itself, the store asks the service once more five seconds later.
  await vi.advanceTimersByTimeAsync(5000);
  expect(requests).toHaveLength(2);
});

test('each user has a scope of their own, and gets no answer that was meant for the one before', async () => {
  localStorage.setItem('zuno.quickMute.scope.bo', 'sound');
  store.setUserId('ann');
  store.setScope('sound');
  void store.refresh();
  // The stored `sound` has no version mark beside it, so it is discarded for the default.
  expect(store.setUserId('bo').scope).toBe('sound-and-popup');
  await requests[0]?.answer({ paused: true, revision: 7 });
  expect(store.getSnapshot().active).toBe(false);
  expect(store.setUserId('ann').scope).toBe('sound');

  // Another window of hers, which can't tell which of the two will alert.
  localStorage.setItem('zuno.quickMute.scope.ann', 'sound-and-popup');
  // Browsers send this event only to the other windows, so the test has to dispatch it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: 'zuno.quickMute.scope.ann' }));
  expect(store.getSnapshot().scope).toBe('sound-and-popup');
});

test('the proposed end is tomorrow at nine', () => {
  // Month 11 is December, and its day 32 rolls over into January of the next year.
  expect(defaultQuickMuteTime(new Date(2026, 11, 31, 23, 30))).toBe('2027-01-01T09:00');
});
