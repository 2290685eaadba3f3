// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { fetchImChannelInfo, getImChannelInfo } from '@/imClient/cache/channelInfo';
import { Channel } from '@/imClient/records';
import { HurriedClock } from '../../testing/hurriedClock';
import { startTestClient } from '../../testing/testClient';

const { service } = serveSampleData();
const bo = new Channel('bo', 1);
const design = new Channel('design', 2);

/**
 * The clock records the waits, and a test moves its time by hand, so pauses and the quiet time
 * cost no real time. `exchanges` counts the requests for channels.
 */
async function setUp() {
  const clock = new HurriedClock();
  const ann = await startTestClient(service(), 'ann', { spaceId: SAMPLE_SPACES.acme, clock, connect: false });
  return {
    ann,
    clock,
    infoOf: (channel: Channel) => fetchImChannelInfo(ann.im, channel),
    exchanges: async () => (await service().requests('channels/')).length,
  };
}

it('shares one exchange between concurrent requests, and asks again afterwards', async () => {
  const { infoOf, exchanges } = await setUp();
  const [first, second] = await Promise.all([infoOf(design), infoOf(design)]);
  // The very same object, not an equal copy: both callers wait for one request.
  expect(first).toBe(second);
  expect(first).toMatchObject({
    title: 'Design',
    logo: 'groups/design/avatar',
    orgData: { space_id: SAMPLE_SPACES.acme, can_edit_group_md: true, has_group_md: false, allow_no_mention: 1 },
  });
  expect(await exchanges()).toBe(1);
  // Sharing lasts while a request is under way. A later call asks the service again, although the
  // information is already cached.
  await infoOf(design);
  expect(await exchanges()).toBe(2);
});

it('asks for nothing about a webhook, which is nobody', async () => {
  const { infoOf, exchanges } = await setUp();
  // The result is undefined and not a rejection, and no request goes out.
  expect([await infoOf(new Channel('iwh_1', 1)), await exchanges()]).toEqual([undefined, 0]);
});

it('finds a person behind a space prefix, with their remark and settings', async () => {
  const { ann, infoOf } = await setUp();
  // The remark is stored under the bare uid and the settings are saved through the prefixed
  // channel, yet one answer has to carry both. It keeps the channel as asked for, while the logo
  // uses the bare uid.
  const prefixed = new Channel(`s${SAMPLE_SPACES.acme}_bo`, 1);
  await ann.commonDataSource.userRemark('bo', 'Bobo');
  await ann.channelDataSource.updateSetting({ mute: 1, top: 1 }, prefixed);
  expect(await infoOf(prefixed)).toMatchObject({
    channel: prefixed,
    title: 'Bo Berg',
    logo: 'users/bo/avatar',
    mute: true,
    top: true,
    orgData: { displayName: 'Bobo', follow: 1 },
  });
});

it.each([
  { fault: { status: 503 }, waits: [300, 1000] },
  { fault: { status: 429 }, waits: [300, 1000] },
  { fault: { drop: true }, waits: [300, 1000] },
  { fault: { status: 404 }, waits: [] },
  { fault: { body: { channel: { channel_id: 'bo', channel_type: 2 } } }, waits: [] },
])('gives up on $fault after the waits $waits, and stays quiet for 30 s', async ({ fault, waits }) => {
  const { clock, infoOf, exchanges } = await setUp();
  // One fault more than there are waits: a 503 meets the first try and the repeats after 300 and
  // 1000 ms, three exchanges in all. A 404 ends after one. So does the last row, whose reply
  // describes a group when a person was asked for.
  await service().fault({ path: 'channels/', times: waits.length + 1, ...fault });
  await expect(infoOf(bo)).rejects.toThrow();
  expect(clock.waits).toEqual(waits);

  // One millisecond short of 30 s the call still rejects and the count of exchanges stays as it
  // was. The next millisecond ends the quiet time, and the request succeeds.
  clock.time += 29_999;
  await expect(infoOf(bo)).rejects.toThrow();
  expect(await exchanges()).toBe(waits.length + 1);
  clock.time += 1;
  expect((await infoOf(bo))?.title).toBe('Bo Berg');
});

it('recovers from one failure, and logs out once when the login is refused', async () => {
  const { ann, clock, infoOf } = await setUp();
  // One failure costs one wait of 300 ms. The refused logins further down add none, so that is
  // still the only wait at the end.
  await service().fault({ path: 'channels/', status: 500, times: 1 });
  expect((await infoOf(bo))?.title).toBe('Bo Berg');

  ann.api.logoutCallback = vi.fn();
  await service().fault({ path: 'channels/', status: 401 });
  // The two calls run together, and a third follows them. All of them fail, but the logout happens
  // once.
  await Promise.allSettled([infoOf(bo), infoOf(bo)]);
  await expect(infoOf(bo)).rejects.toMatchObject({ status: 401 });
  expect(ann.api.logoutCallback).toHaveBeenCalledOnce();
  expect(clock.waits).toEqual([300]);
});

it('drops an answer for the space before, and does not hold that against the next request', async () => {
  const { ann, infoOf } = await setUp();
  const late = expect(infoOf(bo)).rejects.toThrow('Channel info context expired');
  // The switch comes while the first request is under way. The next call must not share that
  // outdated request, nor be turned away by the quiet time that follows an ordinary failure.
  ann.switchSpace(SAMPLE_SPACES.blueLab);
  expect((await infoOf(bo))?.title).toBe('Bo Berg');
  await late;
});

it.each([
  [{}, 1],
  [{ robot: 0 }, 0],
])('takes a robot from what is known only when the reply %o leaves it open', async (fields, robot) => {
  const { ann, infoOf } = await setUp();
  // This sync makes the helper known as a robot through a member list. A reply without the field
  // takes the mark from there, while an explicit 0 stands against it.
  await ann.im.channelManager.syncSubscribers(new Channel('everyone', 2));
  const channel = { channel_id: 'helper', channel_type: 1 };
  await service().fault({ path: 'channels/', body: { channel, name: ' Helper ', category: 'system', ...fields } });
  expect(await infoOf(new Channel('helper', 1))).toMatchObject({
    title: 'Helper',
    orgData: { robot, identityIcon: '/identity_icon/official.png' },
  });
  // With the member lists gone, the mark can still come from the information cached by the first
  // answer. The row with 0 has to stay at 0 here too.
  ann.im.channelManager.subscribeCacheMap.clear();
  expect(await infoOf(new Channel('helper', 1))).toMatchObject({ orgData: { robot } });
});

it('keeps what it knows of a thread that is refused, and names an unknown one by its id', async () => {
  const { clock, infoOf } = await setUp();
  const thread = new Channel('launch____press-kit', 5);
  const known = { title: 'Press kit', logo: 'groups/launch/avatar', orgData: { parentGroupNo: 'launch' } };
  expect(await infoOf(thread)).toMatchObject(known);

  await service().fault({ path: 'groups/launch/threads', status: 403 });
  expect(await infoOf(thread)).toMatchObject(known);
  // The first id is well formed but refused, and nothing is cached for it. The second can't be
  // split into a group and a thread. Both end up with the id as their title, and neither is tried
  // again.
  for (const id of ['launch____release-notes', 'no-separator']) {
    expect(await infoOf(new Channel(id, 5))).toMatchObject({ title: id });
  }
  expect(clock.waits).toEqual([]);
});

it('tries a thread again after a passing failure, and caches nothing in its place', async () => {
  const { ann, clock, infoOf } = await setUp();
  const thread = new Channel('launch____press-kit', 5);
  await service().fault({ path: 'groups/launch/threads', status: 503, times: 4 });
  await expect(infoOf(thread)).rejects.toMatchObject({ status: 503 });
  // After a passing failure the cache stays empty, so no placeholder can be taken for the real
  // thread.
  expect(getImChannelInfo(ann.im, thread)).toBeUndefined();

  // The full quiet time has to pass before the service is asked again.
  clock.time += 30_000;
  expect((await infoOf(thread))?.title).toBe('Press kit');
});
