// @vitest-environment node
import { setImmediate as settle } from 'node:timers/promises';
import { describe, expect, it, vi } from 'vitest';
import { buildThreadChannelId } from '../channelIds';
import { ImClient } from '../ImClient';
import { Channel, type ChannelInfo, type Subscriber } from '../records';
import {
  deleteImChannelInfo,
  fetchImChannelInfo,
  getImChannelInfo,
  getImChannelInfoRevision,
  getPendingImChannelInfoFetch,
  getPendingImChannelInfoFetches,
  isChannelInfoFetchResultCurrent,
  notifyImChannelInfoListeners,
  setImChannelInfoCache,
  trackChannelInfoFetchPromise,
} from './channelInfo';
import { GroupStatusNormal, isConversationDisbanded, syncGroupDisbandState } from './groupDisband';
import {
  getImChannelSubscribers,
  LOCALLY_REMOVED_SUBSCRIBER_TTL_MS,
  markImChannelSubscribersLocallyRemoved,
  notifyImSubscriberChangeListeners,
  setImChannelSubscribersCache,
  syncImChannelSubscribers,
} from './subscribers';
import { watchImSender } from './watch';

const group = new Channel('cached', 2);
/**
 * The id becomes `cached____t1`, from which `owningGroupOf` finds `group` again.
 */
const thread = new Channel(buildThreadChannelId('cached', 't1'), 5);
const infoOf = (channel: Channel): ChannelInfo => ({ channel, title: 'Title', orgData: { status: GroupStatusNormal } });
const member = (uid: string, isDeleted = false): Subscriber => ({ uid, name: uid, isDeleted });

/** A callback whose answers the test gives one by one. */
function heldAnswers<T>() {
  // The calls stand in the order in which they were made, so `calls[0]` answers the first request.
  const calls: { resolve(value: T): void; reject(error: Error): void }[] = [];
  return { calls, callback: () => new Promise<T>((resolve, reject) => calls.push({ resolve, reject })) };
}

describe('channel information', () => {
  it('is stored under the channel that was asked for', async () => {
    const im = new ImClient();
    // An `s`, 32 hex digits and an underscore make a space prefix; the answer below comes under
    // the bare id.
    const prefixed = new Channel(`s${'a'.repeat(32)}_bo`, 1);
    im.config.provider.channelInfoCallback = async () => infoOf(new Channel('bo', 1));
    await fetchImChannelInfo(im, prefixed);
    // Compared by identity: the asker's own channel object replaces the one in the answer.
    expect(getImChannelInfo(im, prefixed)?.channel).toBe(prefixed);
  });

  it('lists fetches until they settle, and falls back to the cache when one brings nothing', async () => {
    const im = new ImClient();
    const { calls, callback } = heldAnswers<undefined>();
    im.config.provider.channelInfoCallback = callback;
    setImChannelInfoCache(im, infoOf(group));
    // Two requests go out, as a fetch doesn't join a pending one. The first promise may be dropped
    // although it rejects, because the tracking handles its rejection.
    const [, second] = [fetchImChannelInfo(im, group), fetchImChannelInfo(im, group)];
    const allSettled = vi.fn();
    // This waits for the two fetches pending now, so the failure of the first alone must not
    // settle it.
    void getPendingImChannelInfoFetch(im, group)?.then(allSettled);
    calls[0]?.reject(new Error('offline'));
    // One turn of the event loop lets the promise chains run to their end.
    await settle();
    expect(getPendingImChannelInfoFetches(im, group)).toEqual([second]);
    expect(allSettled).not.toHaveBeenCalled();
    calls[1]?.resolve(undefined);
    await settle();
    expect(await second).toEqual(infoOf(group));
    // With the last fetch the key itself goes, so the answer is `undefined` and not an empty list.
    expect([allSettled.mock.calls.length, getPendingImChannelInfoFetch(im, group)]).toEqual([1, undefined]);
  });

  it('raises the revision with every write, by which a fetch knows that it is stale', () => {
    const im = new ImClient();
    const isCurrent = () => getImChannelInfoRevision(im, group) === 0;
    // The guard belongs to the promise and still answers after the promise has settled and left
    // the pending list.
    const fetch = trackChannelInfoFetchPromise(im.channelManager, group, Promise.resolve(), isCurrent);
    expect(isChannelInfoFetchResultCurrent(fetch)).toBe(true);
    // The group must be cached, or the next call would fetch it instead of marking it as
    // disbanded.
    setImChannelInfoCache(im, infoOf(group));
    syncGroupDisbandState(im, group);
    // The thread ends with its group, while a person with the same id belongs to no group.
    expect([thread, new Channel('cached', 1)].map((one) => isConversationDisbanded(im, one))).toEqual([true, false]);
    deleteImChannelInfo(im, group);
    // The cache write makes 1, the disbanding 2 and 3 as it writes and notifies, and the deletion
    // 4.
    expect([getImChannelInfoRevision(im, group), isChannelInfoFetchResultCurrent(fetch)]).toEqual([4, false]);
  });
});

describe('members', () => {
  it('are synced once more for all who ask during a sync, even a failing one', async () => {
    const im = new ImClient();
    const { calls, callback } = heldAnswers<Subscriber[]>();
    im.config.provider.syncSubscribersCallback = callback;
    // The first call starts a run at once; the other two come during it and share the one after
    // it.
    const syncs = Promise.allSettled([1, 2, 3].map(() => syncImChannelSubscribers(im, group)));
    expect(calls).toHaveLength(1);
    calls[0]?.reject(new Error('offline'));
    // The second request is made only after the first has failed, so `calls[1]` doesn't exist
    // before this.
    await settle();
    calls[1]?.resolve([member('owner'), member('gone', true), member('added')]);
    expect((await syncs).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
    expect(getImChannelSubscribers(im, group).map(({ uid }) => uid)).toEqual(['owner', 'added']);
  });

  it('stay hidden for 30 s after a removal here', () => {
    // The fake timers also move `Date.now()`, by which the hiding expires.
    vi.useFakeTimers();
    const im = new ImClient();
    const members = [member('ann'), member('bo')];
    setImChannelSubscribersCache(im, group, members);
    // The empty uid is skipped. The marks are kept by channel for the whole module, not by client.
    markImChannelSubscribersLocallyRemoved(group, ['bo', '']);
    vi.advanceTimersByTime(LOCALLY_REMOVED_SUBSCRIBER_TTL_MS - 1);
    expect(getImChannelSubscribers(im, group)).toEqual([member('ann')]);
    // At exactly 30,000 ms the mark has expired, since the comparison is `until <= Date.now()`.
    vi.advanceTimersByTime(1);
    // With nobody hidden the cached array itself comes back, not a copy.
    expect(getImChannelSubscribers(im, group)).toBe(members);
  });
});

it("tells a row of its own sender and of its group's members, until it stops listening", () => {
  const im = new ImClient();
  const listener = vi.fn();
  const changeEverything = () => {
    for (const uid of ['bo', 'chen']) notifyImChannelInfoListeners(im, infoOf(new Channel(uid, 1)));
    for (const channel of [group, new Channel('other', 2)]) notifyImSubscriberChangeListeners(im, channel);
  };
  // The members watched are those of the thread's group, because a thread has no list of its own.
  const stop = watchImSender(im, thread, 'bo', listener);
  changeEverything();
  stop();
  changeEverything();
  // Of the four notices in a round, the one for `bo` and the one for `group` count; the round
  // after `stop` adds none.
  expect(listener).toHaveBeenCalledTimes(2);
});
