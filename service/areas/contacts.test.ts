/*
 * Tests what users may do with and learn about one another: friend requests, blocks, profiles, and
 * the members, notes and categories of groups. Sample users sign in through `as`, with a space
 * where the answer depends on it. Refusals are often followed by a second read, which shows that
 * nothing was changed halfway.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { SAMPLE_CATEGORIES, SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();
const { acme, harbor } = SAMPLE_SPACES;

it('keeps an accepted request listed until it is deleted', async () => {
  const mia = await as('mia');
  const [request] = await mia.get<JsonObject[]>('friend/apply');
  expect(request).toMatchObject({ to_uid: 'nora', to_name: 'Nora New', remark: 'Hello', status: 0 });
  await mia.post('friend/sure', { token: request?.token });
  expect(await mia.get('friend/apply')).toMatchObject([{ status: 1 }]);
  // Only the request goes. The friendship that came of it stays, as `follow` shows below.
  await mia.delete('friend/apply/nora');
  expect(await mia.get('friend/apply')).toEqual([]);
  expect(await mia.get('users/nora')).toMatchObject({ follow: 1 });
});

it('lets a request to a bot wait where the bot asks its owner', async () => {
  const mia = await as('mia');
  const statuses = async (path: string) =>
    (await mia.get<JsonObject[]>(`robot/${path}?space_id=${harbor}`)).map(({ uid, status }) => `${uid} ${status}`);
  // The blank at the end of `ledger ` comes from an empty status, neither added nor pending.
  expect(await statuses('space_bots')).toEqual(['scout added', 'ledger ', 'gate ']);
  // Both bots get the same request: `ledger` takes it at once, while `gate` stays pending until it
  // is accepted.
  for (const to_uid of ['ledger', 'gate']) await mia.post('friend/apply', { to_uid });
  expect(await statuses('space_bots')).toEqual(['scout added', 'ledger added', 'gate pending']);
  // Adding a bot doesn't make it one's own, so `ledger` is missing here.
  expect(await statuses('owned_bots')).toEqual(['scout added']);
  await service().friend('mia', 'gate', 'accept');
  expect(await statuses('space_bots')).toContain('gate added');
});

it('shares a phone number with colleagues only, and names the home of an outsider', async () => {
  // The same profile is read from two spaces, because its fields depend on whether reader and user
  // share one.
  const [mia, ann] = [await as('mia', harbor), await as('ann', acme)];
  expect(await mia.get('users/zhang')).toMatchObject({ phone: '+86 13800000000', phone_country_code: '86' });
  expect(await mia.get('users/zhang')).not.toHaveProperty('home_space_id');
  expect(await ann.get('users/zhang')).toMatchObject({ home_space_name: 'Harbor' });
  expect(await ann.get('users/zhang')).not.toHaveProperty('phone');
  expect(await ann.get('users/nora')).toMatchObject({ is_external: 1 });
  // The whole number finds `zhang`, though the profile withholds the phone from `ann`. A part of
  // it finds nobody.
  expect(await ann.get('user/search?keyword=13800000000')).toMatchObject({ data: { uid: 'zhang' } });
  expect(await ann.get('user/search?keyword=1380000')).toEqual({ exist: 0 });
});

it('syncs a blocked stranger, and the end of the block', async () => {
  const mia = await as('mia');
  await mia.post('user/blacklist/olive');
  // The block is the newest change, and so the last entry.
  const blocked = (await mia.get<JsonObject[]>('friend/sync')).at(-1);
  expect(blocked).toMatchObject({ uid: 'olive', status: 2, is_deleted: 0 });
  await mia.delete('user/blacklist/olive');
  // A sync from the version of the block returns only what came later. The end of the block
  // therefore needs a higher version of its own, and arrives as a row marked deleted, since a row
  // merely left out would tell the client nothing.
  expect(await mia.get(`friend/sync?version=${blocked?.version}`)).toMatchObject([{ uid: 'olive', is_deleted: 1 }]);
});

it('lets a plain member remove their own bot and nobody with it', async () => {
  const omar = await as('omar');
  const remove = (...members: string[]) => omar.delete('groups/crew/members', { members });
  expect(await omar.get('groups/crew/members/ledger')).toMatchObject({ member: { bot_owned_by_me: true } });
  // `scout` belongs to somebody else, and that refuses the whole request: the count below stays at
  // 126, so `ledger` wasn't removed either.
  await expect(remove('ledger', 'scout')).rejects.toMatchObject({ status: 403 });
  expect(await omar.get('groups/crew')).toMatchObject({ member_count: 126 });
  await remove('ledger');
  expect(await omar.get('groups/crew')).toMatchObject({ member_count: 125 });
});

it('bounds the note by its bytes, and leaves dropping a picture to the owner', async () => {
  const zhang = await as('zhang');
  // This character takes three bytes in UTF-8, so 3414 of them make 10242 bytes. A bound on
  // characters would see only a third of that.
  await expect(zhang.put('groups/crew/md', { content: '船'.repeat(3414) })).rejects.toMatchObject({ status: 400 });
  await zhang.delete('groups/crew/md');
  expect(await zhang.get('groups/crew/md')).toMatchObject({ content: '', version: 0 });
  await expect(zhang.put('groups/crew', { clear_uploaded_avatar: '1' })).rejects.toMatchObject({ status: 403 });
});

it('files a new group under its category, and makes none for an unknown one', async () => {
  const ann = await as('ann', acme);
  const create = (category_id: string) => ann.post('group/create', { members: ['bo'], space_id: acme, category_id });
  // Compared after the refusal, to show that no group was left behind without a category.
  const before = await ann.get('group/my');
  await expect(create('gone')).rejects.toMatchObject({ status: 404 });
  expect(await ann.get('group/my')).toEqual(before);
  const { group_no } = await create(SAMPLE_CATEGORIES.later);
  expect(await ann.get(`spaces/${acme}/categories`)).toContainEqual(
    expect.objectContaining({ name: 'Later', groups: [{ group_no }] }),
  );
});
