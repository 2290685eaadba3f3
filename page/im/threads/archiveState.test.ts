// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { fetchImChannelInfo, getImChannelInfo, setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import type { ChannelInfo } from '@/imClient/records';
import { threadStatusOf } from '../model/quietChannels';
import { pageSourceScope } from '../sources/sourceScope';
import { HurriedClock } from '../testing/hurriedClock';
import { awaitThreadReactivation, syncThreadArchiveState, threadChannel } from './archiveState';

afterEach(() => resetApp());

// Each row gives the statuses in the order they are answered, the number of looks after which the
// thread is no longer wanted, the status expected in the end and the waits. The first look comes
// without a wait. In the second row the 1 is never fetched, as there are only four looks. In the
// third the 1 arrives with the second look, but by then 2 < 2 is false, so it is dropped and not
// cached.
it.each([
  ['at the third look', [2, 2, 1], Number.POSITIVE_INFINITY, 1, [300, 800]],
  ['never', [2, 2, 2, 2, 1], Number.POSITIVE_INFINITY, undefined, [300, 800, 1500]],
  ['after another thread was opened', [2, 1], 2, undefined, [300]],
])('follows an archived thread that becomes active %s', async (_, statuses, wantedLooks, status, waits) => {
  const clock = new HurriedClock();
  // Inherits everything else from the page's scope, whose own clock stays as it is.
  const scope = Object.assign(Object.create(pageSourceScope), { clock });
  let looks = 0;
  vi.spyOn(pageSourceScope.api, 'get').mockImplementation(async () => ({ short_id: 't', status: statuses[looks++] }));

  const thread = await awaitThreadReactivation({ groupNo: 'g', shortId: 't' }, () => looks < wantedLooks, scope);

  expect([thread?.status, clock.waits]).toEqual([status, waits]);
  expect(threadStatusOf(getImChannelInfo(pageSourceScope.im, threadChannel('g____t')))).toBe(status);
});

it('keeps a new status against a fetch that left before the change', async () => {
  const { im } = pageSourceScope;
  const channel = threadChannel('g____t');
  const infoWith = (status: number) => ({ channel, title: 'T', orgData: { thread: { status } } });
  let answer = (_: ChannelInfo) => {};
  // Hands the promise's resolve to the test, which thereby decides when the fetch is answered.
  im.config.provider.channelInfoCallback = () => new Promise((resolve) => (answer = resolve));
  setImChannelInfoCache(im, infoWith(1));

  const fetched = fetchImChannelInfo(im, channel);
  // Has to come while the fetch is pending, because only then is there something to wait for and
  // correct.
  syncThreadArchiveState(channel, 2);
  answer(infoWith(1));
  await fetched;
  // The old status is put right in a separate callback on the pending fetch, which may run after
  // `fetched` has settled.
  await vi.waitFor(() => expect(threadStatusOf(getImChannelInfo(im, channel))).toBe(2));
});
