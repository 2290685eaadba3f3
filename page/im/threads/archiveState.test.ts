// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { threadStatusOf } from '../model/quietChannels';
import { pageSourceScope } from '../sources/sourceScope';
import { HurriedClock } from '../testing/hurriedClock';
import { awaitThreadReactivation, threadChannel } from './archiveState';

afterEach(() => resetApp());

it.each([
  ['at the third look', [2, 2, 1], Number.POSITIVE_INFINITY, 1, [300, 800]],
  ['never', [2, 2, 2, 2, 1], Number.POSITIVE_INFINITY, undefined, [300, 800, 1500]],
  ['after another thread was opened', [2, 1], 2, undefined, [300]],
])('follows an archived thread that becomes active %s', async (_, statuses, wantedLooks, status, waits) => {
  const clock = new HurriedClock();
  const scope = Object.assign(Object.create(pageSourceScope), { clock });
  let looks = 0;
  vi.spyOn(pageSourceScope.api, 'get').mockImplementation(async () => ({ short_id: 't', status: statuses[looks++] }));

  const thread = await awaitThreadReactivation({ groupNo: 'g', shortId: 't' }, () => looks < wantedLooks, scope);

  expect([thread?.status, clock.waits]).toEqual([status, waits]);
  expect(threadStatusOf(getImChannelInfo(pageSourceScope.im, threadChannel('g____t')))).toBe(status);
});
