// @vitest-environment node
import { describe, expect, it, vi } from 'vitest';
import { Channel, Message } from '@/imClient/records';
import { MessageReactionService } from './messageReactionService';
import { canWriteMessageReaction } from './reactionCapability';
import { maxMessageReactionSeq, mergeMessageReaction, normalizeMessageReactions } from './reactionRecords';
import { createMessageReactionSyncController, messageReactionCommandSeq } from './reactionSync';

const channel = new Channel('g1', 2);
const inChannel = { channel_id: 'g1', channel_type: 2 };
/**
 * One reaction change as the service sends it, by bo on the message m. The fields come last and
 * may spoil or replace any part.
 */
const change = (seq: number, fields = {}) => ({
  ...inChannel,
  message_id: 'm',
  uid: 'bo',
  emoji: '👍',
  seq,
  ...fields,
});

/**
 * Joins the real service and controller to a fake post, with a single loaded message, so a test
 * sees the path from answer to message.
 */
function setUp() {
  const post = vi.fn();
  const notify = vi.fn();
  const service = new MessageReactionService({ post });
  const message = Object.assign(new Message(channel), { messageID: 'm' });
  const { request } = createMessageReactionSyncController({
    channel,
    heldSeq: () => maxMessageReactionSeq(message.zunoReactions),
    findMessage: (id) => (id === message.messageID ? message : undefined),
    sync: (query) => service.sync(query),
    notify,
  });
  // The sequences the pulls started from, in order; their number is also the number of requests.
  const askedFrom = () => post.mock.calls.map(([, body]) => body.seq);
  return { post, notify, service, message, request, askedFrom };
}

it('never lets an older state replace a newer one', () => {
  const states = normalizeMessageReactions([
    change(7),
    change(5, { is_deleted: 1 }),
    change(1, { uid: 'ann' }),
    'junk',
  ]);
  // The withdrawal at 5 comes after the state at 7 and is ignored, ann's reaction is another
  // user's and is appended, and the junk is dropped before merging.
  expect(states.reduce(mergeMessageReaction, [])).toMatchObject([{ seq: 7, isDeleted: 0 }, { uid: 'ann' }]);
});

// Id and type are compared strictly, so the type "2" as text doesn't match. A sequence given as
// text counts as 0, which asks for nothing.
it.each([
  [{ seq: 4 }, 4],
  [{ seq: 0 }, undefined],
  [{ seq: '4' }, undefined],
  [{ seq: 4, channel_type: '2' }, undefined],
  [{ seq: 4, channel_id: 'g2' }, undefined],
])('reads the command %j', (param, seq) => {
  expect(messageReactionCommandSeq('syncMessageReaction', { ...inChannel, ...param }, channel)).toBe(seq);
});

it('toggles, and refuses an answer without a sequence', async () => {
  const { post, service } = setUp();
  const toggle = () => service.toggle({ messageId: 'm', channelId: 'g1', channelType: 2, emoji: '👍' });
  // The second answer is complete but for its sequence, which is text and not a number.
  post.mockResolvedValueOnce(change(3, { is_deleted: 1 })).mockResolvedValueOnce(change(3, { seq: '3' }));
  expect(await toggle()).toMatchObject({ seq: 3, isDeleted: 1 });
  expect(post).toHaveBeenCalledWith('reactions', { ...inChannel, message_id: 'm', emoji: '👍' });
  await expect(toggle()).rejects.toThrow('Invalid message reaction response');
});

describe('catching up', () => {
  it('follows commands that come during a pull, with one request at a time', async () => {
    const { post, request, askedFrom, message } = setUp();
    post.mockResolvedValueOnce([change(10)]);
    post.mockResolvedValueOnce([change(11, { is_deleted: 1 }), change(12, { message_id: 'not loaded' })]);
    // The first call starts the pull from 0 towards 10. The other two arrive while it waits, raise
    // the target to 12 and share its promise; the 11 doesn't lower it.
    await Promise.all([10, 12, 11].map(request));
    // The cursor already stands at 12, so this one resolves without a request.
    await request(12);
    expect(askedFrom()).toEqual([0, 10]);
    // Two changes reached the message: the reaction at 10 and its withdrawal at 11. The change at
    // 12 belongs to a message that isn't loaded and only moves the cursor.
    expect(message).toMatchObject({ revision: 2, zunoReactions: [{ seq: 11, isDeleted: 1 }] });
  });

  it('shows what came before a failure, goes on from there, and stops when nothing new comes', async () => {
    const { post, request, askedFrom, notify } = setUp();
    post
      .mockResolvedValueOnce([change(2)])
      .mockRejectedValueOnce(new Error('offline'))
      .mockResolvedValue([change(2)]);
    // The first answer moves the cursor to 2 before the second request fails, and the reaction it
    // brought is kept.
    await expect(request(5)).rejects.toThrow('offline');
    await request(5);
    // The second attempt starts from 2, gets 2 again and gives up, although 5 was asked for.
    expect(askedFrom()).toEqual([0, 2, 2]);
    // The repeated state at 2 changes nothing, so the one notification is that of the failed
    // attempt.
    expect(notify).toHaveBeenCalledOnce();
  });
});

it('lets nobody write reactions who may not read them', () => {
  const mayWrite = (read: boolean, write: boolean) => canWriteMessageReaction({ read, write });
  // The last case has write permission alone, which isn't enough.
  expect([mayWrite(true, true), mayWrite(true, false), mayWrite(false, true)]).toEqual([true, false, false]);
});
