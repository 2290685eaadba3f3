import { expect, it } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();
const { acme, blueLab } = SAMPLE_SPACES;
const CATEGORIES = `spaces/${acme}/categories`;
const RELEASE_NOTES = 'launch____release-notes';

interface Tab {
  follow_version: number;
  items: { target_id: string; category_id: string | null }[];
}

async function sidebarOf(uid: string, spaceId: string = acme) {
  const user = await as(uid, spaceId);
  const tab = (tab = 'follow') => user.post<Tab>('sidebar/sync', { tab });
  const followed = async () => (await tab()).items.map((item) => `${item.target_id} in ${item.category_id}`);
  const categories = () => user.get<{ category_id: string; name: string }[]>(CATEGORIES);
  return { ...user, tab, followed, categories };
}

it('keeps a list for each user in each space', async () => {
  const ann = await sidebarOf('ann');
  await ann.post('user/pinned', { channel_id: RELEASE_NOTES, channel_type: 5 });
  expect((await ann.tab()).items).toMatchObject([
    { target_type: 2, target_id: 'design', category_id: 'product', follow_sort: 0, is_followed: true, unread: 30 },
    { target_id: 'launch', is_pinned: false },
    { target_id: RELEASE_NOTES, category_id: 'product', status: 1, parent_channel_id: 'launch', is_pinned: true },
    { target_type: 1, target_id: 'bo', category_id: 'people' },
  ]);
  const recent = (await ann.tab('recent')).items.map((item) => item.target_id);
  expect(recent).toEqual((await ann.sync()).conversations.map((record) => record.channel_id));

  expect(await (await sidebarOf('ann', blueLab)).followed()).toEqual([]);
  expect(await (await sidebarOf('bo')).followed()).toEqual([]);
});

it.each([
  ['chen', acme, 'follow/channel/refollow', { group_no: 'launch' }, 403],
  ['chen', acme, 'follow/thread', { thread_channel_id: RELEASE_NOTES }, 403],
  ['ann', blueLab, 'follow/channel/refollow', { group_no: 'design' }, 403],
  ['bo', blueLab, 'sidebar/sync', { tab: 'follow' }, 403],
  ['bo', acme, 'follow/dm', { peer_uid: 'ann', category_id: 'people' }, 404],
  ['ann', acme, CATEGORIES, { name: ' ' }, 400],
  ['ann', acme, CATEGORIES, { name: ' People ' }, 400],
])('refuses %s in %s: %s %j', async (uid, spaceId, path, body, status) => {
  await expect((await as(uid, spaceId)).post(path, body)).rejects.toMatchObject({ status });
});

it('lets threads go with their group, and drops what can no longer be read', async () => {
  const ann = await sidebarOf('ann');
  const { channel_id } = await (await as('bo')).post('groups/launch/threads', { name: 'New' });
  await ann.post('follow/channel/refollow', { group_no: 'design' });
  await ann.put('groups/launch/category', { category_id: 'later' });
  await ann.delete('groups/launch/threads/release-notes');
  expect(await ann.followed()).toEqual([
    'design in product',
    'bo in people',
    `${channel_id} in later`,
    'launch in later',
  ]);

  await ann.post('follow/channel/unfollow', { group_no: 'launch' });
  await ann.post('groups/design/exit');
  await ann.post('follow/dm', { peer_uid: 'bo', category_id: 'later' });
  expect(await ann.followed()).toEqual(['bo in later']);
});

it('sorts some items among themselves, and only on the present version', async () => {
  const ann = await sidebarOf('ann');
  const { follow_version: version } = await ann.tab();
  const items = [
    { target_type: 2, target_id: 'design', sort: 1 },
    { target_type: 2, target_id: 'launch', sort: 0 },
  ];
  await ann.put('follow/sort', { items, version });
  await expect(ann.put('follow/sort', { items, version })).rejects.toThrow(/409.*version conflict/);

  const sorted = await ann.tab();
  expect(sorted.items.map((item) => item.target_id)).toEqual(['launch', 'design', RELEASE_NOTES, 'bo']);
  expect(sorted.follow_version).toBe(version + 1);
});

it('brings the default category with the first own one, and protects it', async () => {
  const bo = await sidebarOf('bo');
  expect(await bo.categories()).toEqual([]);
  await bo.post(CATEGORIES, { name: 'Work' });
  const [work, fallback] = (await bo.categories()).map((category) => category.category_id);

  await expect(bo.put(`${CATEGORIES}/${fallback}`, { name: 'Mine' })).rejects.toMatchObject({ status: 400 });
  await expect(bo.delete(`${CATEGORIES}/${fallback}`)).rejects.toMatchObject({ status: 400 });
  await expect(bo.put(`${CATEGORIES}/sort`, { category_ids: [work, work] })).rejects.toMatchObject({ status: 400 });
  await bo.put(`${CATEGORIES}/sort`, { category_ids: [fallback, work] });
  await bo.put(`${CATEGORIES}/${work}`, { name: 'Play' });
  await bo.put('groups/design/category', { category_id: work });
  expect(await bo.categories()).toMatchObject([
    { is_default: true },
    { name: 'Play', groups: [{ group_no: 'design' }] },
  ]);
});

it('unfollows what a deleted category held', async () => {
  const ann = await sidebarOf('ann');
  await ann.delete(`${CATEGORIES}/product`);
  expect(await ann.followed()).toEqual(['bo in people']);
});

it('fills a space with people who have each written once', async () => {
  const ann = await sidebarOf('ann');
  const { uids } = await service().populate({ space_id: acme, people: 300, chat_with: 'ann' });
  expect((await ann.tab('recent')).items[0]).toMatchObject({ target_id: uids.at(-1), unread: 1 });
  expect((await ann.sync()).space_unreads).toEqual({ [acme]: 330, [blueLab]: 0 });
  expect(await ann.get(`space/${acme}`)).toMatchObject({ member_count: 305 });
});
