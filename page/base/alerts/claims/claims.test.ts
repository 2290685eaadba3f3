// @vitest-environment node
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { ClaimStore, ClaimStoreOptions } from './claimRules';
import { SingleAlertCoordinator } from './coordinator';
import { IndexedDbAlertClaimStore } from './databaseStore';
import { InMemoryAlertClaimStore } from './memoryStore';
import { ResilientAlertClaimStore } from './resilientStore';

/**
 * Both fields go into the claim key. Without an account or a message id, runOnce answers false
 * before it asks the store.
 */
const MESSAGE = { accountId: 'ann', messageId: '1' };

// The database store reads IDBKeyRange as a global when it deletes expired records, and Node has
// none of its own.
beforeEach(() => void vi.stubGlobal('IDBKeyRange', IDBKeyRange));

// Each row gives both tests a way to build their store. A new IDBFactory for each store keeps one
// test's claims out of the next.
describe.each<[string, (options?: ClaimStoreOptions) => ClaimStore]>([
  ['memory', (options) => new InMemoryAlertClaimStore(options)],
  ['the database', (options) => new IndexedDbAlertClaimStore(new IDBFactory(), options)],
])('claims in %s', (_name, createStore) => {
  test('are shared while pending, committed once when ready, and forgotten when they expire', async () => {
    const store = createStore({ ttlMs: 1000 });
    expect(await store.commit('a', 0)).toBe(false);
    await store.prepare('a', 500, 0);
    // The second caller asks for 700 but gets the 500 of the first, so a window that comes late
    // joins the wait already under way.
    expect(await store.prepare('a', 700, 200)).toEqual({ state: 'pending', readyAt: 500 });
    // One millisecond early is refused, the first commit at 500 wins, and the second at the same
    // time finds the claim taken.
    expect(await Promise.all([499, 500, 500].map((now) => store.commit('a', now)))).toEqual([false, true, false]);
    // Committed at 500 with 1000 ms to live, the claim still stands at 1499 and is gone at 1500.
    expect(await store.suppress('a', 1499)).toBe(false);

    expect(await store.prepare('a', 1500, 1500)).toMatchObject({ state: 'pending' });
    // The order counts: suppression takes the new claim first, so a commit that is otherwise due
    // comes too late.
    expect([await store.suppress('a', 1500), await store.commit('a', 1500)]).toEqual([true, false]);
  });

  test('make room at the cost of the earliest expiry, never of the new claim', async () => {
    const store = createStore({ maxRecords: 2 });
    await store.suppress('late', 30);
    await store.suppress('early', 20);
    // This new claim expires before both others. Were it not spared, it would drop itself, so
    // 'early' has to go instead.
    await store.suppress('earliest', 10);
    const stateOf = async (key: string) => (await store.prepare(key, 40, 40)).state;
    // 'early' is asked last because preparing a forgotten key adds a record, which would push out
    // another before its state was read.
    expect([await stateOf('earliest'), await stateOf('late'), await stateOf('early')]).toEqual([
      'suppressed',
      'suppressed',
      'pending',
    ]);
  });
});

/** Windows that share a database and a channel. */
function openWindows(count: number, settlementMs: number) {
  // One factory and one channel name are what make these coordinators windows of the same browser.
  // The random name keeps other tests' announcements away.
  const database = new IDBFactory();
  const name = crypto.randomUUID();
  return Array.from({ length: count }, () => {
    const claimStore = new IndexedDbAlertClaimStore(database);
    const coordinator = new SingleAlertCoordinator({ claimStore, settlementMs, channel: new BroadcastChannel(name) });
    onTestFinished(() => coordinator.close());
    return coordinator;
  });
}

test('of several windows exactly one alerts, and one that no longer wants to leaves it to the others', async () => {
  const alert = vi.fn(async () => {});
  const results = await Promise.all(
    openWindows(4, 20).map((each, index) =>
      each.runOnce({ ...MESSAGE, alert, isStillEligible: async () => index > 0 }),
    ),
  );
  // Window 0 waits like the rest but drops out just before the commit, leaving the claim pending.
  // Of the other three, one commit wins.
  expect([results[0], results.filter(Boolean).length, alert.mock.calls.length]).toEqual([false, 1, 1]);
});

test('a window without sound goes last, and alerts when no other does', async () => {
  const alert = vi.fn(async () => {});
  const run = (window: SingleAlertCoordinator, headStartMs: number, messageId = '1') =>
    window.runOnce({ ...MESSAGE, messageId, headStartMs, alert });
  const [mute, clicked] = openWindows(2, 20) as [SingleAlertCoordinator, SingleAlertCoordinator];
  const results = await Promise.all([run(mute, 100), run(clicked, 0)]);
  // For message 1 the clicked window commits after about 20 ms, while the mute one would wait 120.
  // Message 2 has no rival, so the mute window waits its time out and alerts, which makes two
  // alerts in all.
  expect([results, await run(mute, 100, '2'), alert.mock.calls.length]).toEqual([[false, true], true, 2]);
});

test('a message that comes into view in one window ends the wait of all, without an alert', async () => {
  const alert = vi.fn(async () => {});
  const watchers = new Set<() => void>();
  let inView = false;
  // With a settlement of an hour, the runs can end within the test only if something wakes them.
  const runs = openWindows(2, 3_600_000).map((each, index) =>
    each.runOnce({
      ...MESSAGE,
      alert,
      // Only window 0 sees the message. Window 1 has to learn of it from the announcement on the
      // channel.
      shouldSuppress: async () => inView && index === 0,
      subscribeSuppressionChanges(onChange) {
        watchers.add(onChange);
        return () => watchers.delete(onChange);
      },
    }),
  );
  // Windows subscribe only after their claim is prepared, so a change fired earlier would reach
  // nobody.
  await vi.waitFor(() => expect(watchers.size).toBe(2));
  inView = true;
  for (const onChange of watchers) onChange();
  expect([await Promise.all(runs), alert.mock.calls.length, watchers.size]).toEqual([[false, false], 0, 0]);
});

test('a database that breaks at the commit costs no alert, and brings no second one', async () => {
  const primary = new InMemoryAlertClaimStore();
  // Only the first commit fails. The pending claim stays behind in the primary store.
  vi.spyOn(primary, 'commit').mockRejectedValueOnce(new Error('disk full'));
  const claimStore = new ResilientAlertClaimStore(primary, new InMemoryAlertClaimStore());
  const coordinator = new SingleAlertCoordinator({ claimStore, settlementMs: 0 });
  const run = () => coordinator.runOnce({ ...MESSAGE, alert: async () => {} });
  // The first run moves its key to the fallback and commits there. The second must ask the
  // fallback too, since the primary still holds the claim as pending and would allow another
  // alert.
  expect([await run(), await run()]).toEqual([true, false]);
});

test('a window that has drawn the message late, and unannounced, speaks up before the others commit', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const alert = vi.fn(async () => {});
  const claimStore = new InMemoryAlertClaimStore();
  const drawnAt = Date.now() + 300;
  // The answer takes 10 ms and turns true once 300 ms have passed, but no change is reported, so
  // only a check made after the wait can find it.
  const askShell = () => new Promise<boolean>((answer) => setTimeout(() => answer(Date.now() > drawnAt), 10));
  const runs = [async () => false, askShell].map((shouldSuppress) =>
    new SingleAlertCoordinator({ claimStore }).runOnce({
      ...MESSAGE,
      alert,
      shouldSuppress,
      // Though it never calls back, having a subscription earns each window the 50 ms of grace.
      // The second window suppresses at 510, and the first, which would otherwise commit at 500,
      // finds that out at 550.
      subscribeSuppressionChanges: () => () => {},
    }),
  );
  await vi.advanceTimersByTimeAsync(1000);
  expect(await Promise.all(runs)).toEqual([false, false]);
});
