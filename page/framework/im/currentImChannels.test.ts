// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { Channel, type ChannelInfo, type Subscriber } from '@/imClient/records';
import {
  addCurrentImSubscriberChangeListener,
  clearCurrentImChannelSubscribersLocallyRemoved,
  deleteCurrentImChannelInfo,
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getCurrentImChannelLocallyRemovedSubscriberUids,
  getCurrentImChannelSubscriberOfMe,
  getCurrentImChannelSubscribers,
  getCurrentImChannelSubscribersCacheRaw,
  getPendingCurrentImChannelInfoFetches,
  markCurrentImChannelSubscribersLocallyRemoved,
  notifyCurrentImSubscriberChangeListeners,
  setCurrentImChannelSubscribersCache,
} from './currentImChannels';
import { currentImRuntime, replaceImRuntime } from './currentImRuntime';

const group = new Channel('facades', 2);

// The tests share one channel, so each needs a client whose cache holds nothing of the test
// before.
afterEach(() => replaceImRuntime());

it("fetches and forgets a channel's information in the page's client", async () => {
  const info: ChannelInfo = { channel: group, title: 'Print', orgData: {} };
  // Stands in for the request that would load the information.
  currentImRuntime().config.provider.channelInfoCallback = async () => info;

  // Not awaited yet, so that the fetch can be seen while it is pending.
  const fetched = fetchCurrentImChannelInfo(group);
  expect(getPendingCurrentImChannelInfoFetches(group)).toHaveLength(1);
  await fetched;
  expect(getCurrentImChannelInfo(group)).toEqual(info);
  deleteCurrentImChannelInfo(group);
  expect(getCurrentImChannelInfo(group)).toBeUndefined();
});

it('hides removed members without touching the cache, and always reads the present client', () => {
  const [ann, bo] = [{ uid: 'ann' }, { uid: 'bo' }] as [Subscriber, Subscriber];
  const seen = vi.fn();
  currentImRuntime().config.uid = 'ann';
  setCurrentImChannelSubscribersCache(group, [ann, bo]);
  // Reads the list anew at each notification, so the recorded calls show what a view would have
  // drawn at that moment.
  addCurrentImSubscriberChangeListener((channel) => seen(getCurrentImChannelSubscribers(channel)));

  markCurrentImChannelSubscribersLocallyRemoved(group, ['bo']);
  notifyCurrentImSubscriberChangeListeners(group);
  expect(getCurrentImChannelLocallyRemovedSubscriberUids(group)).toEqual(['bo']);
  // The raw cache still holds both, which is why clearing the mark can bring the member back
  // without loading.
  expect(getCurrentImChannelSubscribersCacheRaw(group)).toEqual([ann, bo]);

  clearCurrentImChannelSubscribersLocallyRemoved(group, ['bo']);
  notifyCurrentImSubscriberChangeListeners(group);
  // Two calls for two notifications: marking and clearing notify nobody by themselves.
  expect(seen.mock.calls).toEqual([[[ann]], [[ann, bo]]]);

  // Found by the uid set in the configuration above, and the very object that was cached.
  expect(getCurrentImChannelSubscriberOfMe(group)).toBe(ann);
  replaceImRuntime();
  // The same function now reads the successor's empty cache, so it can't have held on to the first
  // client.
  expect(getCurrentImChannelSubscribers(group)).toEqual([]);
});
