/*
 * Tests the tracker through its public methods, with a runtime that records each batch instead of
 * sending it. `runningTracker` yields an enabled tracker on fake time, so that flushes, retries
 * and page durations come at exact moments. The first test uses the default runtime check instead
 * and shows that nothing happens.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { type EventRecord, sanitizeProps } from './eventRecord';
import { ZozImpl } from './zoz';

function runningTracker({ ok = true } = {}) {
  // The clock has to be replaced before `setEnabled`, which starts the flush interval.
  vi.useFakeTimers();
  const sent: { events: EventRecord[]; init: RequestInit }[] = [];
  const tracker = new ZozImpl({
    isSupportedRuntime: () => true,
    // Never settles, so no collector is installed that could add records of its own.
    loadCollectors: () => new Promise(() => {}),
    fetch: async (_, init) => {
      sent.push({ events: JSON.parse(String(init.body)).events, init });
      return { ok };
    },
  });
  const life = new AbortController();
  // Removes the window listeners and the interval, which would otherwise react to the `pagehide`
  // of a later test.
  onTestFinished(() => life.abort());
  tracker.init(life.signal);
  tracker.setEnabled(true);
  return { tracker, sent, names: () => sent.map(({ events }) => events.map((event) => event.event_name)) };
}

it('stays off in this client, whatever the service asks for', () => {
  const fetch = vi.fn();
  const tracker = new ZozImpl({ fetch });
  tracker.setEnabled(true);
  tracker.track('message_sent');
  tracker.pageView('/');
  tracker.flush();
  expect(tracker.getStats()).toEqual({ enabled: false, queued: 0, dropped: 0 });
  expect(fetch).not.toHaveBeenCalled();
  // The device id is written with the first record, so empty storage proves that none was made.
  expect(localStorage.length).toBe(0);
});

it.each([
  [
    { object_id: 42, kind: 'group', none: null },
    { object_id: '42', props: { kind: 'group', none: null } },
  ],
  [{ object_id: '', searchKeyword: 'a', ContentType: 1, nested: {}, mixed: [1, 'a'], empty: [] }, {}],
  [{ ids: Array(250).fill(1) }, { props: { ids: Array(200).fill(1) } }],
])('keeps only flat, harmless properties (%#)', (given, kept) => {
  expect(sanitizeProps(given)).toEqual(kept);
});

describe('a running tracker', () => {
  it('reports the launch once there is a token, and sends by the timer or at twenty records', async () => {
    const { tracker, sent, names } = runningTracker();
    tracker.track('before');
    tracker.setTokenProvider(() => 't0k');
    // Setting the provider reports nothing by itself. This call finds the token and puts the
    // launch ahead of its own record, hence the order expected below.
    tracker.track('after');
    await vi.advanceTimersByTimeAsync(5000);
    expect(names()).toEqual([['before', 'app_launched', 'after']]);
    expect(sent[0]?.init).toMatchObject({ credentials: 'omit', headers: { token: 't0k' } });

    for (let count = 0; count < 21; count++) tracker.track('many');
    // No time has passed: the twentieth record sends the batch at once, and the twenty-first
    // waits.
    expect(sent[1]?.events).toHaveLength(20);
  });

  it('times each page and sends the rest when the page is left', () => {
    const { tracker, sent, names } = runningTracker();
    tracker.pageView('/');
    // Repeating the current page adds no second `page_view`.
    tracker.pageView('/');
    vi.advanceTimersByTime(700);
    tracker.pageView('/contacts');
    window.dispatchEvent(new Event('pagehide'));
    expect(names()).toEqual([
      ['page_view', 'page_leave'],
      ['page_view', 'page_leave'],
    ]);
    expect(sent[0]?.events[1]).toMatchObject({ page_id: '/', props: { duration_ms: 700 } });
    expect(sent.map(({ init }) => init.keepalive)).toEqual([false, true]);
  });

  it('gives a batch up after three retries, and retries nothing once disabled', async () => {
    const { tracker, sent } = runningTracker({ ok: false });
    tracker.track('lost');
    tracker.flush();
    // The waits before the three retries; with the first attempt that makes four requests.
    await vi.advanceTimersByTimeAsync(500 + 1000 + 2000);
    expect([sent.length, tracker.getStats().dropped]).toEqual([4, 1]);

    tracker.track('cancelled');
    tracker.flush();
    await vi.advanceTimersByTimeAsync(100);
    tracker.setEnabled(false);
    await vi.advanceTimersByTimeAsync(10_000);
    // One more request for the second event, and no retry. Discarding does not count as dropping,
    // so `dropped` stays 1.
    expect([sent.length, tracker.getStats().dropped]).toEqual([5, 1]);
  });
});
