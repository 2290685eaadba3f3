// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { setImChannelSubscribersCache } from '@/imClient/cache/subscribers';
import type { JsonObject } from '@/imClient/frames';
import { Channel } from '@/imClient/records';
import { wireMessage } from '@/imClient/testing/fakeIm';
import { Convert } from '../convert/convert';
import type { ServerConversation } from '../convert/serverRecords';
import { createTestScope } from '../testing/testScope';
import { ConversationWrap } from './conversationWrap';
import { shouldSkipChannelForSpace, shouldSkipConversationForSpace, shouldSkipMessageForSpace } from './spaceRules';

/**
 * Has 32 lower-case letters, so that an id of the form s, space, underscore, peer is read as
 * carrying a space prefix. The upper-case row below shows that case matters.
 */
const HERE = 'a'.repeat(32);
const THERE = 'b'.repeat(32);

/**
 * Gives the rules one group for each source of a space. The map names a space for mine, foreign
 * and joined, cached has its space only in the channel information, and joined lies in THERE but
 * lists the user as a member who came from HERE.
 */
function setUp(currentSpaceId = HERE) {
  const scope = createTestScope({ currentSpaceId });
  scope.channelSpaceMap.set('mine_2', HERE).set('foreign_2', THERE).set('joined_2', THERE);
  setImChannelInfoCache(scope.im, { channel: new Channel('cached', 2), title: '', orgData: { space_id: HERE } });
  const me = { uid: 'ann', name: 'Ann', orgData: { source_space_id: HERE } };
  setImChannelSubscribersCache(scope.im, new Channel('joined', 2), [me]);

  // Builds a person chat by default, with 3 unread messages and a last one of sequence 50. The
  // given fields are spread last, so they replace these figures, recents included.
  function wrap(channel_id: string, payload: JsonObject, fields: Partial<ServerConversation> = {}) {
    const channel = { channel_id, channel_type: fields.channel_type ?? 1 };
    const recents = [wireMessage({ ...channel, message_seq: 50, payload: { type: 1, ...payload } })];
    return new ConversationWrap(Convert.toConversation({ ...channel, unread: 3, recents, ...fields }, scope.im), scope);
  }
  return { scope, wrap };
}

// A prefix decides before the type does. An unknown group is skipped, but a thread is skipped only
// if its parent group is known to be foreign, so a thread of the unknown group stays. The group
// joined stays although its space is THERE, because the user's membership comes from HERE. Type 3
// has no rule of its own and is skipped.
it.each([
  ['bo', 1, false],
  [`s${HERE}_bo`, 1, false],
  [`s${THERE}_bo`, 1, true],
  [`s${THERE.toUpperCase()}_bo`, 1, false],
  ['mine', 2, false],
  ['cached', 2, false],
  ['joined', 2, false],
  ['foreign', 2, true],
  ['unknown', 2, true],
  ['unknown____t', 5, false],
  ['joined____t', 5, false],
  ['foreign____t', 5, true],
  ['foreign____t____t', 5, false],
  ['desk', 3, true],
])('skips the channel %s of type %i: %s, and none without a space', (id, type, skipped) => {
  expect(shouldSkipChannelForSpace(new Channel(id, type), setUp().scope)).toBe(skipped);
  // Without a current space the rule returns before it looks at prefix or type, so even the
  // foreign rows give false.
  expect(shouldSkipChannelForSpace(new Channel(id, type), setUp('').scope)).toBe(false);
});

it('remembers the spaces that it had to look up', () => {
  const { scope } = setUp();
  // The calls matter here for what they leave in the maps. The space of cached equals the current
  // one, so its membership isn't looked up; joined differs and needs the second map.
  for (const id of ['cached', 'joined']) shouldSkipChannelForSpace(new Channel(id, 2), scope);
  expect([scope.channelSpaceMap.get('cached_2'), scope.channelMySourceSpaceMap.get('joined_2')]).toEqual([HERE, HERE]);
});

describe('a conversation in a space', () => {
  // Being listed and showing a message are separate for a system bot: it stays in the list even
  // when its last message is hidden. Its unread count drops to 0 only if that message names no
  // space; with THERE named, the 3 remains.
  it.each([
    { peer: 'bo', sentIn: HERE, listed: true, shown: true, unread: 3 },
    { peer: 'bo', sentIn: undefined, listed: true, shown: true, unread: 3 },
    { peer: 'bo', sentIn: THERE, listed: false, shown: false, unread: 3 },
    { peer: 'botfather', sentIn: HERE, listed: true, shown: true, unread: 3 },
    { peer: 'botfather', sentIn: undefined, listed: true, shown: false, unread: 0 },
    { peer: 'botfather', sentIn: THERE, listed: true, shown: false, unread: 3 },
  ])('with $peer whose last message was sent in $sentIn', ({ peer, sentIn, ...expected }) => {
    const { scope, wrap } = setUp();
    const { conversation, lastMessage, unread } = wrap(peer, { space_id: sentIn });
    const listed = !shouldSkipConversationForSpace(conversation, scope);
    expect({ listed, shown: lastMessage !== undefined, unread }).toEqual(expected);
    // The rule for a single message has to agree with the one for the conversation, or a chat
    // could show a message that the list hides.
    expect(conversation.lastMessage && shouldSkipMessageForSpace(conversation.lastMessage, scope)).toBe(
      !expected.shown,
    );
  });

  it("prefers the service's figures for the space, also a count of 0", () => {
    const fields = { space_unread: 0, space_last_message: wireMessage({ message_seq: 7 }) };
    // The 0 has to win over the plain count of 3, so a missing figure must be told from a zero
    // one. Without a space, the figures of the whole conversation apply again.
    expect(setUp().wrap('bo', {}, fields)).toMatchObject({ unread: 0, lastMessage: { messageSeq: 7 } });
    expect(setUp('').wrap('bo', {}, fields)).toMatchObject({ unread: 3, lastMessage: { messageSeq: 50 } });
  });

  it('keeps a person who wrote last in another space, where their last message of this one puts them', () => {
    const here = wireMessage({ message_seq: 7, timestamp: 70, payload: { type: 1, space_id: HERE } });
    const { scope, wrap } = setUp();
    // The conversation's own time is 500, but the message that shows is the one of 70, and sorting
    // by 500 would put the chat too high.
    const { conversation, timestamp } = wrap('bo', { space_id: THERE }, { timestamp: 500, space_last_message: here });
    expect([shouldSkipConversationForSpace(conversation, scope), timestamp]).toEqual([false, 70]);
  });

  // A single unread message that is somebody else's notice counts as 0. With 2 unread the count
  // stays whole, and when the notice is the user's own, the 1 is kept for the text before it.
  it.each([
    ['a lone one', 'bo', 1, 0],
    ['one after a text', 'bo', 2, 2],
    ['one’s own after a text', 'ann', 1, 1],
  ])('counts with a group notice, %s', (_, from_uid, unread, expected) => {
    const recents = [wireMessage({ from_uid, payload: { type: 1002 } })];
    expect(setUp().wrap('mine', {}, { channel_type: 2, unread, recents }).unread).toBe(expected);
  });

  // The message in the chat has sequence 50. A handled reminder at 50 covers its mention, one at
  // 49 does not, and an open reminder flags the chat without a mention.
  it.each([
    ['an open reminder', { message_seq: 10, done: 0 }, [], true],
    ['a mention that was handled', { message_seq: 50, done: 1 }, ['ann'], false],
    ['a mention after the handled one', { message_seq: 49, done: 1 }, ['ann'], true],
    ["somebody else's mention", { message_seq: 49, done: 1 }, ['bo'], false],
  ])('flags %s', async (_, fields, uids, flagged) => {
    const { scope, wrap } = setUp();
    const reminder = { id: 1, channel_id: 'mine', channel_type: 2, message_id: '', reminder_type: 1, version: 1 };
    scope.im.config.provider.syncRemindersCallback = async () => [Convert.toReminder({ ...reminder, ...fields })];
    // The reminder has to be held before the flag is read, so the sync is awaited first.
    await scope.im.reminderManager.sync();
    expect(wrap('mine', { mention: { uids } }, { channel_type: 2 }).isMentionMe).toBe(flagged);
  });

  it.each([
    ['bo', true],
    ['ann', false],
  ])('flags a mention by %s: %s', (from_uid, flagged) => {
    // Replaces the default message, so that the sender can be the user, whose mention of
    // themselves raises no flag.
    const recents = [wireMessage({ from_uid, payload: { type: 1, mention: { uids: ['ann'] } } })];
    expect(setUp().wrap('mine', {}, { channel_type: 2, recents }).isMentionMe).toBe(flagged);
  });
});
