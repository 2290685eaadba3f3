// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { group, infoOf, person, startFakeSession, thread } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { ChannelDataSource } from '@/im/sources/channelDataSource';
import { fetchImChannelInfo, getImChannelInfo, setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import type { Channel } from '@/imClient/records';
import {
  muteChannelSetting,
  saveChannelSetting,
  setGroupAllowNoMention,
  topChannelSetting,
  updateChannelSettingThreadName,
} from './settingOperations';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

/**
 * Each setting request becomes a promise that the test settles by hand. `saves` keeps the value
 * sent with it, so a test can count the requests and choose when each one ends.
 */
function start() {
  const saves: { mute: unknown; resolve(value?: unknown): void; reject(error: Error): void }[] = [];
  const runtime = {
    updateChannelSetting: ({ mute }: { mute?: unknown }) =>
      new Promise((resolve, reject) => saves.push({ mute, resolve, reject })),
    setPinnedChannel: async () => {},
  };
  const mute = (channel: Channel, on: boolean) => muteChannelSetting({ channel, mute: on, runtime });
  return { ...startFakeSession(), saves, mute };
}

test('the saves of one person go out in order, also after a failure, and none in another space', async () => {
  const { saves, mute, settle } = start();
  const first = mute(person('bo'), true).catch(() => 'failed');
  // The prefixed id shares the queue of plain `bo`, so this save waits for the first and the third
  // waits for this one. Only one request is out after settling.
  void mute(person(`s${'a'.repeat(32)}_bo`), false);
  const last = mute(person('bo'), true);
  await settle();
  expect(saves).toHaveLength(1);

  saves[0]?.reject(new Error('refused'));
  await settle();
  // The space changes while the second save is in flight. The third belongs to the old space, so
  // when its turn comes it resolves without a request, and the values sent stay 1 and 0.
  ZERuv.shared.currentSpaceId = 'B';
  saves[1]?.resolve();
  await last;
  expect([await first, saves.map((save) => save.mute)]).toEqual(['failed', [1, 0]]);
});

test('a fetch from before the save doesn’t bring the old state back', async () => {
  const { im, saves, fetches, mute } = start();
  const channel = group('g');
  setImChannelInfoCache(im, infoOf(channel));
  // Still unanswered when the save is patched in, which is why the patch is repeated after it.
  void fetchImChannelInfo(im, channel);
  const saved = mute(channel, true);
  saves[0]?.resolve();
  await saved;
  expect(getImChannelInfo(im, channel)?.mute).toBe(true);
  // The late answer carries `mute: false`. The repeated patch restores only `mute`, so the fetched
  // title survives.
  await fetches[0]?.answer(infoOf(channel, { title: 'fetched', mute: false }));
  expect(getImChannelInfo(im, channel)).toMatchObject({ title: 'fetched', mute: true });
});

test('a saved change shows and counts as saved, though the fetches around it are stale or fail', async () => {
  const { im, fetches } = start();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // No runtime is passed below, so the operations reach the service through this data source.
  ZERuv.dataSource.channelDataSource = new ChannelDataSource();
  const [launch, kit] = [group('g'), thread('g____t')];
  setImChannelInfoCache(im, infoOf(launch, { orgData: { allow_no_mention: 1 } }));
  setImChannelInfoCache(im, infoOf(kit, { orgData: { thread: { name: 'Kit', status: 1 } } }));

  void fetchImChannelInfo(im, launch);
  await muteChannelSetting({ channel: launch, mute: true });
  await topChannelSetting({ channel: launch, top: true });
  await saveChannelSetting({ channel: launch, save: true });
  await setGroupAllowNoMention(launch, false);
  await updateChannelSettingThreadName(kit, { groupNo: 'g', shortId: 't' }, 'Press');
  const [stale, ...later] = fetches;
  // Four saves were patched in since this fetch left. They are applied again together, so `save`,
  // absent from the answer, and `allow_no_mention`, given as 1, both end as saved.
  await stale?.answer(infoOf(launch, { mute: false, orgData: { allow_no_mention: 1 } }));
  for (const fetch of later) await fetch.fail();

  expect(getImChannelInfo(im, launch)).toMatchObject({
    mute: true,
    top: true,
    orgData: { save: 1, allow_no_mention: 0 },
  });
  // The new name is merged into `orgData.thread`, so `status: 1` stays beside it.
  expect(getImChannelInfo(im, kit)).toMatchObject({
    title: 'Press',
    orgData: { thread: { name: 'Press', status: 1 } },
  });
});
