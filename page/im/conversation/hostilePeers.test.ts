// @vitest-environment node
// Whatever another member writes costs at most their own message: never the page, and never someone else's message.
import { expect, it, vi } from 'vitest';
import { HistorySplitContent } from '@/framework/format/separatorContents';
import type { JsonObject, WireMessage } from '@/imClient/frames';
import type { MessageWrap } from '../message/messageWrap';
import { splitIntoParts } from '../message/parts';
import { MessageContentTypeConst } from '../model/contentTypes';
import { createFakeWindow } from './testing/fakeWindow';
import { range, shownTextOf } from './testing/mountConversation';

const MB = 1_000_000;
/**
 * Values that trip careless code: `'__proto__'` used as a key reaches the prototype, 1e308
 * overflows to Infinity when multiplied by ten, and the last object makes a conversion to string
 * throw.
 */
const ODD_VALUES: unknown[] = [
  null,
  -1,
  0.5,
  1e308,
  '',
  '__proto__',
  [],
  [null],
  [[]],
  {},
  { toString: 1, valueOf: 1 },
];
const mention = { all: 1, ais: 1, uids: ['ann'], entities: [{ uid: 'ann', offset: 0, length: 4 }] };
const reply = { message_id: 'id1', message_seq: 1, from_uid: 'bo', from_name: 'Bo', payload: { type: 1 } };
const card = {
  metadata: { zuno_layout: 'agent_progress_v1' },
  body: [{ type: 'ColumnSet', columns: [{ items: [] }] }],
};
/**
 * Filled in naively, 500,000 placeholders with a name of 1,000,000 characters would make
 * 500,000,000,000 characters.
 */
const noticeBomb = { type: 2000, content: '{0}'.repeat(MB / 2), extra: [{ uid: 'eve', name: 'x'.repeat(MB) }] };

/** The value with each of its places, one at a time, taken by each odd value. */
function spoiled(value: unknown): unknown[] {
  if (typeof value !== 'object' || value === null) return [];
  // Each variant is a fresh clone with one place changed. `{ a: { b: 1 } }` gives 22 of them: the
  // 11 odd values in place of `a`, and the same 11 in place of `b`.
  return Object.entries(value).flatMap(([key, inner]) =>
    [...ODD_VALUES, ...spoiled(inner)].map((odd) => Object.assign(structuredClone(value), { [key]: odd })),
  );
}

/** How much a row would draw. */
function sizeOf({ parts, content }: MessageWrap) {
  // The quoted message is measured too, because a row draws its digest as well.
  const digests = [content, content.reply?.content].map((each) => each?.conversationDigest.length ?? 0);
  return { parts: parts.length, characters: Math.max(...digests) };
}

it('shows every message of a page and of the socket, whatever stands in the fields of a payload', async () => {
  const payloads = [
    { type: 1, content: '@Ann @all www.a.b 😀', space_id: 's1', flame: 0, visibles: ['ann'], mention, reply },
    { type: 17, card },
    { type: 2000, content: '{0}总结了群聊内容', extra: [{ uid: 'eve', name: 'Eve' }] },
  ].flatMap(spoiled) as JsonObject[];
  // Parsed from text, because JSON.parse makes `__proto__` an ordinary own property, while an
  // object literal would set the prototype.
  payloads.push(JSON.parse('{"type":1,"content":"x","__proto__":{"type":2},"constructor":{"prototype":{"type":2}}}'));
  const window = createFakeWindow();
  // The page is made large enough for all the stored payloads to come with the first answer.
  window.env.pageSize = payloads.length;
  const fields = (payload: JsonObject) => ({ payload, timestamp: window.history.length * 300 });
  for (const payload of payloads) window.store(fields(payload));
  const { shown, seqs } = await window.open();
  for (const payload of payloads) window.receive(fields(payload));

  // The payloads came once with the page and once through the socket, hence twice their number, in
  // order and without a gap.
  expect(seqs()).toEqual(range(1, 2 * payloads.length));
  for (const message of shown().filter(({ contentType }) => contentType === 1)) {
    // Cutting a text into parts for mentions, links and emoji must not lose or add a character.
    expect(shownTextOf(message)).toBe(message.content.conversationDigest);
  }
  // Fails if copying a payload has written `type` onto the prototype that plain objects share.
  expect({}).not.toHaveProperty('type');
});

/**
 * Built as text, 100,000 objects deep, so that code which walks it by recursion would run out of
 * stack.
 */
const nested = JSON.parse(`${'{"a":'.repeat(100_000)}1${'}'.repeat(100_000)}`);

it.each<[string, Partial<WireMessage>]>([
  ['a notice that repeats a huge name', { payload: noticeBomb }],
  ['a quote of such a notice', { payload: { type: 1, reply: { payload: noticeBomb } } }],
  ['an edit nested beyond any stack', { message_extra: { content_edit: { type: 1, nested } } }],
  ['a flood of emoji', { payload: { type: 1, content: '😀'.repeat(MB / 10) } }],
  ['a link of a million labels', { payload: { type: 1, content: `www${'.a'.repeat(2 * MB - 100)}` } }],
  ['the type of a marker row', { payload: { type: MessageContentTypeConst.historySplit } }],
])('keeps the page whole and drawable beside %s', async (_, fields) => {
  const window = createFakeWindow({ stored: 1 });
  window.im.registerMessageContent(MessageContentTypeConst.historySplit, () => new HistorySplitContent());
  window.store(fields);
  const { vm, shown, seqs } = await window.open();
  expect(seqs()).toEqual([1, 2]);
  const [, hostile] = shown().map(sizeOf);
  // One part for each emoji would make 100,000 parts in the flood case.
  expect(hostile?.parts).toBeLessThan(5000);
  // The long link has 3 + 2 × 1,999,900 = 3,999,803 characters, which just fits, while the
  // filled-in notice would be far beyond.
  expect(hostile?.characters).toBeLessThan(4 * MB);

  // The odd message must also be removable, leaving its neighbour in place.
  await vm.deleteMessagesFromLocal(vm.messagesOfOrigin.slice(1).map(({ message }) => message));
  expect(seqs()).toEqual([1]);
});

it('searches the members once for a bot that a mention names over and over', () => {
  const stateOf = vi.fn((uid: string) => (uid === 'bot' ? 'bot' : 'user'));
  const uids = ['ann', ...Array(100_000).fill('bot')];
  expect(splitIntoParts('@Ann', { ais: true, uids }, { emojiPattern: /(😀)/, stateOf })).toMatchObject([
    { data: { uid: 'ann' } },
  ]);
  // One look-up for each entry would make 100,000 searches through the members.
  expect(stateOf.mock.calls.length).toBeLessThan(10);
});

it("lets nobody displace a message by using its client message number, or guessing an own one's", async () => {
  const window = createFakeWindow({ stored: 40 });
  window.store({ from_uid: 'eve', client_msg_no: 'no5' });
  const { vm, seqs, shown, say } = await window.open();
  await vm.pulldownMessages();
  // Eve's message repeats a client number. Were rows matched by that number alone, one of the 41
  // would be missing.
  expect(seqs()).toEqual(range(1, 41));

  const [stored, refused] = [await say('stored'), await say('refused')];
  // Eve's copies arrive while both of Ann's messages are still waiting for their answer, the
  // moment at which a match by number alone would take them for Ann's.
  for (const { clientMsgNo } of [stored, refused]) window.receive({ from_uid: 'eve', client_msg_no: clientMsgNo });
  window.store({ from_uid: 'ann', client_msg_no: stored.clientMsgNo, payload: { type: 1, content: 'stored' } });
  window.socket().acknowledge(stored, 44);
  window.socket().acknowledge(refused, 0, 11);
  // Eve's two messages have rows of their own, 42 and 43. Ann's follow: one stored as 44, the
  // other refused and without a number.
  expect(shown().slice(-4).map(shownTextOf)).toEqual(['text 42', 'text 43', 'stored', 'refused']);

  const forged = shown().slice(-4, -2);
  for (const message of forged) vm.checkedMessage(message, true);
  // Selection and deletion must also tell the rows apart, although they share client numbers with
  // Ann's.
  expect(vm.getCheckedMessages()).toEqual(forged);
  await vm.deleteMessagesFromLocal(forged.map(({ message }) => message));
  await vm.requestMessagesOfFirstPage(0);
  expect(shown().slice(-3).map(shownTextOf)).toEqual(['text 41', 'stored', 'refused']);
});

it("keeps two senders' streams of the same number apart", async () => {
  const window = createFakeWindow();
  const { shown } = await window.open();
  for (const stream_seq of [1, 2]) {
    for (const [index, from_uid] of ['bo', 'eve'].entries()) {
      const stream = { stream_no: 's', stream_seq, client_msg_no: `${from_uid}${stream_seq}` };
      // The pieces arrive interleaved, bo, eve, bo, eve, under one stream number, so the sender
      // has to be part of what identifies a stream.
      window.socket().deliver({ ...stream, from_uid, message_seq: index + 1, payload: { type: 1, content: from_uid } });
    }
  }
  expect(shown().map(shownTextOf)).toEqual(['bobo', 'eveeve']);
  expect(window.conversation.lastMessage?.fromUID).toBe('eve');
});
