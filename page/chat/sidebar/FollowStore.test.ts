// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import type { BusEvents } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { FollowService, SidebarService } from '@/im/sidebar/sidebarServices';
import { type Channel, ConversationAction } from '@/imClient/records';
import { group, startFakeSession, thread } from '../testing/fakeSession';
import { FollowStore } from './FollowStore';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const itemOf = ({ channelID: id, channelType: type }: Channel) => ({
  ...{ target_id: id, target_type: type },
  ...{ channel_id: id, channel_type: type },
});

/** The user follows the group "g", and the first load is over. */
async function start() {
  const { im, conversation, settle } = startFakeSession();
  const followed = [group('g')];
  const loads = vi.spyOn(SidebarService, 'sync').mockImplementation(async () => ({ items: followed.map(itemOf) }));
  const store = new FollowStore(() => {});
  store.start();
  await settle();
  loads.mockClear();
  const hear = (id: string, action: ConversationAction = ConversationAction.update, channel = thread(id)) =>
    im.conversationManager.notifyConversationListeners(conversation(channel), action);
  return { store, followed, loads, hear, settle };
}

test('a thread of a followed group is looked for three times, until it is listed or the store stops', async () => {
  const { store, followed, loads, hear } = await start();
  const loadsAfter = async (ms: number) => (await vi.advanceTimersByTimeAsync(ms)) && loads.mock.calls.length;
  for (const id of ['g____t', 'g____t', 'other____t']) hear(id);
  expect([await loadsAfter(299), await loadsAfter(1), await loadsAfter(700), await loadsAfter(5000)]).toEqual([
    0, 1, 2, 3,
  ]);

  hear('g____t');
  expect(await loadsAfter(54_000)).toBe(3);
  followed.push(thread('g____t'));
  hear('g____t');
  expect(await loadsAfter(5000)).toBe(4);

  hear('g____u');
  store.stop();
  store.start();
  expect(await loadsAfter(5000)).toBe(5);
});

test('what another window has removed is looked up again, if it is followed', async () => {
  const { loads, hear, settle } = await start();
  for (const id of ['other', 'g', 'g']) hear(id, ConversationAction.remove, group(id));
  await settle();
  expect(loads).toHaveBeenCalledTimes(1);
});

test('a thread that the user creates is followed at once, but only in a followed group', async () => {
  const { store, followed, settle } = await start();
  const follow = vi
    .spyOn(FollowService, 'followThread')
    .mockImplementation(async ({ thread_channel_id }) => followed.push(thread(thread_channel_id)));
  for (const groupNo of ['g', 'other']) {
    const created = { groupNo, threadChannelId: `${groupNo}____t` } as BusEvents['vz:thread-created'];
    ZERuv.mittBus.emit('vz:thread-created', created);
  }
  await settle();
  expect(follow.mock.calls).toEqual([[{ thread_channel_id: 'g____t' }]]);
  expect(store.isFollowed(thread('g____t'))).toBe(true);
});
