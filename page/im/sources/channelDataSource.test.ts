// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { fetchImChannelInfo, getImChannelInfo } from '@/imClient/cache/channelInfo';
import { getImChannelSubscribers } from '@/imClient/cache/subscribers';
import { Channel } from '@/imClient/records';
import { startTestClient } from '../testing/testClient';

const { service } = serveSampleData();
const launch = new Channel('launch', 2);

/**
 * Each call starts a client of its own against the same service, which lets one test act as two
 * users.
 */
async function signIn(uid = 'ann') {
  const client = await startTestClient(service(), uid, { spaceId: SAMPLE_SPACES.acme, connect: false });
  return { client, source: client.channelDataSource };
}

it('takes a group from its creation to its end', async () => {
  const { client, source } = await signIn();
  // The colour 0 is a real choice. It must survive the check in `createChannel`, which a plain
  // truth test would fail.
  const group = new Channel((await source.createChannel(['bo'], { name: 'Hikers', avatarColor: 0 })).group_no, 2);
  await source.updateField(group, 'notice', 'Boots on');
  await source.updateSetting({ mute: 1, remark: 'Weekend' }, group);
  // The remark changes only the display name; the title stays the group's own name.
  expect((await source.groupSaveList()).find(({ channel }) => channel.isEqual(group))).toMatchObject({
    title: 'Hikers',
    mute: true,
    orgData: { displayName: 'Weekend', notice: 'Boots on', avatar_color: 0, space_id: SAMPLE_SPACES.acme },
  });
  expect((await source.qrcode(group)).invite_url).toContain(service().origin);

  await source.updateGroupMd(group, '# Routes');
  expect((await source.getGroupMd(group)).content).toBe('# Routes');
  await source.deleteGroupMd(group);
  expect((await source.getGroupMd(group)).content).toBe('');

  // Bo leaves through a client of his own, and Ann's client then asks the service, not a cache,
  // whether he is still a member.
  await (await signIn('bo')).source.exitChannel(group);
  expect(await source.subscriber(group, 'bo')).toBeUndefined();
  await source.groupDisband(group);
  // A disbanded group can still be fetched; its end shows as status 2 in `orgData`.
  expect((await fetchImChannelInfo(client.im, group))?.orgData.status).toBe(2);
});

it('manages members, and keeps the cached list in step where it can', async () => {
  const { client, source } = await signIn();
  // Reads the client's cache without a request, so it shows whether the member sync ran after the
  // change.
  const cached = () => getImChannelSubscribers(client.im, launch).map(({ uid }) => uid);
  await source.addSubscribers(launch, ['chen', 'helper']);
  await source.removeSubscribers(launch, ['bo']);
  expect(cached()).toEqual(['ann', 'chen', 'helper']);

  // Asks the service afresh each time, because manager, bot and blacklist changes do not sync the
  // cached list.
  const states = async () =>
    (await source.subscribers(launch)).map(({ uid, role, status, orgData }) => [uid, role, status, orgData?.bot_admin]);
  const before = await states();
  await source.managerAdd(launch, ['chen']);
  await source.setBotAdmin(launch, 'helper');
  // The first member, Ann, is cut off. Chen's role has become 2, and the helper keeps role 0 but
  // gains the `bot_admin` flag.
  expect((await states()).slice(1)).toEqual([
    ['chen', 2, 1, 0],
    ['helper', 0, 1, 1],
  ]);
  await source.managerRemove(launch, ['chen']);
  await source.removeBotAdmin(launch, 'helper');
  await source.blacklistAdd(launch, ['chen']);
  expect((await source.subscriber(launch, 'chen'))?.status).toBe(2);
  await source.blacklistRemove(launch, ['chen']);
  // Each change has been undone by its counterpart, so the members must be as they were before the
  // first one.
  expect(await states()).toEqual(before);

  await source.subscriberAttrUpdate(launch, 'ann', { remark: 'Captain' });
  // The keyword "capt" finds the remark "Captain", so the search also covers remarks and ignores
  // case.
  expect(await source.subscribers(launch, { keyword: 'capt' })).toMatchObject([{ uid: 'ann', avatar: '/avatars/ann' }]);

  // The addition succeeds but the sync after it fails. The call must still resolve, and the
  // service must know the new member.
  await service().fault({ path: 'groups/launch/membersync', status: 500 });
  await source.addSubscribers(launch, ['liming']);
  expect(await source.subscriber(launch, 'liming')).toBeDefined();
});

it('takes a thread from its creation to its end', async () => {
  const { client, source } = await signIn();
  const heard = vi.fn();
  // Listening to the wildcard records events of any name, so an unexpected one would break the
  // exact comparisons below.
  client.bus.on('*', heard);
  const thread = await source.threadCreate('launch', 'Pricing');
  const { short_id: shortId, channel_id: threadChannelId } = thread;
  const channel = new Channel(threadChannelId, 5);
  const ids = { groupNo: 'launch', shortId, threadChannelId };
  expect(heard.mock.calls).toEqual([['vz:thread-created', { ...ids, thread }]]);
  // Whoever opens it next shows its name at once.
  expect(getImChannelInfo(client.im, channel)?.title).toBe('Pricing');

  await source.threadUpdate('launch', shortId, { name: 'Prices' });
  await source.updateSetting({ mute: 1 }, channel);
  await source.updateThreadMd('launch', shortId, 'Free for all');
  await source.threadArchive('launch', shortId);
  // One listing proves four calls: the new name, the mute setting, the note and the archived
  // state.
  expect(await source.threadList('launch', { status: 'archived' })).toMatchObject([
    { name: 'Prices', mute: 1, has_thread_md: true },
  ]);
  await source.threadUnarchive('launch', shortId);
  await source.deleteThreadMd('launch', shortId);
  expect((await source.getThreadMd('launch', shortId)).content).toBe('');

  // Bo joins before Ann leaves, so the member list must end with Bo alone.
  await (await signIn('bo')).source.threadJoin(shortId);
  await source.threadLeave(shortId);
  expect(await source.threadMembers(shortId)).toMatchObject([{ uid: 'bo' }]);

  await fetchImChannelInfo(client.im, channel);
  // Both traces have to exist before the deletion; otherwise their absence afterwards would prove
  // nothing.
  client.im.conversationManager.createEmptyConversation(channel);
  const traces = () => [getImChannelInfo(client.im, channel), client.im.conversationManager.findConversation(channel)];
  // The fault applies once: the first deletion fails and must leave both traces, and the second
  // goes through and removes them.
  await service().fault({ method: 'DELETE', path: 'groups/launch/threads', status: 500, times: 1 });
  await expect(source.threadDelete('launch', shortId)).rejects.toThrow();
  expect(traces()).not.toContain(undefined);
  await source.threadDelete('launch', shortId);
  expect(traces()).toEqual([undefined, undefined]);
  // The creation event is skipped. Exactly one more may follow, so neither the updates nor the
  // failed deletion have announced anything.
  expect(heard.mock.calls.slice(1)).toEqual([['vz:thread-deleted', ids]]);
});

it('knows a new thread by its channel where the answer names no more', async () => {
  const { client, source } = await signIn();
  // The reply lacks `short_id`, which must then be taken from the part of the channel id after the
  // separator.
  vi.spyOn(client.api, 'post').mockResolvedValue({ name: 'Pricing', channel_id: 'launch____t1' });
  expect(await source.threadCreate('launch', 'Pricing')).toMatchObject({ short_id: 't1', channel_id: 'launch____t1' });
});

it('pages the files of a channel, and reads odd answers as empty', async () => {
  const { source } = await signIn();
  const page = await source.channelFiles('design', 2, { limit: 1 });
  expect(page).toMatchObject({ has_more: true, limit: 1, files: [{ from_uid: expect.any(String) }] });

  await service().fault({ path: '', body: { other: [1] } });
  // The reply holds none of the expected fields, so each falls back to its default, and lists come
  // back empty instead of throwing.
  expect(await source.channelFiles('design', 2)).toEqual({ total: 0, page: 1, limit: 20, has_more: false, files: [] });
  const lists = [source.groupSaveList(), source.threadList('launch'), source.incomingWebhooks(launch)];
  expect(await Promise.all(lists)).toEqual([[], [], []]);
});

it('sends nothing where an operation has no meaning or an id would name another resource', async () => {
  const { source } = await signIn();
  const person = new Channel('bo', 1);
  await source.exitChannel(person);
  await source.groupDisband(person);
  await source.channelTransferOwner(person, 'chen');
  await source.subscriberAttrUpdate(person, 'bo', {});
  // A thread id without a separator names no group, so there is no settings path and the call
  // resolves without a request.
  await source.updateSetting({ mute: 1 }, new Channel('no-separator', 5));
  // As a path segment, ".." would climb to the parent resource, so building the path must fail
  // before anything is sent.
  await expect(source.removeBotAdmin(launch, '..')).rejects.toThrow();
  await expect(source.deleteIncomingWebhook(launch, '..')).rejects.toThrow();
  expect(await service().requests()).toEqual([]);
});

it('addresses the webhooks of a group and of a thread', async () => {
  const { source } = await signIn();
  // The same body answers each webhook call here, since the test is about the addresses. The list
  // is read from `items`.
  await service().fault({ path: 'groups/', body: { items: [{ webhook_id: 'w1' }] } });
  expect(await source.incomingWebhooks(launch)).toEqual([{ webhook_id: 'w1' }]);
  await source.createIncomingWebhook(launch, { name: 'Builds' }, 't1');
  await source.updateIncomingWebhook(launch, 'w1', { status: 0 }, 't1');
  await source.regenerateIncomingWebhook(launch, 'w1');
  await source.testIncomingWebhook(launch, 'w1', 't1');
  await source.deleteIncomingWebhook(launch, 'w1');
  // The calls given "t1" go to the thread's webhooks, those without it to the group's. Method,
  // path and order must all match.
  expect((await service().requests()).map(({ method, path }) => `${method} ${path}`)).toEqual([
    'GET groups/launch/incoming-webhooks',
    'POST groups/launch/threads/t1/incoming-webhooks',
    'PUT groups/launch/threads/t1/incoming-webhooks/w1',
    'POST groups/launch/incoming-webhooks/w1/regenerate',
    'POST groups/launch/threads/t1/incoming-webhooks/w1/test',
    'DELETE groups/launch/incoming-webhooks/w1',
  ]);
});
