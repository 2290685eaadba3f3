/*
 * Plays groups and threads through with several sample users. One user changes something over
 * HTTP, and another's socket, history or next read shows what reached them: system messages,
 * commands, refused sends. The tests lean on the roles in the sample data, above all on ann owning
 * `design`, and raise others to manager where a case needs it.
 */
import { expect, it } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';

const { service, as } = serveSampleData();
const { acme } = SAMPLE_SPACES;

it('creates a group and announces each change of its members', async () => {
  const bo = await as('bo');
  // Connected before the group exists, so that the socket receives every announcement from the
  // first to chen's own removal.
  const chen = await (await as('chen')).connect();
  // nora doesn't belong to this space, so she can't create a group in it.
  await expect(bo.post('group/create', { members: ['nora'], space_id: acme })).rejects.toMatchObject({ status: 403 });

  const { group_no: no, name } = await bo.post('group/create', { members: ['chen'], space_id: acme, name: 'Hike' });
  // chen is already a member. The second announcement below names only ann, so adding someone
  // twice isn't announced.
  await bo.post(`groups/${no}/members`, { members: ['ann', 'chen'] });
  await bo.post(`groups/${no}/transfer/ann`);
  // Has to come after the transfer, which gives ann the right to remove chen.
  await (await as('ann')).delete(`groups/${no}/members`, { members: ['chen'] });

  expect((await chen.messages()).map(({ payload }) => payload)).toMatchObject([
    { type: 1002, content: '{0} added {1}', extra: [{ uid: 'bo' }, { uid: 'chen', name: '陈晨' }] },
    { type: 1002, extra: [{ uid: 'bo' }, { uid: 'ann' }] },
    { type: 1008 },
    { type: 1003 },
  ]);
  expect((await chen.commands('memberUpdate')).at(-1)?.param).toEqual({ group_no: no });
  // Code 3 answers a sender who is no longer a member; the disbanded group further down gives 5.
  expect(await chen.send(String(no), 2, text('hello?'))).toMatchObject({ reasonCode: 3 });
  // Comes in the order of joining, with the removed chen still listed as deleted. The roles show
  // the transfer: bo is down to 0 and ann is the owner with 1.
  expect(await bo.get(`groups/${no}/membersync?version=0&limit=10000`)).toMatchObject([
    { uid: 'bo', role: 0 },
    { uid: 'chen', is_deleted: 1 },
    { uid: 'ann', role: 1 },
  ]);
  // The list is sorted by rank and leaves chen out, so ann fills page 1 and bo page 2.
  expect(await bo.get(`groups/${no}/members?page=2&limit=1`)).toMatchObject([{ uid: 'bo' }]);
  expect(await bo.get(`group/my?space_id=${acme}`)).toContainEqual(expect.objectContaining({ name }));
});

// Each row holds the caller, the method, the path and sometimes a body. bo is made a manager of
// `design` first, so his rows there show where a manager's rights end: at the owner, at naming
// managers, at the transfer and at disbanding.
it.each<[string, string, string, unknown?]>([
  ['nora', 'GET', 'groups/design/members'],
  ['nora', 'GET', 'channels/design/2'],
  ['chen', 'POST', 'threads/press-kit/join'],
  ['chen', 'PUT', 'groups/design', { name: 'Mine' }],
  ['chen', 'PUT', 'groups/design/setting', { allow_no_mention: 0 }],
  ['chen', 'PUT', 'groups/design/md', { content: '# Mine' }],
  ['chen', 'PUT', 'groups/design/members/liming', { remark: 'Nickname' }],
  ['chen', 'PUT', 'groups/design/members/chen', { forbidden: 0 }],
  ['chen', 'DELETE', 'groups/design/members', { members: ['liming'] }],
  ['bo', 'DELETE', 'groups/design/members', { members: ['liming', 'ann'] }],
  ['bo', 'POST', 'groups/design/managers', ['chen']],
  ['bo', 'POST', 'groups/design/transfer/chen'],
  ['bo', 'DELETE', 'groups/design/disband'],
  ['bo', 'DELETE', 'groups/launch/threads/release-notes'],
])('forbids %s to %s %s', async (uid, method, path, body) => {
  const ann = await as('ann');
  await ann.post('groups/design/managers', ['bo']);
  const call = service().call(await service().signIn(uid), method, path, body);
  await expect(call).rejects.toMatchObject({ status: 403, code: 'err.shared.auth.forbidden' });
  // All four are still there. In the row with liming and ann, bo could have removed liming alone,
  // so one forbidden name stops the whole list.
  expect(await ann.get('groups/design/members')).toHaveLength(4);
});

it('passes a group on when its owner leaves, and keeps a disbanded one readable', async () => {
  const [ann, chen] = [await as('ann'), await as('chen')];
  // As the only manager, chen is the one who takes over when ann leaves, which the disbanding
  // below proves.
  await ann.post('groups/design/managers', ['chen']);
  await ann.post('groups/design/exit');
  expect(await ann.conversation('design')).toBeUndefined();
  // 1003 announces a removal; leaving by oneself must not look like one.
  expect((await chen.history('design', 2)).map(({ payload }) => payload?.type)).not.toContain(1003);

  await chen.put('groups/design/md', { content: '# Rules' });
  await chen.delete('groups/design/disband');
  // Status 2 marks the disbanded group. Its channel, its note and its history can still be read.
  expect(await chen.get('channels/design/2')).toMatchObject({ status: 2, has_group_md: 1, group_md_version: 1 });
  expect((await chen.history('design', 2)).at(-1)?.payload).toMatchObject({ type: 1005 });
  expect(await (await chen.connect()).send('design', 2, text('anyone?'))).toMatchObject({ reasonCode: 5 });
});

it('shows a guest the group in their own space, once they have one', async () => {
  const [ann, nora] = [await as('ann'), await as('nora')];
  const { invite_code } = await ann.get('groups/design/qrcode');
  // A guest needs a space of their own first. The code isn't used up by this answer and works
  // again below.
  expect(await nora.post('space/join', { invite_code })).toMatchObject({ status: 'need_space' });

  const home = String((await nora.post('space/create', { name: 'Studio' })).space_id);
  await nora.post('space/join', { invite_code });
  await (await nora.connect()).send('design', 2, text('Hello'));

  // The second argument of `as` puts nora in her own space. The group appears there, though it
  // belongs to another, and her own message doesn't count as unread.
  expect(await (await as('nora', home)).conversation('design')).toMatchObject({
    space_id: acme,
    my_source_space_id: home,
    unread: 0,
  });
  expect((await ann.history('design', 2)).at(-1)).toMatchObject({
    from_is_external: 1,
    from_home_space_name: 'Studio',
  });

  // Once nora joins the group's space she is no longer a guest, so the group moves from the list
  // of her own space to that one.
  await nora.post('space/join', { invite_code: 'acme-open' });
  expect(await nora.get(`group/my?space_id=${acme}`)).toMatchObject([{ group_no: 'design' }]);
  expect(await nora.get(`group/my?space_id=${home}`)).toEqual([]);
});

it('runs a thread from its creation to its deletion', async () => {
  const [bo, chen] = [await as('bo'), await as('chen')];
  // Opened before the thread is made, so that the notice in the group reaches it.
  const socket = await chen.connect();
  const source_message_id = (await bo.history('design', 2)).at(-1)?.message_idstr;
  const { short_id, channel_id } = await bo.post('groups/design/threads', { name: 'Next', source_message_id });
  const path = `groups/design/threads/${short_id}`;
  expect(await socket.messages()).toMatchObject([
    { payload: { type: 1100, channel_id, source_message_id, content: expect.stringContaining('done') } },
  ]);

  await bo.post(`${path}/archive`);
  // The plain list leaves out archived threads; `status=all` brings them back with status 2.
  expect(await bo.get('groups/design/threads')).toMatchObject({ list: [] });
  expect(await bo.get('groups/design/threads?status=all')).toMatchObject({ list: [{ status: 2 }] });

  // Writing into an archived thread opens it again, with status 1, and makes the writer a member,
  // as the list of bo and chen below shows.
  await socket.send(String(channel_id), 5, text('One more thing'));
  expect(await bo.get(path)).toMatchObject({ status: 1, unread_count: 1, last_message_content: 'One more thing' });
  expect(await bo.get(`threads/${short_id}/members`)).toMatchObject([{ uid: 'bo' }, { uid: 'chen' }]);
  // The thread exists, but under another group, so its short id alone doesn't find it.
  await expect(bo.get(`groups/launch/threads/${short_id}`)).rejects.toMatchObject({ status: 404 });

  await bo.delete(path);
  expect(await socket.commands('conversationDeleted')).toMatchObject([{ param: { channel_id, channel_type: 5 } }]);
  expect(await chen.conversation(String(channel_id))).toBeUndefined();
});

it('keeps the announcement from outsiders, and new threads from the muted', async () => {
  const [ann, bo, liming] = [await as('ann'), await as('bo'), await as('liming')];
  // One request changes both the announcement and the muting of everyone.
  await ann.put('groups/launch', { notice: 'Still secret', forbidden: 1 });
  expect(await bo.get('channels/launch/2')).toMatchObject({ notice: 'Still secret' });
  // liming isn't in this group: the name is shown, the announcement comes back empty.
  expect(await liming.get('channels/launch/2')).toMatchObject({ name: 'Launch', notice: '' });
  // bo belongs to the group but is muted now, and a new thread would be a way around that.
  await expect(bo.post('groups/launch/threads', { name: 'Hear me' })).rejects.toMatchObject({ status: 403 });
});
