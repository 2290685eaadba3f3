/*
 * Drives the message routes as several sample users and checks what each of them sees afterwards.
 * The usual path is that a message enters a channel through the service's control call, one user
 * changes it through a route, and another user's history, sync answer or socket commands are read
 * back. The expected figures start from the unchanged sample, in which the design channel ends at
 * sequence 130.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';

const { service, as } = serveSampleData();
const design = { channel_id: 'design', channel_type: 2 };

/**
 * Sends to design and returns the id that the routes take. Timestamps are in seconds, so the 1000
 * used below dates a message to 1970, long past any time limit.
 */
async function say(from: string, payload: JsonObject, timestamp?: number): Promise<string> {
  return (await service().message({ from, ...design, payload, timestamp })).message_id;
}

// With 130 messages and a page of 30, mode 0 reads back from the start, which is included: 100
// gives 71 to 100. Mode 1 reads forward: 95 gives 95 to 124. The end is left out, so 10 to 13
// stops at 12. A start of 500 falls back to the newest messages, while a start of 0 is empty in
// mode 0 and begins at 1 in mode 1.
it.each([
  [{}, 101, 130],
  [{ start_message_seq: 100, pull_mode: 0 }, 71, 100],
  [{ start_message_seq: 5, pull_mode: 0 }, 1, 5],
  [{ start_message_seq: 500, pull_mode: 0, limit: 2 }, 129, 130],
  [{ start_message_seq: 0, pull_mode: 0 }, undefined, undefined],
  [{ start_message_seq: 95, pull_mode: 1 }, 95, 124],
  [{ start_message_seq: 0, pull_mode: 1 }, 1, 30],
  [{ start_message_seq: 131, pull_mode: 1 }, undefined, undefined],
  [{ start_message_seq: 10, end_message_seq: 13, pull_mode: 1 }, 10, 12],
])('pages %j from %s to %s', async (request, first, last) => {
  const page = await (await as('ann')).history('design', 2, request);
  // An empty page has neither a first nor a last message, hence the rows with undefined.
  expect([page[0]?.message_seq, page.at(-1)?.message_seq]).toEqual([first, last]);
});

it('keeps a history from outsiders, also when they name its messages through a channel of their own', async () => {
  const message_id = await say('bo', text('ours'));
  const nora = await as('nora');
  await expect(nora.history('design', 2)).rejects.toMatchObject({ status: 403 });
  // The id is real but belongs to design. Named under Nora's direct channel with bo it gets a 404,
  // so knowing an id opens no conversation.
  const request = { channel_id: 'bo', channel_type: 1, message_id, emoji: '👍' };
  await expect(nora.post('reactions', request)).rejects.toMatchObject({ status: 404 });
});

it('lets the author revoke for a while and the owner always, and withholds the text from others', async () => {
  const [ann, bo, chen] = [await as('ann'), await as('bo'), await as('chen')];
  const socket = await chen.connect();
  const revoke = (id: string) => `message/revoke?channel_id=design&channel_type=2&message_id=${id}`;
  // The order matters below: the fresh message is sent last, so it is the one that `at(-1)` finds
  // in both histories.
  const [old, fresh] = [await say('bo', text('old'), 1000), await say('bo', text('oops'))];

  // Chen is neither the author nor the owner, so even a fresh message is refused. Bo's own old
  // message fails for another reason, its age, and only ann, the owner, can still revoke it.
  await expect(chen.post(revoke(fresh))).rejects.toMatchObject({ status: 403 });
  await expect(bo.post(revoke(old))).rejects.toMatchObject({ code: 'err.server.message.revoke_timeout' });
  await bo.post(revoke(fresh));
  await ann.post(revoke(old));

  // Two commands for four attempts: the refused ones announce nothing.
  expect(await socket.commands('messageRevoke')).toMatchObject([
    { ...design, from_uid: 'bo', param: { message_id: fresh } },
    { ...design, from_uid: 'ann', param: { message_id: old } },
  ]);
  // Other members get a payload cut down to its type. The author still gets the text, with the
  // revoke flag beside it.
  expect((await chen.history('design', 2)).at(-1)?.payload).toEqual({ type: 1 });
  expect((await bo.history('design', 2)).at(-1)).toMatchObject({ payload: text('oops'), message_extra: { revoke: 1 } });
});

it('leaves nothing of a revoked message in a quote or in the card of a thread that was begun from it', async () => {
  const [bo, chen] = [await as('bo'), await as('chen')];
  const source = await say('bo', text('the secret'));
  const reply = { message_id: source, from_uid: 'bo', from_name: 'Bo', payload: text('the secret') };
  await say('chen', text('Really?', { reply }));
  const { short_id } = await bo.post('groups/design/threads', { name: 'Next', source_message_id: source });
  const read = async () => JSON.stringify(await chen.history('design', 2));
  // The three copies are the message itself, the quote in Chen's reply and the card that the new
  // thread put into the channel.
  expect((await read()).match(/the secret/g)).toHaveLength(3);
  await bo.post(`message/revoke?channel_id=design&channel_type=2&message_id=${source}`);
  expect(await read()).not.toContain('the secret');
  // Deleting the thread alters what its card refers to, so the history is read once more
  // afterwards.
  await bo.delete(`groups/design/threads/${short_id}`);
  expect(await read()).not.toContain('the secret');
});

it('leaves a revoked direct message in the space where it was sent', async () => {
  const payload = text('oops', { space_id: 'one' });
  // Each side names a direct conversation by the other person: bo sends and revokes in channel
  // `ann`, while ann reads channel `bo`.
  const { message_id } = await service().message({ from: 'bo', channel_id: 'ann', channel_type: 1, payload });
  await (await as('bo')).post(`message/revoke?channel_id=ann&channel_type=1&message_id=${message_id}`);
  // The content is gone as in a group, but `space_id` has to survive, since it is what ties this
  // message to a space.
  expect((await (await as('ann')).history('bo', 1)).at(-1)?.payload).toEqual({ type: 1, space_id: 'one' });
});

it('brings edits and receipts by version', async () => {
  const [bo, chen] = [await as('bo'), await as('chen')];
  const socket = await chen.connect();
  const [first, second] = [await say('bo', text('teh')), await say('bo', text('second'))];
  const edit = { ...design, message_id: first, content_edit: JSON.stringify(text('the')) };

  await expect(chen.post('message/edit', edit)).rejects.toMatchObject({ status: 403 });
  // The id is sent twice on purpose: the receipt must count once, which `readed_count: 1` confirms
  // below.
  await chen.post('message/readed', { ...design, message_ids: [second, second] });
  await bo.post('message/edit', edit);

  // One command comes from the receipt and one from bo's edit; Chen's refused edit sent none.
  expect(await socket.commands('syncMessageExtra')).toMatchObject([design, design]);
  // Versions rise with each change in the channel, not with the age of the message. The receipt
  // came first, so the second message has version 1, and the edit gives the first message version
  // 2.
  expect(await chen.post('message/extra/sync', { ...design, extra_version: 0 })).toMatchObject([
    { message_id_str: second, extra_version: 1, readed: 1, readed_count: 1, unread_count: 2 },
    { message_id_str: first, extra_version: 2, content_edit: text('the') },
  ]);
  // A client that already has version 1 gets only what came later, here the edit.
  expect(await chen.post('message/extra/sync', { ...design, extra_version: 1 })).toHaveLength(1);
});

it('toggles reactions and announces them under the channel that each side knows', async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  const socket = await bo.connect();
  const message_id = (await ann.history('bo', 1))[0]?.message_idstr;
  // The same call adds the reaction and takes it back, depending on what is there already.
  const toggle = () => ann.post('reactions', { channel_id: 'bo', channel_type: 1, message_id, emoji: '👍' });

  expect(await toggle()).toMatchObject({ message_id, channel_id: 'bo', seq: 1, is_deleted: 0 });
  // The withdrawn reaction is kept, marked as deleted and with a higher `seq`. Without that
  // record, a client that syncs from an earlier `seq` would never learn of the removal.
  expect(await toggle()).toMatchObject({ seq: 2, is_deleted: 1 });

  // Ann reacted under channel `bo`; the command and the sync answer for bo must name the same
  // conversation `ann`.
  const bosChannel = { channel_id: 'ann', channel_type: 1 };
  expect((await socket.commands('syncMessageReaction')).at(-1)?.param).toEqual({ ...bosChannel, seq: 2 });
  expect(await bo.post('reaction/sync', { ...bosChannel, seq: 1 })).toMatchObject([
    { ...bosChannel, name: 'Ann Lee', is_deleted: 1 },
  ]);
});

it("deletes and clears only in one's own view", async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  // The new message gets sequence 131, right after the 130 of the sample.
  await ann.delete('message', [{ ...design, message_id: await say('bo', text('noise')) }]);
  // Clears everything up to 129 for ann, which leaves 130 and the deleted 131.
  await ann.post('message/offset', { ...design, message_seq: 129 });

  // The history still lists a message that ann deleted, with a flag, whereas cleared ones are
  // missing altogether. The conversation below counts and shows only 130.
  expect(await ann.history('design', 2)).toMatchObject([{ message_seq: 130 }, { is_deleted: 1 }]);
  expect(await ann.conversation('design')).toMatchObject({ unread: 1, recents: [{ message_seq: 130 }] });
  // Bo's default page is still full: 30 messages, none of them deleted.
  expect((await bo.history('design', 2)).filter((message) => !message.is_deleted)).toHaveLength(30);
});

it('turns mentions into reminders, which only their owner can finish', async () => {
  const [ann, liming] = [await as('ann'), await as('liming')];
  const socket = await ann.connect();
  // Nora is not in the group. Being named in the mention must not bring her a reminder, nor with
  // it a word from this channel.
  const named = await say('bo', text('@Ann Lee', { mention: { uids: ['ann', 'nora'] } }));
  const all = await say('bo', text('@all', { mention: { humans: 1 } }));
  const sync = (user = ann, version = 0) =>
    user.post<{ id: number; version: number }[]>('message/reminder/sync', { version });

  const reminders = await sync();
  expect(reminders).toMatchObject([{ ...design, message_id: named, reminder_type: 1, done: 0 }, { message_id: all }]);
  expect(await sync(await as('nora'))).toEqual([]);

  // Liming tries to finish a reminder of ann's. The call is not refused, but it must have no
  // effect.
  await liming.post('message/reminder/done', [reminders[1]?.id]);
  await ann.post('message/reminder/done', [reminders[0]?.id]);
  // Finishing gives a reminder a new version, above that of the second one. A sync from there
  // returns just the first, now done, and so also shows that Liming's attempt changed nothing.
  expect(await sync(ann, reminders[1]?.version)).toMatchObject([{ message_id: named, done: 1 }]);
  // Two commands announce the new reminders and the third ann's finished one; Liming's attempt
  // caused none for ann.
  expect(await socket.commands('syncReminders')).toHaveLength(3);
});

it('lists the files of a channel by category and page', async () => {
  // One message with a text and two pictures.
  const content = [{ type: 'text', text: 'Boats' }, ...['a', 'b'].map((name) => ({ type: 'image', url: name, name }))];
  await say('bo', { type: 14, content });
  const files = await (await as('ann')).post('message/channel/files', { ...design, category: 'image', limit: 2 });
  // The message appears once, by its first picture: after `a` comes a file of the sample, not `b`.
  // The total of 4 counts all matches, although the page holds 2.
  const listed = [
    { name: 'a', url: 'a' },
    { name: 'cover-dusk.png', from_name: '陈晨' },
  ];
  expect(files).toMatchObject({ total: 4, has_more: true, files: listed });
});

it('lists no file that burns after reading or was sent in another space', async () => {
  const bo = { channel_id: 'bo', channel_type: 1 };
  const spaceId = SAMPLE_SPACES.acme;
  const file = { type: 8, url: 'f' };
  const payloads = [
    { ...file, name: 'here', space_id: spaceId },
    { ...file, name: 'elsewhere', space_id: 'other' },
    { ...file, name: 'burning', space_id: spaceId, flame: 1 },
  ];
  for (const payload of payloads) await service().message({ from: 'ann', ...bo, payload });
  // The search runs in the space of the first payload. A limit of 3 has room for all three new
  // files, so one listed by mistake would show.
  const { files } = await (await as('ann', spaceId)).post<{ files: JsonObject[] }>('message/channel/files', {
    ...bo,
    limit: 3,
  });
  // Files of the sample may share the page, so only names sent by this test are compared.
  expect(files.map(({ name }) => name).filter((name) => payloads.some((sent) => sent.name === name))).toEqual(['here']);
});

it('takes no reaction from one who is blocked', async () => {
  const toAnn = { channel_id: 'ann', channel_type: 1 };
  const { message_id } = await service().message({ from: 'bo', ...toAnn, payload: text('hi') });
  // The message was sent before the block, so it exists and bo could name it; the refusal comes
  // from the block alone.
  await (await as('ann')).post('user/blacklist/bo');
  const reaction = (await as('bo')).post('reactions', { ...toAnn, message_id, emoji: 'any text' });
  await expect(reaction).rejects.toMatchObject({ status: 403 });
});

it('names the reason for which it refuses a reaction', async () => {
  const [words, picture] = [await say('bo', text('ours')), await say('bo', { type: 2, url: 'a.png' })];
  const refusal = async (uid: string, message_id: string) =>
    (await as(uid)).post('reactions', { ...design, message_id, emoji: '👍' }).catch(({ code }) => code);

  expect(await refusal('nora', words)).toBe('err.server.message.channel_access_denied');
  expect(await refusal('chen', picture)).toBe('err.server.message.reaction_unsupported_type');
  // Has to come last, since the two refusals above need a group that still exists.
  await (await as('ann')).delete('groups/design/disband');
  expect(await refusal('chen', words)).toBe('err.server.message.group_disbanded');
});

it('lets only its creator recall what a bot said, however long ago', async () => {
  const everyone = { channel_id: 'everyone', channel_type: 2 };
  // Ann created the bot but also owns this group. Once bo is the owner, only her being the creator
  // can explain that her revoke succeeds.
  await (await as('ann')).post('groups/everyone/transfer/bo');
  const { message_id } = await service().message({
    from: 'helper',
    ...everyone,
    payload: text('old'),
    timestamp: 1000,
  });
  const revoke = `message/revoke?channel_id=everyone&channel_type=2&message_id=${message_id}`;
  // Chen is an ordinary member here; the bot's message is no more open to others than a person's.
  await expect((await as('chen')).post(revoke)).rejects.toMatchObject({ status: 403 });
  await (await as('ann')).post(revoke);
});
