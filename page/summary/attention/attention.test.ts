import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { SafeStorage } from '@/framework/session/safeStorage';
import { resetApp } from '@/framework/testing/testApp';
import { AttentionLeader } from './AttentionLeader';
import { AttentionPoll } from './AttentionPoll';
import {
  clearSummaryAttentionBadge,
  getSummaryAttentionBadge,
  commitSummaryAttentionBadge as own,
  acceptRemoteAttentionCount as remote,
} from './badge';

const now = 1_000_000;
const LEASE_KEY = 'zuno:summary-attention-leader:abc123';

beforeEach(() => {
  vi.useFakeTimers({ now });
});
afterEach(() => {
  clearSummaryAttentionBadge();
  resetApp();
});

describe('the badge shows', () => {
  it.each([
    ['the latest sample, whatever the order of the answers', 2, () => [own(2, now), own(7, now - 5000)]],
    ['an own sample of the same moment', 3, () => [own(2, now), own(3, now)]],
    ['no other window’s sample of the same moment', 2, () => [own(2, now), remote(3, now)]],
    ['another window’s newer sample', 3, () => [own(2, now - 1), remote(3, now)]],
    ['no sample from the future', 2, () => [own(2, now), remote(3, now + 1001)]],
    ['an own sample after one from a clock that was set back', 3, () => [own(2, now + 60_000), own(3, now)]],
    ['another window’s after such a one', 3, () => [own(2, now + 60_000), remote(3, now)]],
    ['whole numbers', 2, () => [own(2.7, now)]],
    ['nothing below 0', 0, () => [own(-3, now)]],
    ['nothing for what is no number', 0, () => [own(2, now - 1), own(Number.NaN, now)]],
    [
      'the first sample of the next space, however old',
      1,
      () => [own(2, now), clearSummaryAttentionBadge(), own(1, 5)],
    ],
  ])('%s', (_, count, steps) => {
    steps();
    expect(getSummaryAttentionBadge()).toBe(count);
  });
});

describe('the windows of a login', () => {
  function openWindow(storage?: SafeStorage) {
    const state = { isVisible: true, leads: false };
    const onChange = (leads: boolean) => {
      state.leads = leads;
    };
    const leader = new AttentionLeader({ scopeId: 'abc123', isVisible: () => state.isVisible, onChange, storage });
    leader.start();
    onTestFinished(() => leader.stop());
    return state;
  }

  it('have one leader, and another within a heartbeat when it hides', () => {
    const [first, second] = [openWindow(), openWindow()];
    vi.advanceTimersByTime(60_000);
    expect([first.leads, second.leads]).toEqual([true, false]);

    first.isVisible = false;
    vi.advanceTimersByTime(2 * 3000);
    expect([first.leads, second.leads]).toEqual([false, true]);
  });

  it.each([
    ['that has vanished', now, 9000],
    ['whose clock was wrong', now + 3001, 0],
  ])('replace a leader %s', (_, ts, afterMs) => {
    localStorage.setItem(LEASE_KEY, JSON.stringify({ id: 'another', ts }));
    const window = openWindow();
    expect(window.leads).toBe(afterMs === 0);
    vi.advanceTimersByTime(afterMs);
    expect(window.leads).toBe(true);
  });

  it('each lead themselves where nothing can be stored', () => {
    const blocked = { getItem: () => null, setItem: () => false, removeItem() {}, keys: () => [] };
    expect([openWindow(blocked), openWindow(blocked)].map(({ leads }) => leads)).toEqual([true, true]);
  });
});

it('polls less often while nothing changes or the service fails', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  const answers = [2, 2, 2, 2, 2, 2, 2, 3];
  const times: number[] = [];
  const poll = new AttentionPoll(async () => {
    times.push((Date.now() - now) / 1000);
    const count = answers[times.length - 1];
    if (count === undefined) throw new Error('unavailable');
    return count;
  });
  poll.start();
  await vi.advanceTimersByTimeAsync(260_000);
  poll.stop();
  await vi.advanceTimersByTimeAsync(100_000);
  const pauses = times.map((time, index) => time - (times[index - 1] ?? 0));
  expect(pauses).toEqual([15, 15, 15, 15, 30, 30, 30, 60, 15, 30]);
});
