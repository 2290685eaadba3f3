// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { MessageWrap } from '@/im/message/messageWrap';
import { OrderFactor } from '@/im/model/messagePaging';
import { ConversationAction, Message, MessageExtra, MessageStatus, setConversationUnread } from '@/imClient/records';
import { person, startFakeSession } from '../testing/fakeSession';
import { SyncJournal } from './mergeSync';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

const bo = person('bo');

/** A number is a message of this space, a negative one a message of another. */
type Step = number | 'read' | 'hidden';

test.each<[string, Step[], [seq: number, unread: number] | undefined, unknown]>([
  ['later messages count, those of the answer don’t again', [5, 6, 7], [5, 5], [7, 7, 7]],
  ['an answer that is ahead stands', [5, 'read'], [6, 1], [6, 1, 1]],
  ['a clear holds', [5, 'read', 6], [5, 5], [6, 1, 1]],
  ['another space’s message doesn’t count here', [5, -6], [4, 4], [6, 6, 5]],
  ['a hidden chat stays away', [5, 'hidden'], [5, 5], undefined],
  ['unless the answer has a later message', [5, 'hidden'], [6, 1], [6, 1, 1]],
  ['a hidden chat comes back with only its new message', [5, 'hidden', 6], [5, 5], [6, 1, 1]],
  ['a chat that the answer lacks is added', [1], undefined, [1, 1, undefined]],
])('%s', (_, steps, answer, expected) => {
  const { im, connect, conversation } = startFakeSession();
  const manager = im.conversationManager;
  const socket = connect();
  const journal = new SyncJournal([]);
  manager.addConversationListener(journal.note);
  for (const step of steps) {
    const live = manager.findConversation(bo);
    if (typeof step === 'number') {
      const payload = { type: 1, content: 'hi', space_id: step > 0 ? 'A' : 'B' };
      socket.deliver({ channel_id: 'bo', channel_type: 1, message_seq: Math.abs(step), payload });
    } else if (step === 'hidden') {
      manager.removeConversation(bo);
    } else if (live) {
      setConversationUnread(live, 0);
      manager.notifyConversationListeners(live, ConversationAction.update);
    }
  }

  const [messageSeq = 0, unread = 0] = answer ?? [];
  const lastMessage = Object.assign(new Message(bo), { messageSeq });
  const [merged] = journal.merge(
    answer ? [conversation(bo, { unread, lastMessage, extra: { spaceUnread: unread } })] : [],
  );
  expect(merged && [merged.lastMessage?.messageSeq, merged.unread, merged.extra.spaceUnread]).toEqual(expected);
});

test.each([
  ['the answer', 5, 7, 7],
  ['this window', 5, 4, 5],
])(
  'behind a later one of another space, the last message of this space is the one that %s knows',
  (_, live, answered, last) => {
    const { im, connect, conversation } = startFakeSession();
    im.config.provider.inCurrentSpaceCallback = ({ messageSeq }) => messageSeq !== 8;
    const socket = connect();
    const journal = new SyncJournal([]);
    im.conversationManager.addConversationListener(journal.note);
    for (const [message_seq, space_id] of [
      [live, 'A'],
      [8, 'B'],
    ] as const) {
      socket.deliver({ channel_id: 'bo', channel_type: 1, message_seq, payload: { type: 1, space_id } });
    }
    const lastMessage = Object.assign(new Message(bo), { messageSeq: answered });
    const [merged] = journal.merge([conversation(bo, { lastMessage })]);
    expect([merged?.lastMessage?.messageSeq, merged?.extra.spaceLastMessage?.messageSeq]).toEqual([8, last]);
  },
);

test('a chat that was hidden in another window comes back with only what was written since', () => {
  const { im, connect, conversation } = startFakeSession();
  im.config.provider.inCurrentSpaceCallback = () => false;
  const lastMessage = Object.assign(new Message(bo), { messageSeq: 5 });
  const edited = conversation(bo, { lastMessage });
  const journalOfEdit = new SyncJournal([edited]);
  edited.lastMessage = Object.assign(new Message(bo), { messageSeq: 5 });
  journalOfEdit.note(edited, ConversationAction.update);
  expect(journalOfEdit.merge([])).toEqual([]);

  const live = conversation(bo, { lastMessage, unread: 3, extra: { spaceUnread: 3 } });
  im.conversationManager.conversations = [live];
  const journal = new SyncJournal([live]);
  im.conversationManager.addConversationListener(journal.note);
  connect().deliver({ channel_id: 'bo', channel_type: 1, message_seq: 6, payload: { type: 1, space_id: 'B' } });
  expect(journal.merge([])).toMatchObject([
    { unread: 1, lastMessage: { messageSeq: 6 }, extra: { spaceUnread: 0, spaceLastMessage: undefined } },
  ]);
});

test.each([
  ['stays the last one', 5, undefined],
  ['is the answer’s last one', 6, 'mine'],
])('a message that is being sent %s', (_, messageSeq, clientMsgNo) => {
  const { conversation } = startFakeSession();
  const waiting = Object.assign(new Message(bo), { clientMsgNo: 'mine', status: MessageStatus.waiting });
  const stored = Object.assign(new Message(bo), { messageSeq, clientMsgNo });
  const journal = new SyncJournal([conversation(bo, { lastMessage: waiting, unread: 2 })]);
  const [answered] = journal.merge([conversation(bo, { lastMessage: stored })]);
  const [begun] = journal.merge([]);
  expect([answered?.lastMessage, begun?.lastMessage, begun?.unread]).toEqual([
    clientMsgNo ? stored : waiting,
    waiting,
    0,
  ]);
});

test('what has failed ends its chat again when that comes back, until something else has come', () => {
  const { im, conversation } = startFakeSession();
  const mine = { clientMsgNo: 'mine', fromUID: 'ann', status: MessageStatus.failed, timestamp: 1000 };
  const failed = Object.assign(new Message(bo), mine);
  sendQueueOf(im).add(Object.assign(new MessageWrap(failed), { order: 5 * OrderFactor + 1 }));
  const lastAfter = (messageSeq: number, timestamp = 1000) => {
    const lastMessage = Object.assign(new Message(bo), { messageSeq, timestamp });
    return new SyncJournal([]).merge([conversation(bo, { lastMessage })])[0]?.lastMessage;
  };
  expect([lastAfter(5), lastAfter(6)]).toEqual([failed, expect.objectContaining({ messageSeq: 6 })]);
  // Beside an old one that stands last again after a reload, the newest message counts.
  expect(lastAfter(5, 2000)).toMatchObject({ messageSeq: 5 });
});

test.each([
  ['keeps its row without the service', 'A', false, 1],
  ['has none in another space', 'B', false, 0],
  ['has none after it was hidden', 'A', true, 0],
])('a chat whose first message has failed %s', (_, space_id, isHidden, rows) => {
  const { im, clock } = startFakeSession();
  const mine = { clientMsgNo: 'mine', fromUID: 'ann', status: MessageStatus.failed, writtenAt: clock.now() };
  const failed = Object.assign(new Message(bo), mine);
  failed.content.contentObj = { space_id };
  sendQueueOf(im).add(new MessageWrap(failed));
  if (isHidden) im.conversationManager.removeConversation(bo);
  expect(new SyncJournal([]).merge([]).map(({ lastMessage }) => lastMessage)).toEqual(Array(rows).fill(failed));
});

test('a message that the answer knows as revoked stays so, though it comes here only now', () => {
  const { im, connect, conversation } = startFakeSession();
  const socket = connect();
  const journal = new SyncJournal([]);
  im.conversationManager.addConversationListener(journal.note);
  socket.deliver({ channel_id: 'bo', channel_type: 1, message_seq: 5, message_id: 'id5' });
  const revoked = Object.assign(new Message(bo), { messageSeq: 5, messageID: 'id5' });
  revoked.remoteExtra.revoke = true;
  expect(journal.merge([conversation(bo, { lastMessage: revoked })])[0]?.lastMessage).toBe(revoked);
});

test('a count that the service has made anew holds, also where it changes nothing here', () => {
  const { conversation } = startFakeSession();
  const read = () => conversation(bo, { lastMessage: Object.assign(new Message(bo), { messageSeq: 5 }) });
  const live = read();
  const journal = new SyncJournal([live]);
  journal.noteRecount(live, 6);
  for (const [messageSeq, unread] of [
    [5, 0],
    [6, 0],
    [7, 3],
  ] as const) {
    const lastMessage = Object.assign(new Message(bo), { messageSeq });
    expect(journal.merge([Object.assign(read(), { unread: 3, lastMessage })])[0]?.unread).toBe(unread);
  }
});

test('a chunk that arrives during a sync follows the answer’s text so far', () => {
  const { conversation } = startFakeSession();
  const streamed = (streamSeq: number) =>
    Object.assign(new Message(bo), { messageSeq: 5, fromUID: 'bo', streamNo: 's', streamSeq });
  const journal = new SyncJournal([]);
  journal.note(conversation(bo, { lastMessage: streamed(3) }), ConversationAction.add);
  const soFar = streamed(2);
  expect(journal.merge([conversation(bo, { lastMessage: soFar })])[0]?.lastMessage).toBe(soFar);
  expect(soFar.streams).toMatchObject([{ streamSeq: 3 }]);
});

test('an edit of the last message outlives an answer from before it', () => {
  const { conversation } = startFakeSession();
  const stored = () => Object.assign(new Message(bo), { messageSeq: 5, messageID: 'id5' });
  const lastMessage = stored();
  const live = conversation(bo, { lastMessage });
  const journal = new SyncJournal([live]);
  lastMessage.remoteExtra = Object.assign(new MessageExtra(), { isEdit: true, extraVersion: 1 });
  journal.note(live, ConversationAction.update);
  const [merged] = journal.merge([conversation(bo, { lastMessage: stored() })]);
  expect(merged?.lastMessage?.remoteExtra.isEdit).toBe(true);
});
