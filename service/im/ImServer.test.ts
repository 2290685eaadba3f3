/*
 * Runs the IM server on sample data and talks to it over sockets as several users. Each test signs
 * users in, opens one socket or more for them, and compares the acknowledgements and the frames
 * that arrive with what the service then reports as history or unread count. Reason codes are
 * written as plain numbers, so a changed value in the shared enum would fail here. Where a list is
 * compared with `toMatchObject`, its length counts too, so a frame too many fails as surely as a
 * missing one.
 */
import { expect, it } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { openTestSocket, text } from '../testing/testSocket';

const { service, as } = serveSampleData();

it('accepts a token only with its own uid and device flag', async () => {
  const { session } = await as('ann');
  // Each case spoils one field of a session that is otherwise valid, so a check left out on the
  // server lets exactly one of them through.
  for (const wrong of [{ token: 'made-up' }, { uid: 'bo' }, { deviceFlag: 2 }]) {
    const socket = await openTestSocket(service().imUrl, { ...session, ...wrong });
    expect(socket.reasonCode).toBe(2);
    await socket.closed;
  }
  expect((await openTestSocket(service().imUrl, session)).reasonCode).toBe(1);
});

it("delivers once to the peer and the sender's other windows, each under their own name for the channel", async () => {
  const ann = await as('ann');
  const [sending, other, bo] = [await ann.connect(), await ann.connect(), await (await as('bo')).connect()];
  const prefix = `s${SAMPLE_SPACES.acme}_`;

  // Both sends carry the client message number "same". The second stands for a client that missed
  // the first acknowledgement: it gets the same id and sequence back, and nothing is stored or
  // delivered again.
  const ack = await sending.send(`${prefix}bo`, 1, text('hi'), 'same');
  const repeat = await sending.send(`${prefix}bo`, 1, text('hi'), 'same');

  expect(ack).toMatchObject({ reasonCode: 1, messageSeq: 1 });
  expect(repeat).toMatchObject({ reasonCode: 1, messageSeq: 1, messageId: ack.messageId });
  // The window that sent learns of its message from the acknowledgement alone. Ann's other window
  // files it under Bo, while Bo gets it under Ann.
  expect(await sending.messages()).toEqual([]);
  expect(await other.messages()).toMatchObject([{ channel_id: `${prefix}bo`, from_uid: 'ann' }]);
  expect(await bo.messages()).toMatchObject([
    { channel_id: `${prefix}ann`, message_idstr: ack.messageId, header: { red_dot: 1 } },
  ]);
  expect(await ann.conversation(`${prefix}bo`)).toMatchObject({ unread: 0 });
});

it('refuses with the reason code of each case, and uses up no sequence', async () => {
  const ann = await as('ann');
  await ann.put('groups/everyone', { forbidden: 1 });
  await ann.post('groups/design/blacklist/add', { uids: ['chen'] });
  await ann.post('user/blacklist/chen');
  const chen = await (await as('chen')).connect();

  // Channel, channel type, payload and expected code. The cases with 9 fail on the payload before
  // the channel is looked at: notice type 1002 also as a string, a type that is an object, and 100
  // nested arrays where 64 levels are allowed.
  const cases: [string, number, unknown, number][] = [
    ['launch', 2, text('no member'), 3],
    ['launch____press-kit', 5, text('no member of its group'), 3],
    ['design', 2, text('blocked by the group'), 4],
    ['ann', 1, text('blocked by the peer'), 4],
    ['nowhere', 2, text('no channel'), 5],
    ['bo', 1, 'no object', 9],
    ['bo', 1, { type: 1002 }, 9],
    ['bo', 1, { type: '1002' }, 9],
    ['bo', 1, { type: { toString: 1 } }, 9],
    ['bo', 1, text('too deep', { nested: JSON.parse('['.repeat(100) + ']'.repeat(100)) }), 9],
    ['everyone', 2, text('all muted'), 11],
    ['helper', 1, text('no friend of the bot'), 11],
    ['nora', 1, text('a stranger'), 13],
  ];
  for (const [id, type, payload, reasonCode] of cases) {
    expect(await chen.send(id, type, payload), JSON.stringify(payload)).toMatchObject({ reasonCode, messageSeq: 0 });
  }
  // After five refusals in this very channel the first accepted message still gets sequence 1.
  // Type 2000 lies just past the notice range, so a client may send it.
  expect(await chen.send('bo', 1, { type: 2000 })).toMatchObject({ reasonCode: 1, messageSeq: 1 });
  expect(await (await ann.connect()).send('everyone', 2, text('the owner may'))).toMatchObject({ reasonCode: 1 });
});

it('passes on no frame from a client but a send', async () => {
  const [ann, bo] = [await (await as('ann')).connect(), await (await as('bo')).connect()];
  // Neither frame matches a branch of the message handler. On an accepted connection they are
  // dropped without an answer; before that they would close the socket.
  ann.write({ t: 'command', cmd: 'conversationDeleted', channel_id: 'bo', channel_type: 1 });
  ann.write(null);
  await ann.settle();
  expect(await bo.commands('conversationDeleted')).toEqual([]);
});

it('keeps a burst of 10,000 in order, on top of a history of 100,000', async () => {
  service().seedMessages({ from: 'bo', channel_id: 'design', channel_type: 2, count: 100_000 });
  const ann = await as('ann');
  const [receiver, sender] = [await ann.connect(), await (await as('bo')).connect()];

  // Written without waiting for acknowledgements, so that many frames reach the server together.
  for (let n = 0; n < 10_000; n++) {
    sender.write({
      t: 'send',
      clientSeq: n,
      clientMsgNo: `${n}`,
      channelId: 'design',
      channelType: 2,
      payload: text(`${n}`),
    });
  }
  await sender.settle();

  const received = await receiver.messages();
  expect(sender.all('sendack')).toHaveLength(10_000);
  expect(received).toHaveLength(10_000);
  // The design channel held 130 messages before the 100,000 were added, so the burst starts at
  // 100,131. Number and content are compared together, which would show a swap of two messages.
  expect(
    received.every((message, n) => message.message_seq === 100_131 + n && message.payload?.content === `${n}`),
  ).toBe(true);
  // 100,000 and 10,000, and the 30 that Ann had not read before.
  expect(await ann.conversation('design')).toMatchObject({ unread: 110_030 });
});

it('stores a stream as one message, and counts neither its chunks, call signals nor unstored messages', async () => {
  const ann = await as('ann');
  const socket = await ann.connect();
  const target = { from: 'helper', channel_id: 'ann', channel_type: 1 };
  for (const [seq, chunk] of ['One, ', 'two.'].entries()) {
    // The flag is 0 for the first chunk and 2 for the last, which closes the stream.
    await service().message({ ...target, payload: text(chunk), stream_no: 's', stream_seq: seq, stream_flag: seq * 2 });
  }
  await service().message({ ...target, payload: text('fleeting'), no_persist: 1 });
  await service().message({ ...target, payload: { type: 9994 } });

  // Both chunks share sequence 1, and only the first asks for a red dot. The unstored message has
  // sequence 0 and uses none up, so the call signal, which is stored, gets 2.
  expect(await socket.messages()).toMatchObject([
    { message_seq: 1, stream_seq: 0, header: { red_dot: 1 } },
    { message_seq: 1, stream_seq: 1, header: { red_dot: 0, no_persist: 0 }, payload: text('two.') },
    { message_seq: 0, header: { no_persist: 1 } },
    { message_seq: 2, header: { red_dot: 0 } },
  ]);
  expect(await ann.history('helper', 1)).toMatchObject([{ payload: text('One, two.'), stream_flag: 2 }, {}]);
  expect(await ann.conversation('helper')).toMatchObject({ unread: 1 });
});

it('tells contacts of the first and the last connection only', async () => {
  // Bo has to be connected before Ann opens her windows, or he would miss the first notice.
  const [bo, ann] = [await (await as('bo')).connect(), await as('ann')];
  const windows = [await ann.connect(), await ann.connect()];
  for (const window of windows) window.close();
  // The server hears of a closed socket some time later, hence the polling. Four changes of Ann's
  // windows make two notices.
  await expect
    .poll(async () => (await bo.commands('onlineStatus')).map(({ param }) => param))
    .toEqual([
      { uid: 'ann', online: 1 },
      { uid: 'ann', online: 0 },
    ]);
});

it('ends the login with a kick, but not by going away and coming back', async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  const before = await ann.connect();
  // Stopping breaks the sockets without a kick frame and leaves the login as it was, so the same
  // session connects again after the start.
  await service().im('stop');
  await before.closed;
  await expect(ann.connect()).rejects.toThrow('503');
  expect(before.all('kick')).toEqual([]);

  await service().im('start');
  const after = await ann.connect();
  await service().im('kick', 'ann');
  await after.closed;
  expect(after.all('kick')).toEqual([{ t: 'kick', reasonCode: 12 }]);
  // The kick has also made Ann's token worthless for plain requests, while Bo's login is
  // untouched.
  await expect(ann.get('space/my')).rejects.toMatchObject({ status: 401, code: 'err.shared.auth.token_invalid' });
  expect((await bo.connect()).reasonCode).toBe(1);
});
