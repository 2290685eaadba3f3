/*
 * Runs the profile view model against a signed-in test app with a faked profile request. A test
 * fills the channel and member caches first, then calls open, which mounts the view model and
 * waits for the profile, because the two are merged at the moment the profile arrives. The app is
 * reset after each test, since the session and the caches are shared.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setCurrentImChannelInfoCache, setCurrentImChannelSubscribersCache } from '@/framework/im/currentImChannels';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { Channel, type OrgData } from '@/imClient/records';
import { UserInfoVM } from './UserInfoVM';
import { opensBotDetail } from './userInfoRouter';
import { UserService } from './userService';

const crew = new Channel('crew', 2);
/**
 * The thread's id starts with its group's, which is how the profile request below comes to carry
 * "crew".
 */
const threadOfCrew = new Channel('crew____t1', 5);
const cacheBo = (orgData: OrgData) =>
  setCurrentImChannelInfoCache({ channel: new Channel('bo', 1), title: 'Bo', orgData });

async function open(profile: object, { uid = 'bo', fromChannel }: { uid?: string; fromChannel?: Channel } = {}) {
  const getUserProfile = vi.fn().mockResolvedValue({ uid, name: 'Bo', ...profile });
  const vm = new UserInfoVM({ uid, fromChannel }, { ...UserService, getUserProfile, updateRemark: async () => {} });
  vm.didMount();
  // didMount returns before the profile is there, so the first sign of it has to be polled for.
  await vi.waitUntil(() => vm.channelInfo, { interval: 1 });
  return { vm, getUserProfile };
}

beforeEach(() => signInApp({ uid: 'ann', token: 't' }));
afterEach(() => resetApp());

it.each([
  ['home', { uid: 'ann', home_space_id: 'far' }, 'none'],
  ['home', { home_space_id: 'far', follow: 1 }, 'externalHint'],
  ['home', { is_external: 1, home_space_id: 'home' }, 'sendMessage'],
  ['home', { robot: 1 }, 'addBot'],
  ['home', { robot: 1, follow: 1 }, 'sendMessage'],
  ['', { follow: 1 }, 'sendMessage'],
  ['', { vercode: 'v' }, 'addFriend'],
  ['', {}, 'none'],
])('in the space %j the profile %j ends in %s', async (spaceId, profile, footer) => {
  signInApp({ uid: 'ann', token: 't', spaceId });
  expect((await open(profile, { uid: 'uid' in profile ? profile.uid : 'bo' })).vm.footer).toBe(footer);
});

it('offers a chat with a guest who has come into the space, and remembers that they did', async () => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'home' });
  cacheBo({ home_space_id: 'far' });
  // The order counts: is_external 0 replaces the cached origin "far", and the second profile,
  // silent about origin, then relies on the cache that the first one left.
  for (const profile of [{ is_external: 0 }, {}]) expect((await open(profile)).vm.footer).toBe('sendMessage');
});

it('from a thread, the group says the nickname and whether a bot is a guest', async () => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'home' });
  cacheBo({ robot: 1 });
  setCurrentImChannelSubscribersCache(crew, [
    { uid: 'bo', name: 'Bo', remark: 'Cook', orgData: { home_space_id: 'far' } },
  ]);
  expect(await opensBotDetail({ uid: 'bo' })).toBe(true);
  // Only the member record in crew says "far"; the cached channel information alone would open the
  // bot's own view.
  expect(await opensBotDetail({ uid: 'bo', fromChannel: threadOfCrew })).toBe(false);

  const { vm, getUserProfile } = await open({}, { fromChannel: threadOfCrew });
  expect(getUserProfile).toHaveBeenCalledWith('bo', 'crew');
  expect(vm.displayName).toBe('Cook');
});

it('keeps a saved remark when the channel can’t be fetched, and takes no contact from the cache', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  cacheBo({ remark: 'Old', phone: '1' });
  const { vm } = await open({ remark: 'Old' });
  vm.setRemarkDraft(' New ');
  await vm.saveRemark();
  // The fake service still answers "Old". "New" survives because the cache, already patched by the
  // save, is laid over the profile.
  await vm.reloadChannelInfo();
  expect([vm.displayName, vm.profileContactData.phone]).toEqual(['New', undefined]);
});
