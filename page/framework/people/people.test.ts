/*
 * Checks avatar addresses and the friend request list through ZERuv.shared, and the name rules by
 * calling them directly. The address tests run on a fake clock with a known space and image
 * source, so that whole addresses can be compared. The app is reset after each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Channel, type ChannelInfo } from '@/imClient/records';
import { ZERuv } from '../app/ZERuv';
import { setCurrentImChannelInfoCache } from '../im/currentImChannels';
import { EndpointCategory } from '../registry/endpointKeys';
import type { CommonDataSource } from '../registry/slots';
import { connectApp, resetApp, signInApp } from '../testing/testApp';
import { blockStorage } from '../testing/testWindow';
import { DISBANDED_GROUP_AVATAR } from './avatarAddresses';
import { displayName, subscriberDisplayName } from './displayName';
import { type FriendApply, FriendApplyState } from './friendApplies';

afterEach(() => resetApp());

describe('an avatar address', () => {
  beforeEach(() => {
    // A channel without a stored tag takes the current time as its tag, so the frozen clock yields
    // v=1000.
    vi.useFakeTimers({ now: 1000 });
    connectApp('/v1/');
    ZERuv.shared.currentSpaceId = 'x';
    ZERuv.dataSource.commonDataSource = { getImageURL: (path: string) => `/images/${path}` } as CommonDataSource;
  });

  // The space is 'x', so 'sx_' is cut from a person's id while 'sy_' stays. '..' is refused as a
  // path segment and gives no address, while '../x' is encoded into one. A thread takes its
  // group's picture, but 'g1' as a thread id yields no group.
  it.each<[string, number, Partial<ChannelInfo>, string]>([
    ['sx_u1', 1, {}, '/v1/users/u1/avatar?v=1000'],
    ['sy_u1', 1, {}, '/v1/users/sy_u1/avatar?v=1000'],
    ['../x', 1, {}, '/v1/users/..%2Fx/avatar?v=1000'],
    ['..', 1, {}, ''],
    ['g1____t1', 5, {}, '/v1/groups/g1/avatar?v=1000'],
    ['g1', 5, {}, ''],
    ['g1', 2, { logo: 'a.png?w=1' }, '/images/a.png?w=1&v=1000'],
    ['g1', 2, { logo: 'data:,x' }, 'data:,x'],
    ['g1', 2, { logo: 'a.png', orgData: { status: 2 } }, DISBANDED_GROUP_AVATAR],
  ])('of %s (type %i) with %j', (id, type, info, expected) => {
    const channel = new Channel(id, type);
    setCurrentImChannelInfoCache({ channel, title: '', orgData: {}, ...info });
    expect(ZERuv.shared.avatarChannel(channel)).toBe(expected);
  });

  it("changes with the channel's tag and with nothing else, also in blocked storage", () => {
    blockStorage();
    const app = ZERuv.shared;
    const addresses = () => [app.avatarUser('u1'), app.avatarGroup('g1')];
    const changed = vi.fn();
    ZERuv.mittBus.on('channel-avatar-changed', changed);
    // Fixes both tags at 1000. Without this call g1 would get its tag only after the clock has
    // moved, and show v=1500.
    addresses();

    // The clock still stands at 1000, so the new tag is max(1000, 1000 + 1) = 1001.
    app.changeChannelAvatarTag(new Channel('u1', 1));
    vi.advanceTimersByTime(500);
    expect(addresses()).toEqual(['/v1/users/u1/avatar?v=1001', '/v1/groups/g1/avatar?v=1000']);
    expect(changed).toHaveBeenCalledExactlyOnceWith({ channelID: 'u1', channelType: 1 });
  });
});

it('keeps one friend request of each person, newest first, and only adding notifies', () => {
  const app = ZERuv.shared;
  const request = (uid: string, createdAt: number, status: FriendApplyState = FriendApplyState.apply): FriendApply => ({
    uid,
    createdAt,
    status,
    to_name: '',
    remark: '',
    token: 't',
    unread: true,
  });
  const notified = vi.fn();
  ZERuv.endpointManager.setMethod('test', notified, { category: EndpointCategory.friendApplyDataChange });
  signInApp({ uid: 'me', token: 't' });
  // Unreadable storage counts as an empty list, which the first add overwrites.
  sessionStorage.setItem('mefriendApplys', '{broken');

  // The second request of 'a' replaces the first, so two remain: b at 3, then a at 2.
  for (const each of [request('a', 1), request('b', 3), request('a', 2)]) app.addFriendApply(each);
  app.updateFriendApply(request('b', 3, FriendApplyState.accepted));
  app.updateFriendApply(request('unknown', 4));
  expect(app.getFriendApplys()).toEqual([request('b', 3, FriendApplyState.accepted), request('a', 2)]);
  // One call for each of the three adds; the two updates notify nobody.
  expect(notified).toHaveBeenCalledTimes(3);
});

it('shows the remark, else the verified real name, else the name', () => {
  const ann = { name: 'ann', real_name: 'Ann Lee' };
  const verified = { ...ann, realname_verified: 1 };
  // Without realname_verified the real name is passed over, so the first record shows 'ann'.
  expect([ann, verified, { ...verified, remark: 'Boss' }, undefined].map(displayName)).toEqual([
    'ann',
    'Ann Lee',
    'Boss',
    '',
  ]);
  expect(subscriberDisplayName({ name: 'ann', remark: 'Annie', orgData: verified })).toBe('Annie');
  expect(subscriberDisplayName({ name: 'ann', orgData: verified })).toBe('Ann Lee');
});
