// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { Channel, type OrgData } from '@/imClient/records';
import { createFakeWindow, settle } from './testing/fakeWindow';

const GROUP = new Channel('g1', 2);
const THREAD = new Channel('g1____t', 5);

it.each<[string, Channel, OrgData, OrgData, string[]]>([
  ['a group', GROUP, {}, {}, ['synced g1']],
  ['a super group', GROUP, { group_type: 1 }, {}, ['bo', 'ann']],
  ['a thread', THREAD, {}, { parentGroupNo: 'g1' }, ['synced g1']],
  ["a super group's thread", THREAD, { group_type: 1 }, { parentGroupNo: 'g1' }, ['bo', 'ann']],
  ['a thread that names no group', THREAD, {}, {}, []],
  ['a person chat', new Channel('bo', 1), {}, {}, []],
])('loads the members of %s', async (_, channel, ofGroup, ofThread, uids) => {
  const window = createFakeWindow({ channel });
  window.learnOf(GROUP, ofGroup);
  window.learnOf(THREAD, ofThread);
  window.im.config.provider.syncSubscribersCallback = async ({ channelID }) => [
    { uid: `synced ${channelID}`, name: '' },
  ];
  const { vm } = await window.open();
  expect(vm.subscribers.map(({ uid }) => uid)).toEqual(uids);
});

it('loads the members of a thread whose information comes only in the foreground', async () => {
  const window = createFakeWindow({ channel: THREAD });
  const thread = { channel: THREAD, title: 'T', orgData: { parentGroupNo: 'g1' } };
  const answer = vi.fn(async () => thread).mockRejectedValueOnce(new Error('503'));
  window.im.config.provider.channelInfoCallback = answer;
  window.im.config.provider.syncSubscribersCallback = async () => [{ uid: 'bo', name: 'Bo' }];
  const { vm } = await window.open();
  expect(vm.subscribers).toEqual([]);
  window.env.bus.emit('vz:app-foreground');
  await settle();
  expect(vm.subscriberWithUID('bo')?.name).toBe('Bo');
});

it('stops waiting for members that fail to load, and asks again in the foreground, once in five seconds', async () => {
  const window = createFakeWindow();
  const sync = vi.fn(async () => [{ uid: 'bo', name: 'Bo' }]).mockRejectedValueOnce(new Error('503'));
  window.im.config.provider.syncSubscribersCallback = sync;
  window.im.config.provider.channelInfoCallback = () => Promise.reject(new Error('503'));
  const { vm } = await window.open();
  const inVain = vm.ensureSubscribersLoaded();
  window.clock.advance(3000);
  await inVain;

  const known = vm.ensureSubscribersLoaded();
  for (const _ of [1, 2]) window.env.bus.emit('vz:app-foreground');
  await known.then(settle);
  expect([vm.subscriberWithUID('bo')?.name, sync.mock.calls.length]).toEqual(['Bo', 2]);
});
