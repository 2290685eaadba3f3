// @vitest-environment node
import { setImmediate as settle } from 'node:timers/promises';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { PlainTextContent } from './contents';
import type { WireMessage } from './frames';
import { Channel, ImConversation, Message, type Reminder, ReminderType, setConversationUnread } from './records';
import { createFakeIm } from './testing/fakeIm';

/**
 * Checks what the conversation list keeps up to date while messages, acknowledgements, deletions
 * and syncs arrive in awkward orders: unread counts, the last message, drafts, reminders and read
 * receipts. Messages come in through a fake socket, and an own message waits with sequence number
 * 0 until `acknowledge` gives it its place. Service calls are replaced by callbacks on the
 * client's provider, which the tests set before the sync or report that uses them. Sequence
 * numbers decide most outcomes, so the tests choose them with care.
 */
const group = new Channel('g1', 2);

/**
 * Gives each test a client of its own that is already connected, with an empty conversation for
 * the group, so that a delivered message finds a record to change.
 */
function setUp() {
  const fake = createFakeIm();
  const manager = fake.im.conversationManager;
  return { ...fake, manager, socket: fake.connect(), conversation: manager.createEmptyConversation(group) };
}

afterEach(() => vi.restoreAllMocks());

describe('conversations', () => {
  // An empty set of fields gives a message that counts, so each further row shows what its own
  // fields change. The unstored one asks for a red dot as well, which proves that `no_persist`
  // alone keeps it from counting.
  it.each<[string, Partial<WireMessage>, number]>([
    ['an ordinary message', {}, 1],
    ['an own one from another window', { from_uid: 'ann' }, 0],
    ['one without a red dot', { header: { red_dot: 0 } }, 0],
    ['an unstored one', { header: { red_dot: 1, no_persist: 1 } }, 0],
    ['call data', { payload: { type: 9994 } }, 0],
  ])('count %s', (_, fields, unread) => {
    const { socket, conversation } = setUp();
    socket.deliver(fields);
    expect(conversation.unread).toBe(unread);
  });

  it('count nothing in the open one, also after a sync has replaced its record', () => {
    const { im, manager, socket } = setUp();
    manager.openChannel = group;
    // The new record knows nothing of being open; that is held by `openChannel`, so the group's
    // message still counts nothing. The other group has no record yet and gets one from its
    // message.
    manager.conversations = [new ImConversation(im, group)];
    socket.deliver({ channel_id: 'g2', message_idstr: 'other' });
    socket.deliver();
    expect(manager.conversations.map(({ channel, unread }) => `${channel.channelID} ${unread}`)).toEqual([
      'g1 0',
      'g2 1',
    ]);
  });

  it("don't count again what a sync has brought before the socket did", () => {
    const { socket, conversation } = setUp();
    // The sync has brought everything up to 8, with two messages unread. Of 7, 8 and 9 only the
    // last is new, so the count goes from 2 to 3.
    conversation.lastMessage = Object.assign(new Message(group), { messageSeq: 8 });
    conversation.unread = 2;
    for (const message_seq of [7, 8, 9]) socket.deliver({ message_seq });
    expect(conversation.unread).toBe(3);
  });

  it('count a person’s messages within the space apart', () => {
    const { im, manager, socket } = setUp();
    im.config.provider.inCurrentSpaceCallback = ({ messageSeq }) => messageSeq === 1;
    const conversation = manager.createEmptyConversation(new Channel('bo', 1));
    for (const message_seq of [1, 2]) socket.deliver({ channel_id: 'bo', channel_type: 1, message_seq });
    expect(conversation).toMatchObject({ unread: 2, extra: { spaceUnread: 1 } });
    // Resets both counts together; otherwise the badge of the space would outlive the reading.
    setConversationUnread(conversation, 0);
    expect(conversation).toMatchObject({ unread: 0, extra: { spaceUnread: 0 } });
  });

  // A number delivers a message with that sequence number. The expected pair holds the last
  // message of all spaces and then that of this space; 0 is an own message that still waits, and
  // undefined means that there is none. For example, after 1, 'send', 4 and a stored 3, the
  // overall last is 4, while 3, being odd, is the last one here.
  it.each<
    [
      string,
      (number | 'send' | { stored: number } | { deleted: number; left?: number } | { cleared: number })[],
      (number | undefined)[],
    ]
  >([
    ['one elsewhere', [1, 2], [2, 1]],
    ['one here after it', [1, 2, 3], [3, undefined]],
    ['an own one that the server has put before it', [1, 'send', 4, { stored: 3 }], [4, 3]],
    ['an own one that waits after it', [1, 2, 'send'], [0, 1]],
    ['an own one that waits, and one elsewhere after it', [1, 'send', 4], [0, 1]],
    ['a deletion of the last one here', [1, 3, 4, { deleted: 3, left: 1 }], [4, 1]],
    ['a deletion of the only one here', [1, 2, { deleted: 1 }], [2, undefined]],
    ['a clearing of what was here', [1, 2, { cleared: 1 }], [2, undefined]],
  ])('with a person know the last message of all spaces and that of this one: %s', async (_, steps, expected) => {
    const { im, manager, socket } = setUp();
    const bo = new Channel('bo', 1);
    // The even ones belong to another space.
    im.config.provider.inCurrentSpaceCallback = ({ messageSeq }) => messageSeq % 2 === 1 || messageSeq === 0;
    // Carries the same client number as the delivered message of that sequence number, so that a
    // deletion names the same message.
    const at = (messageSeq: number) => Object.assign(new Message(bo), { messageSeq, clientMsgNo: `no${messageSeq}` });
    // A stand-by value until a 'send' step replaces it; the rows acknowledge nothing before they
    // have sent.
    let own = at(0);
    for (const step of steps) {
      if (typeof step === 'number') {
        socket.deliver({ channel_id: 'bo', channel_type: 1, message_seq: step, client_msg_no: `no${step}` });
      } else if (step === 'send') own = await im.chatManager.send(new PlainTextContent('mine'), bo);
      else if ('stored' in step) socket.acknowledge(own, step.stored);
      else if ('deleted' in step) manager.noteDeleted(at(step.deleted), step.left ? at(step.left) : undefined);
      else manager.noteCleared(bo, step.cleared);
    }
    const { lastMessage, extra } = manager.findConversation(bo) ?? {};
    expect([lastMessage?.messageSeq, extra?.spaceLastMessage?.messageSeq]).toEqual(expected);
  });

  it('show a stream as far as it has come, and an own message where the server has put it', async () => {
    const { im, socket, conversation } = setUp();
    const own = await im.chatManager.send(new PlainTextContent('mine'), group);
    // Both chunks share one sequence number and one stream. The first becomes the last message and
    // the second is added to its `streams`, so no second message appears.
    for (const stream_seq of [1, 2]) socket.deliver({ message_seq: 1, stream_no: 's', stream_seq });
    const { streamSeq, streams } = conversation.lastMessage ?? {};
    expect([streamSeq, streams?.map((chunk) => chunk.streamSeq)]).toEqual([1, [2]]);
    // With 3 the own message lies after the stream at 1 and becomes the last one.
    socket.acknowledge(own, 3);
    expect(conversation.lastMessage).toBe(own);
  });

  it('know what is stored behind an own message that waits, and show it again when it turns out to be newer', async () => {
    const { im, socket, conversation } = setUp();
    socket.deliver({ message_seq: 7 });
    const own = await im.chatManager.send(new PlainTextContent('mine'), group);
    // The same sequence number under another id: it is neither counted again nor put in front of
    // the waiting message.
    socket.deliver({ message_seq: 7, message_idstr: 'again' });
    expect([conversation.unread, conversation.lastMessage]).toEqual([1, own]);

    // Something newer is known to be stored behind the waiting message. Once that one is placed at
    // 8, the stored 9 has to come forward.
    conversation.lastStored = Object.assign(new Message(group), { messageSeq: 9 });
    socket.acknowledge(own, 8);
    expect(conversation.lastMessage?.messageSeq).toBe(9);
  });

  it('come back with an own message that was stored after a sync had left them out', async () => {
    const { im, manager, socket } = setUp();
    const own = await im.chatManager.send(new PlainTextContent('mine'), group);
    // Stands for a sync whose answer doesn't contain the group. The acknowledgement has to create
    // the record anew, or the message just sent would have no place in the list.
    manager.conversations = [];
    socket.acknowledge(own, 1);
    expect(manager.findConversation(group)?.lastMessage).toBe(own);
  });

  it('show an own message that is stored after the history was cleared', async () => {
    const { im, socket, conversation } = setUp();
    const own = await im.chatManager.send(new PlainTextContent('mine'), group);
    conversation.lastMessage = undefined;
    socket.acknowledge(own, 1);
    expect(conversation.lastMessage).toBe(own);
  });

  it('show no message that was read from a page and deleted before the socket brought it', () => {
    const { manager, socket, conversation } = setUp();
    // The deletion comes first here, so it has to be remembered by the message's identity; the
    // later delivery must neither show nor count it.
    manager.noteDeleted(Object.assign(new Message(group), { messageSeq: 2, messageID: 'gone' }));
    socket.deliver({ message_seq: 2, message_idstr: 'gone' });
    expect([conversation.lastMessage, conversation.unread]).toEqual([undefined, 0]);
  });

  it('show no own message that went with the history before it was acknowledged', async () => {
    const { im, manager, socket, conversation } = setUp();
    const [first, second] = [
      await im.chatManager.send(new PlainTextContent('one'), group),
      await im.chatManager.send(new PlainTextContent('two'), group),
    ];
    // Both messages still wait when the history is cleared up to 2. Their later places, 1 and 2,
    // lie within that range, so neither may come back as the last message or the last stored one.
    manager.noteCleared(group, 2);
    socket.acknowledge(first, 1);
    socket.acknowledge(second, 2);
    expect([conversation.lastMessage, conversation.lastStored]).toEqual([undefined, undefined]);
  });

  it('show an own message as recalled whose answer comes after that', async () => {
    const { im, socket, conversation } = setUp();
    const own = await im.chatManager.send(new PlainTextContent('mine'), group);
    // The same client number makes this the recalled form of the own message. The late
    // acknowledgement must not bring back the form that knows nothing of the recall.
    const recalled = Object.assign(new Message(group), { messageSeq: 1, clientMsgNo: own.clientMsgNo });
    recalled.remoteExtra.revoke = true;
    conversation.lastMessage = recalled;
    socket.acknowledge(own, 1);
    expect(conversation.lastMessage?.remoteExtra.revoke).toBe(true);
  });

  it('take newer drafts from other devices', async () => {
    const { im, manager, conversation } = setUp();
    // The sync asks for what came after this version, which the draft's text repeats, and then
    // moves the mark on to the 6 it received.
    manager.maxExtraVersion = 4;
    im.config.provider.syncConversationExtrasCallback = async (version) => [
      { ...conversation.remoteExtra, draft: `after ${version}`, version: 6 },
    ];
    await manager.syncExtra();
    expect([conversation.remoteExtra.draft, manager.maxExtraVersion]).toEqual(['after 4', 6]);
  });
});

describe('reminders', () => {
  // Uses one number as id, version and sequence number, so that a position in a list of reminders
  // also tells its version.
  const reminder = (id: number): Reminder => ({
    ...{ reminderID: id, version: id, messageSeq: id, messageID: `id${id}` },
    ...{ channel: group, reminderType: 1, isLocate: true, done: false },
  });

  it('are all kept over pages, syncs and replaced conversation records', async () => {
    const { im } = setUp();
    const all = Array.from({ length: 130 }, (_, index) => reminder(index + 1));
    // Serves at most 100 at a time: from version 0 come 1 to 100, and from version 100 come 101 to
    // 130. A sync that stopped after one page would lose the last thirty.
    im.config.provider.syncRemindersCallback = async (version) => all.slice(version, version + 100);
    await im.reminderManager.sync();
    // A newer version of reminder 130, not a further one. The total stays at 130, and since 130 is
    // done, 129 is the newest that is still open.
    all.push({ ...reminder(130), version: 131, done: true });
    await im.reminderManager.sync();
    const fresh = new ImConversation(im, group);
    expect(fresh.reminders).toHaveLength(130);
    expect(fresh.simpleReminders).toMatchObject([{ reminderID: 129 }]);
  });

  it('of mentions are done with the history that held them', async () => {
    const { im } = setUp();
    const asked = { ...reminder(2), reminderType: ReminderType.joinRequest };
    im.config.provider.syncRemindersCallback = async () => [reminder(1), asked, reminder(3)];
    im.config.provider.reminderDoneCallback = vi.fn();
    await im.reminderManager.sync();
    // Covers 1 and 2, but the join request at 2 is not settled by reading and stays open. The call
    // without a limit then reports 3 alone, as 1 is done already.
    await im.reminderManager.doneUpTo(group, 2);
    await im.reminderManager.doneUpTo(group);
    expect(vi.mocked(im.config.provider.reminderDoneCallback).mock.calls).toEqual([[[1]], [[3]]]);
  });

  it('are done at once, and open again when the service fails', async () => {
    const { im, conversation } = setUp();
    im.config.provider.syncRemindersCallback = async () => [reminder(1)];
    im.config.provider.reminderDoneCallback = () => Promise.reject(new Error('offline'));
    await im.reminderManager.sync();
    // Not awaited yet, so that the next line sees the state while the service has still to answer.
    // After the rejection the mention has to show again.
    const marking = im.reminderManager.done([1]);
    expect(conversation.isMentionMe).toBe(false);
    await expect(marking).rejects.toThrow('offline');
    expect(conversation.isMentionMe).toBe(true);
  });
});

it('reports read receipts once for each half second, and again only after a failure', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { im, clock } = setUp();
  const report = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(undefined);
  im.config.provider.messageReadedCallback = report;
  const messages = ['a', 'b'].map((messageID) => Object.assign(new Message(group), { messageID }));
  // The first round asks for message a twice and reports a and b together, which fails. The second
  // reports both again and succeeds, and the third has nothing left to report, hence two calls of
  // two messages.
  for (let scroll = 0; scroll < 3; scroll++) {
    im.receiptManager.addReceiptMessages(group, messages.slice(0, 1));
    im.receiptManager.addReceiptMessages(group, messages);
    clock.advance(500);
    // Lets the report's outcome arrive before the next round adds the same messages, since that
    // outcome decides whether they are due again.
    await settle();
  }
  expect(report.mock.calls.map(([, reported]) => reported.length)).toEqual([2, 2]);
});
