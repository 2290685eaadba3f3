// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, ConversationAction } from '@/imClient/records';
import { MessageWrap } from '../../message/messageWrap';
import { createSummaryTipPayload } from '../../services/messageClasses';
import { isHistorySplit } from '../list/displayRules';
import { sendQueueOf } from '../sending/sendQueue';
import { createFakeWindow, settle } from '../testing/fakeWindow';
import { overruleReports } from './unreadReport';

it('counts down as the user reads, and clears the count everywhere at the end', async () => {
  const window = createFakeWindow({ stored: 100, unread: 20 });
  const reloadSidebar = vi.fn();
  window.env.bus.on('sidebar-reload', reloadSidebar);
  const { vm } = await window.open();
  expect([vm.browseToMessageSeq, vm.unreadCount]).toEqual([80, 20]);
  vm.showScrollToBottomBtn = true;
  await vm.markVisibleAsRead();
  window.receive();
  expect([vm.unreadCount, window.storedCounts()]).toEqual([13, []]);

  vm.browseToMessageSeq = 101;
  await vm.refreshNewMsgCount({ reconcileRead: true });
  expect(window.env.unreadSync.publish.mock.calls.map(([{ unread }]) => unread)).toEqual([12, 0]);
  expect([window.conversation.unread, window.storedCounts(), reloadSidebar.mock.calls.length]).toEqual([0, [0], 1]);
});

it('tells the list of a message only when it isn’t read at once, and leaves the other windows to count for themselves', async () => {
  const window = createFakeWindow({ stored: 10 });
  const { vm } = await window.open();
  const redrawList = vi.fn();
  window.receive();
  window.im.conversationManager.addConversationListener(redrawList);
  vm.browseToMessageSeq = 11;
  await vm.refreshNewMsgCount({ reconcileRead: true });
  window.clock.advance(100);
  expect([window.storedCounts(), redrawList.mock.calls.length]).toEqual([[0], 0]);

  window.receive();
  window.clock.advance(100);
  expect([window.conversation.unread, window.env.unreadSync.publish.mock.calls]).toEqual([1, []]);
});

it('counts no message at its arrival in an open chat, also where it is the first one', async () => {
  const window = createFakeWindow();
  const { conversationManager } = window.im;
  conversationManager.conversations = [];
  await window.open();
  const counts: number[] = [];
  conversationManager.addConversationListener(({ unread }) => counts.push(unread));
  for (const _ of [1, 2]) window.receive();
  expect(counts).toEqual([0, 0]);
});

it('takes nothing for unread that an own message has come after, since that may be from another window', async () => {
  const window = createFakeWindow({ stored: 10 });
  window.env.readGate.allowed = false;
  const { vm, say } = await window.open();
  const mine = await say('mine');
  window.store({ from_uid: 'ann' });
  window.socket().acknowledge(mine, 12);
  await vm.refreshNewMsgCount();
  await say('another');
  window.clock.advance(100);
  expect([vm.unreadCount, window.conversation.unread]).toEqual([0, 0]);
});

it('never tells of a message that was read in another window right away', async () => {
  const window = createFakeWindow({ stored: 10 });
  const { vm } = await window.open();
  window.receive();
  expect(vm.unreadCount).toBe(1);
  window.command('unreadClear', { channel_id: 'g1', channel_type: 2, unread: 0, message_seq: 11 });
  window.clock.advance(100);
  expect([vm.unreadCount, window.conversation.unread, window.env.unreadSync.publish.mock.calls]).toEqual([0, 0, []]);
});

it('clears once more when the service takes an older count for the newest', async () => {
  const window = createFakeWindow({ stored: 3, unread: 1 });
  const { vm } = await window.open();
  window.provider.markConversationUnread.mockImplementationOnce(async () => {
    window.conversation.unread = 1;
    window.im.conversationManager.notifyConversationListeners(window.conversation, ConversationAction.update);
  });
  await vm.markVisibleAsRead();
  expect(window.conversation.unread).toBe(0);
  window.clock.advance(1000);
  await settle();
  expect(window.storedCounts()).toEqual([0, 0]);
});

it('sends one clear in a second, none that a newer message made void, and a failed one again', async () => {
  const window = createFakeWindow({ stored: 3, unread: 1 });
  const { vm } = await window.open();
  const overtaken = vm.markVisibleAsRead();
  window.receive();
  await overtaken;
  expect([window.storedCounts(), vm.unreadCount]).toEqual([[], 1]);

  window.provider.markConversationUnread.mockRejectedValueOnce(new Error('503'));
  await vm.markVisibleAsRead();
  let answer = () => {};
  window.provider.markConversationUnread.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  void vm.markVisibleAsRead();
  await settle();
  window.receive();
  const last = vm.markVisibleAsRead();
  await settle();
  expect(window.storedCounts()).toEqual([0, 0]);
  answer();
  await last;
  await vm.markVisibleAsRead();
  expect(window.storedCounts()).toEqual([0, 0]);
  window.clock.advance(1000);
  await settle();
  expect(window.storedCounts()).toEqual([0, 0, 0]);
});

it('takes who writes for having read what is there at that moment, unless the gate denies', async () => {
  const window = createFakeWindow({ stored: 10, unread: 4 });
  const { readGate } = window.env;
  const setGate = (allowed: boolean) => {
    readGate.allowed = allowed;
    for (const listener of readGate.listeners) listener();
  };
  const { vm, say } = await window.open();
  setGate(false);
  window.socket().acknowledge(await say('mine'), window.store({ from_uid: 'ann' }).message_seq);
  await settle();
  expect([vm.browseToMessageSeq, window.storedCounts()]).toEqual([6, []]);
  expect(window.im.conversationManager.openChannel).toBeUndefined();

  setGate(true);
  const mine = await say('mine');
  await settle();
  expect([vm.browseToMessageSeq, vm.unreadCount, window.storedCounts()]).toEqual([11, 0, [0]]);
  window.receive();
  window.socket().acknowledge(mine, window.store({ from_uid: 'ann' }).message_seq);
  expect([vm.browseToMessageSeq, vm.unreadCount]).toEqual([11, 1]);
  expect(window.im.conversationManager.openChannel).toBe(window.channel);
});

it.each([
  ['last', 0],
  ['before others wrote again', 2],
])(
  'reads nothing by forwarding into a closed chat, and opens it at the first unread message: forwarded %s',
  async (_, later) => {
    const window = createFakeWindow({ stored: 100, unread: 30 });
    for (const text of ['one', 'two', 'three']) {
      const forwarded = await window.im.chatManager.send(new PlainTextContent(text), window.channel);
      window.socket().acknowledge(forwarded, window.store({ from_uid: 'ann' }).message_seq);
    }
    for (let count = 0; count < later; count++) window.receive();
    const { vm, list, close } = await window.open();
    expect([list.moves, vm.browseToMessageSeq, vm.unreadCount]).toEqual([['70+0'], 70, 30 + later]);
    vm.markUnread();
    close();
    await settle();
    expect([window.conversation.unread, window.storedCounts()]).toEqual([30 + later, [30 + later]]);
  },
);

it('reads nothing by what is no answer: a message forwarded before, the notice of a summary, a file that took long', async () => {
  const window = createFakeWindow({ stored: 100, unread: 20 });
  const forwarded = await window.im.chatManager.send(new PlainTextContent('forwarded'), window.channel);
  sendQueueOf(window.im).add(new MessageWrap(forwarded, window.env));
  const { vm, say, list } = await window.open();
  const tip = window.im.contents.decode({ type: 2000, ...createSummaryTipPayload('ann', 'Ann') });
  const notice = await window.im.chatManager.send(tip, window.channel);
  vm.hasReadOn = true;
  for (const message of [forwarded, notice, await say('late')]) {
    window.socket().acknowledge(message, window.store({ from_uid: 'ann' }).message_seq);
    await settle();
  }
  expect([vm.browseToMessageSeq, vm.unreadCount, window.storedCounts()]).toEqual([80, 20, []]);
  expect(list.moves).toEqual(['80+0']);
  vm.hasReadOn = false;
  window.socket().acknowledge(await say('answer'), window.store({ from_uid: 'ann' }).message_seq);
  await settle();
  expect([vm.browseToMessageSeq, vm.unreadCount, window.storedCounts()]).toEqual([103, 0, [0]]);
});

it('tells the service what was read after "Mark as read", whose answer comes late', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  let answer = () => {};
  const marked = overruleReports(window, '', () => new Promise<void>((resolve) => (answer = resolve)));
  window.receive();
  const { vm, close } = await window.open();
  void vm.markVisibleAsRead();
  vm.markUnread();
  close();
  answer();
  await marked;
  await settle();
  expect(window.storedCounts()).toEqual([0]);
});

it('leaves the open-conversation slot to the newest main view', async () => {
  const window = createFakeWindow({ stored: 1 });
  const slot = () => window.im.conversationManager.openChannel;
  const panel = await window.open(0, { registerAsOpenConversation: false });
  expect(slot()).toBeUndefined();
  const [old, current] = [await window.open(), await window.open()];
  for (const { close } of [old, panel]) close();
  expect(slot()).toBe(window.channel);
  current.close();
  expect(slot()).toBeUndefined();
});

it("doesn't count what only another space shows", async () => {
  const window = createFakeWindow({ stored: 3, unread: 2, channel: new Channel('bo', 1), spaceId: 'here' });
  window.conversation.extra.spaceUnread = 0;
  const { vm } = await window.open();
  for (const space_id of ['there', 'here', 'there']) window.receive({ payload: { type: 1, space_id } });
  expect([vm.orgUnreadCount, vm.unreadCount, window.conversation.extra.spaceUnread]).toEqual([0, 1, 1]);
  await vm.markVisibleAsRead();
  expect([vm.unreadCount, window.conversation.extra.spaceUnread, window.storedCounts()]).toEqual([0, 0, [0]]);
});

it('counts one new message as one when the last message was unsent at opening', async () => {
  const window = createFakeWindow({ stored: 100 });
  const first = await window.open();
  window.socket().acknowledge(await first.say('refused'), 0, 11);
  first.close();
  const { vm, seqs } = await window.open();
  window.receive();
  expect([vm.unreadCount, seqs().at(-1)]).toEqual([1, 101]);
});

it('goes on from what was read in another window while this one was offline', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  const { vm } = await window.open();
  for (const _ of [11, 12]) window.store();
  await window.reconnect();
  window.syncConversation(1);
  window.receive();
  expect(vm.unreadCount).toBe(2);
});

it('keeps the unread messages of a conversation that was opened before the list was synced', async () => {
  const window = createFakeWindow({ stored: 100 });
  window.im.conversationManager.conversations = [];
  const { vm } = await window.open();
  window.syncConversation(30);
  window.receive();
  expect([vm.browseToMessageSeq, vm.unreadCount]).toEqual([70, 31]);
});

it('tells the service at closing what a sync still counted, though the user has answered since', async () => {
  const window = createFakeWindow({ stored: 10 });
  const { vm, say } = await window.open();
  window.socket().acknowledge(await say('mine'), window.store({ from_uid: 'ann' }).message_seq);
  await settle();
  const conversation = window.syncConversation(2);
  window.im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  vm.markUnread();
  expect([vm.unreadCount, window.storedCounts()]).toEqual([0, [0]]);
});

it('opens at the first unread message also while an own one waits', async () => {
  const window = createFakeWindow({ stored: 100, unread: 20 });
  window.socket().drop();
  await window.im.chatManager.send(new PlainTextContent('forwarded'), window.channel);
  const { vm, list } = await window.open();
  expect([list.moves, vm.unreadCount]).toEqual([['80+0'], 20]);
});

it.each([
  ['is told', () => {}],
  [
    'can’t be told',
    () => {
      throw new Error('cut');
    },
  ],
])('leaves unread what arrives unheard while the service %s the count at closing', async (_, answer) => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  const { vm, close } = await window.open();
  await vm.markVisibleAsRead();
  window.provider.markConversationUnread.mockImplementationOnce(async () => {
    window.store();
    answer();
  });
  window.provider.syncMessages.mockRejectedValueOnce(new Error('cut'));
  vm.markUnread();
  close();
  await settle();
  window.clock.advance(1000);
  await settle();
  expect(window.storedCounts()).toEqual([0, 0, 1]);
});

it('marks nothing as unread that may have been read elsewhere while the computer slept', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  const { vm, close } = await window.open();
  window.provider.markConversationUnread.mockImplementationOnce(async () => void window.store());
  vm.markUnread();
  close();
  window.holdsPages = true;
  await settle();
  window.clock.advance(3_600_000);
  for (const page of window.heldPages) page.answer();
  await settle();
  expect(window.storedCounts()).toEqual([5]);
});

it('tells the service the count at closing only after a notice that is still on its way', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  const { vm, close } = await window.open();
  let answer = () => {};
  window.provider.markConversationUnread.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  void vm.markVisibleAsRead();
  await settle();
  window.receive();
  vm.markUnread();
  close();
  await settle();
  expect(window.storedCounts()).toEqual([0]);
  answer();
  await settle();
  expect(window.storedCounts()).toEqual([0, 1]);
});

it('tells the service at closing what was read here, though a sync still counts it', async () => {
  const window = createFakeWindow({ stored: 10 });
  const { vm } = await window.open();
  window.syncConversation(2);
  vm.markUnread();
  expect(window.storedCounts()).toEqual([0]);
});

it('counts no message that asks for no red dot', async () => {
  const window = createFakeWindow({ stored: 10 });
  const { vm } = await window.open();
  window.receive({ header: { red_dot: 0 } });
  window.receive();
  expect(vm.unreadCount).toBe(1);
});

it('stores no count from the opening once all is read', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  const { vm } = await window.open();
  window.provider.markConversationUnread.mockRejectedValueOnce(new Error('cut'));
  vm.markUnread();
  await settle();
  await vm.markVisibleAsRead();
  window.clock.advance(1000);
  await settle();
  expect(window.storedCounts()).toEqual([5, 0]);
});

it('leaves unread what a chat that could not be loaded holds, though the user writes there', async () => {
  const window = createFakeWindow({ stored: 40, unread: 30 });
  window.provider.syncMessages.mockRejectedValue(new Error('cut'));
  const { vm, say } = await window.open();
  window.socket().acknowledge(await say('hello?'), window.store({ from_uid: 'ann' }).message_seq);
  await settle();
  await vm.markVisibleAsRead();
  expect([vm.unreadCount, window.conversation.unread, window.storedCounts()]).toEqual([30, 30, []]);
});

it('tells the service nothing about a chat that could not be loaded', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  const [conversation] = window.im.conversationManager.conversations;
  Object.assign(conversation ?? {}, { lastMessage: undefined });
  window.provider.syncMessages.mockRejectedValue(new Error('cut'));
  const { vm, close } = await window.open();
  vm.markUnread();
  close();
  await settle();
  expect(window.storedCounts()).toEqual([]);
});

it('stores the count at closing for the space it was read in, and not after a logout', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5, spaceId: 'here' });
  const { vm } = await window.open();
  window.switchSpace('there');
  await vm.markVisibleAsRead();
  vm.markUnread();
  window.env.loginToken = () => '';
  vm.markUnread();
  expect(window.provider.markConversationUnread.mock.calls).toEqual([[window.channel, 5, 'here', undefined]]);
});

it('has nothing unread once the chat is hidden, and counts what brings it back', async () => {
  const window = createFakeWindow({ stored: 10, unread: 5 });
  const { vm } = await window.open();
  window.im.conversationManager.removeConversation(window.channel);
  vm.markUnread();
  window.receive();
  expect([window.storedCounts(), vm.unreadCount]).toEqual([[0], 1]);
});

it('reads what shows while a page is on its way, and nothing that the page may still bring', async () => {
  const window = createFakeWindow({ stored: 10 });
  (await window.open()).close();
  window.receive();
  // The list of chats has heard of these, and the socket hasn't.
  for (const _ of [12, 13]) window.store();
  window.syncConversation(3);
  window.holdsPages = true;
  const { vm } = await window.open();
  await vm.markVisibleAsRead();
  expect([vm.loading, vm.unreadCount]).toEqual([true, 2]);

  await window.reconnect();
  window.receive();
  await vm.markVisibleAsRead();
  expect(vm.unreadCount).toBe(3);
  for (const page of window.heldPages.splice(0)) page.answer();
  await settle();
  await vm.markVisibleAsRead();
  expect(vm.unreadCount).toBe(0);
});

it.each([0, 50])('draws the line above the first message that counts, opened at %i', async (locateSeq) => {
  const window = createFakeWindow({ stored: 100 });
  window.receive();
  window.receive({ header: { red_dot: 0 } });
  window.receive();
  const { vm } = await window.open(locateSeq);
  await vm.requestMessagesAroundMessageSeq(100);
  expect(vm.messages[vm.messages.findIndex(isHistorySplit) + 1]?.messageSeq).toBe(101);
});

it('reads nothing after a reconnection until its page has come, which may fail', async () => {
  const window = createFakeWindow({ stored: 10 });
  const { vm } = await window.open();
  window.store();
  window.holdsPages = true;
  await window.reconnect();
  for (const page of window.heldPages.splice(0)) page.fail();
  await settle();
  window.receive();
  await vm.markVisibleAsRead();
  await vm.onDownArrow();
  expect([vm.loadFailed, vm.unreadCount]).toEqual([true, 2]);

  window.holdsPages = false;
  await vm.requestMessagesOfFirstPage(0);
  await settle();
  await vm.markVisibleAsRead();
  expect([vm.messages.at(-2)?.messageSeq, vm.unreadCount]).toEqual([11, 0]);
});
