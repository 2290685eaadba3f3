/*
 * Tests the conversation list as a user's windows see it: order, unread counts, clearing, hiding,
 * drafts, and the commands that keep windows in step. Messages come in through
 * `service().message`, and the outcome is read back with `sync` or `conversation` by a user signed
 * in to a given space. Many cases turn on direct chats, which show in several spaces while each
 * message may name one.
 */
import { expect, it } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';

const { service, as } = serveSampleData();
const { acme, blueLab } = SAMPLE_SPACES;
const design = { channel_id: 'design', channel_type: 2 };

it('lists the groups of the space and all direct chats, newest first', async () => {
  const inAcme = await (await as('ann', acme)).sync();
  expect(inAcme.conversations.map((record) => [record.channel_id, record.unread])).toEqual([
    ['design', 30],
    ['bo', 0],
    ['chen', 0],
    ['launch', 0],
    ['launch____press-kit', 0],
    ['launch____release-notes', 0],
    ['everyone', 0],
    ['reference', 0],
  ]);
  // Arrays must match in length here, so exactly one recent message comes along, the last.
  expect(inAcme.conversations[0]).toMatchObject({ space_id: acme, recents: [{ message_seq: 130 }] });

  const inBlueLab = await (await as('ann', blueLab)).sync();
  expect(inBlueLab.conversations.map((record) => record.channel_id)).toEqual(['bo', 'chen']);
  // Both spaces are counted whichever one is open, so the 30 of Acme show while Blue Lab is
  // synced.
  expect(inBlueLab.space_unreads).toEqual({ [acme]: 30, [blueLab]: 0 });
  await expect((await as('bo', blueLab)).sync()).rejects.toMatchObject({ status: 403 });
});

it('counts a lone notice of a group for no space', async () => {
  const ann = await as('ann', acme);
  const inLaunch = { from: 'bo', channel_id: 'launch', channel_type: 2 };
  // The 30 are the unread messages of `design`. The notice alone adds nothing, but once a text
  // follows it, both count, hence 32 and not 31.
  for (const [payload, expected] of [
    [{ type: 1002, content: '{0} joined' }, 30],
    [text('Welcome'), 32],
  ] as const) {
    await service().message({ ...inLaunch, payload });
    expect((await ann.sync()).space_unreads).toMatchObject({ [acme]: expected });
  }
});

it('sets the unread count both ways, and tells all windows', async () => {
  const ann = await as('ann', acme);
  const socket = await ann.connect();
  // The 12 follows a 0, so the call has to raise the count as well as clear it.
  for (const unread of [0, 12]) {
    await ann.put('conversation/clearUnread', { ...design, unread });
    expect(await ann.conversation('design')).toMatchObject({ unread });
    // The commands of both rounds pile up on the socket, so the last one is taken.
    expect((await socket.commands('unreadClear')).at(-1)?.param).toEqual({
      ...design,
      unread,
      message_seq: 130,
      cleared_seq: 0,
    });
  }
});

it('counts and clears a direct chat in each space apart', async () => {
  const [inAcme, inBlueLab] = [await as('ann', acme), await as('ann', blueLab)];
  // One message is for Acme, one names no space and two are for Blue Lab. The one without a space
  // counts in both, so Acme has 1 + 1 = 2 of the 4.
  for (const space_id of [acme, undefined, blueLab, blueLab]) {
    await service().message({
      from: 'chen',
      channel_id: 'ann',
      channel_type: 1,
      payload: text(`in ${space_id}`, { space_id }),
    });
  }
  expect(await inAcme.conversation('chen')).toMatchObject({
    unread: 4,
    space_unread: 2,
    space_last_message: { payload: text('in undefined') },
  });

  // Reads the two messages that Acme sees, which leaves the two of Blue Lab as the total.
  await inAcme.put('conversation/clearUnread', { channel_id: 'chen', channel_type: 1, unread: 0 });
  expect(await inAcme.conversation('chen')).toMatchObject({ unread: 2, space_unread: 0 });
  // It would be 3 if the message without a space were still unread here.
  expect(await inBlueLab.conversation('chen')).toMatchObject({ space_unread: 2 });

  // The one from Acme lies among the four, and stays read. What names no space is unread in both.
  await (await as('ann')).put('conversation/clearUnread', { channel_id: 'chen', channel_type: 1, unread: 0 });
  // Only three of the new messages show in Blue Lab, so the fourth is an older one. Acme shares
  // that one and the one without a space, hence the 2 at the end.
  await inBlueLab.put('conversation/clearUnread', { channel_id: 'chen', channel_type: 1, unread: 4 });
  expect(await inBlueLab.conversation('chen')).toMatchObject({ space_unread: 4 });
  expect(await inAcme.conversation('chen')).toMatchObject({ space_unread: 2 });
});

it('hides a deleted conversation until its next message', async () => {
  const ann = await as('ann');
  await ann.delete('conversations/design/2');
  expect(await ann.conversation('design')).toBeUndefined();
  await service().message({ from: 'bo', ...design, payload: text('still here') });
  // The 30 unread from before the deletion don't come back with the conversation.
  expect(await ann.conversation('design')).toMatchObject({ unread: 1 });
});

it('hides a direct chat in one space, up to the last message that the user knew of', async () => {
  const [inAcme, inBlueLab] = [await as('ann', acme), await as('ann', blueLab)];
  const write = (space_id: string) =>
    service().message({ from: 'chen', channel_id: 'ann', channel_type: 1, payload: text('hi', { space_id }) });
  await write(blueLab);
  const { message_seq } = await write(acme);
  await write(acme);
  const hide = (upToSeq: number) => inAcme.delete(`conversations/chen/1?message_seq=${upToSeq}`);

  // One more message came after `message_seq`, so the chat stays listed with just that one unread.
  await hide(message_seq);
  expect(await inAcme.conversation('chen')).toMatchObject({ space_unread: 1 });
  await hide(message_seq + 1);
  // From another window, which knew less and was slower.
  await hide(message_seq);
  // The late request with the lower number must not bring anything back, and neither may a message
  // meant for another space.
  await write(blueLab);
  expect(await inAcme.conversation('chen')).toBeUndefined();
  expect(await inBlueLab.conversation('chen')).toMatchObject({ space_unread: 2 });
  // Another window may tell the count that it was closed with, and the next message brings back only itself.
  await inAcme.put('conversation/clearUnread', { channel_id: 'chen', channel_type: 1, unread: 2 });
  await write(acme);
  expect(await inAcme.conversation('chen')).toMatchObject({ space_unread: 1 });
});

it('keeps drafts and settings for their owner alone', async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  const { version } = await ann.post('conversations/design/2/extra', {
    browse_to: 7,
    keep_offset_y: -3.5,
    draft: 'Hm',
  });
  await ann.put('groups/design/setting', { top: 1, mute: 1 });

  // What was set as `top` is read back as `stick`, here and in the channel record.
  expect(await ann.conversation('design')).toMatchObject({ stick: 1, extra: { draft: 'Hm', keep_offset_y: -3.5 } });
  expect(await ann.get('channels/design/2')).toMatchObject({ channel: design, mute: 1, extra: { space_id: acme } });
  expect(await ann.post('conversation/extra/sync', { version: 0 })).toMatchObject([{ ...design, browse_to: 7 }]);
  // Asking from the draft's own version returns nothing, so a client can pass on the version it
  // got and not receive its own draft again.
  expect(await ann.post('conversation/extra/sync', { version })).toEqual([]);
  expect(await bo.post('conversation/extra/sync', { version: 0 })).toEqual([]);
  expect(await bo.get('channels/design/2')).toMatchObject({ mute: 0, stick: 0 });
});

it('tells the other windows of a stored draft, also those that share a login', async () => {
  const [here, elsewhere] = [await as('ann'), await as('ann')];
  // The first login has one window and the second has two, which is what the counts below turn on.
  const windows = [await here.connect(), await elsewhere.connect(), await elsewhere.connect()];
  const told = () => Promise.all(windows.map(async (one) => (await one.commands('syncConversationExtra')).length));

  await here.post('conversations/bo/1/extra', { draft: 'a' });
  // The login that saved has a single window, and that isn't told of its own draft.
  expect(await told()).toEqual([0, 1, 1]);
  await elsewhere.post('conversations/bo/1/extra', { draft: 'b' });
  // Now the saving login has two windows. Both are told, so the one that didn't save can't miss
  // the draft.
  expect(await told()).toEqual([1, 2, 2]);
});
