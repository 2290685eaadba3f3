// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { EndpointManager } from '@/framework/registry/endpointManager';
import { APIClient } from '@/framework/rest/apiClient';
import { Channel } from '@/imClient/records';
import { ConversationProvider } from '../../sources/conversationProvider';
import { ConversationVM } from '../ConversationVM';
import { createFakeWindow, settle } from '../testing/fakeWindow';
import { type MountedConversation, range } from '../testing/mountConversation';

// A page starts five before the wanted message, so 50 gives 45, and it holds 30 messages, 45 to
// 74. The moves of the list are noted as sequence+offset, here 50+0, or as end.
it('opens with one request at the message that was asked for, and highlights it', async () => {
  const window = createFakeWindow({ stored: 130 });
  const { vm, seqs, list } = await window.open(50);
  expect([window.pageStarts(), seqs(), list.moves]).toEqual([[45], range(45, 74), ['50+0']]);
  expect(vm).toMatchObject({ loading: false, pullupHasMore: true, pulldownFinished: false });
  expect(vm.findMessageWithMessageSeq(50)?.locateRemind).toBe(true);
});

it.each([
  { unread: 0, locateSeq: 0 },
  { unread: 5, locateSeq: 0 },
  { unread: 60, locateSeq: 70 },
  { unread: 0, locateSeq: 50 },
])('asks for the first page before the view is there, and anew for a late view: %o', async ({ unread, locateSeq }) => {
  for (const isLate of [false, true]) {
    const window = createFakeWindow({ stored: 130, unread });
    const fetch = vi.fn(async () => Response.json({ messages: window.history.slice(-100) }));
    const api = new APIClient({ fetch });
    // The real APIClient and ConversationProvider take the place of the fake ones here, so that
    // requests are counted at fetch itself.
    const env = { ...window.env, api, conversationProvider: new ConversationProvider({ api, im: window.im }) };
    const vm = new ConversationVM(window.channel, locateSeq, { env });
    vm.askAhead();
    expect(fetch).toHaveBeenCalledTimes(1);
    // Even a step of zero on the fake clock between askAhead and didMount makes the early answer
    // too old to use. Without that step, didMount takes over the request that is already under way
    // and sends none.
    if (isLate) window.clock.advance(0);
    vm.didMount();
    await settle();
    expect(fetch).toHaveBeenCalledTimes(isLate ? 2 : 1);
    vm.didUnMount();
  }
});

it('opens where it was left, or at the next message when that one is gone', async () => {
  const window = createFakeWindow({ stored: 130, unread: 5 });
  // The saved message 40 lies before the last read one, 130 - 5 = 125, so the saved place wins
  // over the unread messages.
  Object.assign(window.conversation.remoteExtra, { keepMessageSeq: 40, keepOffsetY: 12 });
  const { vm, list } = await window.open();
  // A restored place isn't highlighted, unlike a message that was asked for.
  expect([list.moves, vm.findMessageWithMessageSeq(40)?.locateRemind]).toEqual([['40+12'], false]);
  // Index 39 holds sequence 40, as sequences start at 1. The offset of 12 is kept for message 41.
  Object.assign(window.history[39] ?? {}, { is_deleted: 1 });
  expect((await window.open()).list.moves).toEqual(['41+12']);
});

// What was read ends at stored minus unread. With 155 stored and 25 unread that is 130, but 1 to
// 130 are gone, so the list opens at 131. The result is the same with 330 and 200, although the
// unread messages then fill several pages. With nothing unread the list goes to its end.
it.each([
  { stored: 25, unread: 25, gone: 0, place: '1+0' },
  { stored: 400, unread: 400, gone: 0, place: '1+0' },
  { stored: 155, unread: 25, gone: 130, place: '131+0' },
  { stored: 330, unread: 200, gone: 130, place: '131+0' },
  { stored: 130, unread: 0, gone: 0, place: 'end' },
])('opens at the first message when nothing that is there was read: %o', async ({ gone, place, ...chat }) => {
  const window = createFakeWindow(chat);
  // The oldest messages vanish without a new numbering of the others, so sequences can't be taken
  // for positions in the history.
  window.history.splice(0, gone);
  const { vm, list } = await window.open();
  expect([list.moves, vm.unreadCount]).toEqual([[place], chat.unread]);
});

it('pages back past a page of deleted messages and a failed message, without moving the list', async () => {
  const window = createFakeWindow({ stored: 10 });
  const { vm, seqs, say, list } = await window.open();
  // Sequence 0 with code 11 makes the message fail. Having no sequence, it must keep its place
  // behind 10, the last message when it was written.
  window.socket().acknowledge(await say('refused'), 0, 11);
  // The plus turns the comparison into 0 or 1. The deleted messages, 41 to 70, are exactly the
  // page of 30 that ends at 70.
  for (const seq of range(11, 100)) window.store({ is_deleted: +(seq > 40 && seq <= 70) });
  await window.reconnect(() => window.syncConversation(0));
  list.moves.length = 0;
  for (const _ of range(1, 5)) await vm.pulldownMessages().then(settle);

  // Five pulls lead to only three more requests, from 70, 40 and 10. The page without a visible
  // message must not pass for the start of the history, and once 1 has been loaded no further
  // request goes out.
  expect(window.pageStarts()).toEqual([0, 0, 70, 40, 10]);
  expect([seqs(), vm.pulldownFinished, list.moves]).toEqual([[...range(1, 40), ...range(71, 100)], true, []]);
  // The failed message is looked up as the neighbour of 10, because seqs tells nothing about a
  // message without a sequence.
  expect(vm.findMessageWithMessageSeq(10)?.nextMessage?.status).toBe('failed');
});

it('jumps to the first message without a hole, and pages up from there past own messages', async () => {
  const window = createFakeWindow({ stored: 100 });
  const { vm, seqs, say, shown } = await window.open();
  const [refused, slow] = [await say('refused'), await say('slow')];
  window.socket().acknowledge(refused, 0, 11);
  // The page around 1 ends at 30, so whatever arrives from now on can't be joined to it.
  await vm.requestMessagesAroundMessageSeq(1).then(settle);
  // The stored copy carries the client_msg_no of the message written here, so that both can be
  // recognised as one message when the page with 101 is loaded.
  window.socket().acknowledge(slow, window.store({ client_msg_no: slow.clientMsgNo, from_uid: 'ann' }).message_seq);
  window.receive();
  expect([seqs(), vm.pulldownFinished, shown().at(-1)?.status]).toEqual([range(1, 30), true, 'failed']);
  // Both wait in pendingMessages, since showing 101 right after 30 would hide that 31 to 100 are
  // missing.
  expect(vm.pendingMessages.map(({ messageSeq }) => messageSeq)).toEqual([101, 102]);

  while (vm.pullupHasMore) await vm.pullupMessages().then(settle);
  // 102 sequences and the failed message make 103 rows. One more would mean that a pending message
  // was shown a second time when its page came.
  expect([seqs(), shown().length, vm.pendingMessages]).toEqual([range(1, 102), 103, []]);
});

it('keeps what arrived, was acknowledged, changed or deleted while a page was under way', async () => {
  const window = createFakeWindow({ stored: 100 });
  const { vm, seqs, say, shown } = await window.open();
  const mine = await say('mine');
  // Answers are held from here on, so that each change below falls between the request of the
  // reconnect and its answer.
  window.holdsPages = true;
  await window.reconnect();
  window.socket().acknowledge(mine, window.store().message_seq);
  window.receive();
  window.command('messageRevoke', { message_id: 'id99' });
  await window.announceExtras({ message_id_str: 'id98', extra_version: 1, readed_count: 2 });
  // 71 is the oldest of the 30 messages shown. Returning an empty array from flatMap drops a row,
  // so this filters and unwraps in one step.
  await vm.deleteMessages(shown().flatMap(({ message }) => (message.messageSeq === 71 ? message : [])));
  window.heldPages[0]?.answer();
  await settle();

  // The page was asked for before the changes and must not undo them: 71 stays away, 101 and 102
  // stay in, and 98 and 99 keep what was changed in them.
  expect(seqs()).toEqual(range(72, 102));
  expect([98, 99].map((seq) => vm.findMessageWithMessageSeq(seq))).toMatchObject([
    { readedCount: 2 },
    { revoke: true },
  ]);
});

it('shows what arrived while the last newer page was under way', async () => {
  const window = createFakeWindow({ stored: 100 });
  const { vm, seqs, say, shown } = await window.open(70);
  window.holdsPages = true;
  const lastPage = vm.pullupMessages();
  window.receive();
  await say('mine');
  // The view still ends at 94. Neither 101 nor the message written here may show while 95 to 100
  // are missing in between.
  expect(seqs()).toEqual(range(65, 94));
  window.heldPages[0]?.answer();
  await lastPage;
  // With 95 to 100 there, 101 joins on, and the unacknowledged message stands last because it has
  // no sequence yet.
  expect([seqs(), shown().at(-1)?.status, vm.pullupHasMore]).toEqual([range(65, 101), 'waiting', false]);
});

it('applies only the answer to the latest jump', async () => {
  const window = createFakeWindow({ stored: 600 });
  const { vm, seqs } = await window.open();
  const shownAt = vi.fn();
  window.holdsPages = true;
  // One older page and two jumps overlap. The callback notes for which jump messages were really
  // shown.
  const loads = [vm.pulldownMessages(), ...[10, 500].map((seq) => vm.syncMessages(seq, () => shownAt(seq)))];
  // Answers go out in the reverse order of the requests, so the one for 500 comes first and the
  // outdated ones could still overwrite it.
  for (const page of window.heldPages.toReversed()) await settle().then(page.answer);
  await Promise.all(loads);
  // The page for 500 runs from 495 to 524. The loads whose answers are dropped must settle too, or
  // Promise.all would hang, and none may leave loading switched on.
  expect([seqs(), shownAt.mock.calls, vm.loading]).toEqual([range(495, 524), [[500]], false]);
});

it('leaves the list as it was when a page fails', async () => {
  const window = createFakeWindow({ stored: 100 });
  const { vm, seqs } = await window.open();
  // The rejection holds for all further calls, so both the older page and the jump meet it.
  window.provider.syncMessages.mockRejectedValue(new Error('503'));
  await expect(vm.pulldownMessages()).rejects.toThrow('503');
  await expect(vm.requestMessagesAroundMessageSeq(5)).rejects.toThrow('503');
  // The error reaches the caller, but loadFailed stays false while there are messages to show. It
  // turns true in the next test, where the opening itself fails.
  expect([seqs(), vm.loading, vm.loadFailed]).toEqual([range(71, 100), false, false]);
});

it.each(['foreground', 'connection', 'message', 'second'])(
  'opens again at the next %s after a failure',
  async (reason) => {
    const window = createFakeWindow({ stored: 130 });
    // Only the first request fails, so whichever event comes next finds a working service.
    window.provider.syncMessages.mockRejectedValueOnce(new Error('503'));
    const { vm, seqs } = await window.open(50);
    // The callback is set after the failed opening and must still be called by the retry, just
    // once.
    vm.onFirstMessagesLoaded = vi.fn();
    expect([seqs(), vm.loadFailed, vm.loadFailure]).toEqual([[], true, new Error('503')]);

    if (reason === 'foreground') window.env.bus.emit('vz:app-foreground');
    if (reason === 'connection') await window.reconnect();
    if (reason === 'message') window.receive();
    if (reason === 'second') window.clock.advance(1000);
    await settle();
    // The retry still aims at 50 and doesn't go to the end. In the message case, 131 must not turn
    // up behind 74.
    expect([seqs(), vm.loadFailed]).toEqual([range(45, 74), false]);
    expect(vm.onFirstMessagesLoaded).toHaveBeenCalledOnce();
  },
);

it('refreshes at most every five seconds on a flickering line, but after the last outage too', async () => {
  const window = createFakeWindow({ stored: 5 });
  const { seqs } = await window.open();
  // The first reconnect refreshes at once and brings 6. The other two fall within the same five
  // seconds, so 7 and 8 are stored but not shown yet.
  for (const _ of range(1, 3)) {
    window.store();
    await window.reconnect();
  }
  expect(seqs()).toEqual(range(1, 6));
  window.clock.advance(5000);
  await settle();
  // The refresh that was put off runs once for both later outages: one request for the opening,
  // one for the first outage and one for the rest.
  expect([seqs(), window.pageStarts().length]).toEqual([range(1, 8), 3]);
});

// The list goes to the end and, when the unseen messages don't fit, back to the last one seen:
// 40+0 after 40 missed messages, but only end after 5. Reading on the phone moves that place on:
// with 15 of 40 read there, 25 of 80 are unread, and 80 - 25 = 55.
it.each([
  { missed: 40, goesTo: ['end', '40+0'] },
  { missed: 5, goesTo: ['end'] },
  { missed: 0, goesTo: ['end'] },
  { missed: 40, readOnPhone: 15, goesTo: ['end', '55+0'] },
  { missed: 40, readOnPhone: 40, goesTo: ['end'] },
  { missed: 40, meanwhile: 'writes', goesTo: ['end, animated', 'end'] },
  { missed: 40, meanwhile: 'scrolls', goesTo: ['20+0'] },
  { missed: 40, meanwhile: 'waits for a late sync', goesTo: ['40+0'] },
  { missed: 20, meanwhile: 'waits for a late sync', wroteOnPhone: true, goesTo: ['end', '40+0'] },
  { stored: 0, missed: 25, goesTo: ['end', '1+0'] },
])('goes on after an outage from where the unseen messages begin, unless they fit: %o', async (outage) => {
  const { stored = 40, missed, readOnPhone = 0, wroteOnPhone, meanwhile, goesTo } = outage;
  const window = createFakeWindow({ stored });
  const { vm, list, say } = await window.open();
  // This look notes what has been seen before the outage, which is the place to come back to.
  vm.lookAtList(false);
  list.moves.length = 0;
  if (wroteOnPhone) window.store({ from_uid: 'ann' });
  for (const _ of range(1, missed)) window.store();
  // The empty callback holds back the sync of the conversation. Until that arrives or the wait for
  // it runs out, no page may be requested, as the unread count isn't known.
  await window.reconnect(() => {});
  expect(window.pageStarts()).toEqual([0]);
  if (meanwhile === 'writes') await say('mine');
  const [older] = vm.messages.filter(({ messageSeq }) => messageSeq === 20);
  // The fake list notes the user's scrolling like any other move, so 20+0 alone means that nothing
  // else has moved it.
  if (meanwhile === 'scrolls' && older) list.scrollToMessage(older, 0);
  // Without a sync the page is requested after two seconds at the latest. A sync brings the unread
  // count, which is what was missed less what was read on the phone.
  if (meanwhile === 'waits for a late sync') window.clock.advance(2000);
  else window.syncConversation(missed - readOnPhone);
  await settle();
  vm.lookAtList(false);
  await settle();
  // A further look has to return false and add no move, so that the user is taken back once and
  // not again and again.
  expect([vm.lookAtList(false), list.moves]).toEqual([false, goesTo]);
});

it('takes nobody back who scrolls while a page is on its way after an outage, nor shows that page later', async () => {
  const window = createFakeWindow({ stored: 130 });
  const { vm, list, seqs } = await window.open();
  vm.lookAtList(false);
  list.moves.length = 0;
  const answer = async () => {
    // The held pages are taken out before they are answered, so a request that an answer sets off
    // is left for the next round.
    for (const held of window.heldPages.splice(0)) held.answer();
    await settle();
  };
  const [older] = vm.messages.filter(({ messageSeq }) => messageSeq === 105);
  for (const _ of range(1, 60)) window.store();
  window.holdsPages = true;
  await window.reconnect(() => {});
  window.clock.advance(2000);
  // The newest page doesn't reach back to what was seen.
  await answer();
  // The user scrolls between the first answer and the next one. The pages still to come must then
  // leave the list alone, so 105+0 stays the only move.
  if (older) list.scrollToMessage(older, 0);
  while (window.heldPages.length > 0) await answer();
  expect(list.moves).toEqual(['105+0']);

  for (const _ of range(1, 20)) window.store();
  await window.reconnect();
  while (window.heldPages.length > 0) await answer();
  window.holdsPages = false;
  await vm.onDownArrow().then(settle);
  // 130, 60 and 20 make 210. Having dropped a page for the scrolling user must not keep the arrow
  // from reaching the newest message.
  expect(seqs().at(-1)).toBe(210);
});

it.each([
  { event: 'comes back and writes', moves: ['end, animated', 'end'], lastSeq: 230 },
  { event: 'has read all on the phone', moves: ['end'], lastSeq: 230 },
])(
  'stays at the end after an outage when the user $event before the page is there',
  async ({ event, moves, lastSeq }) => {
    const window = createFakeWindow({ stored: 130 });
    const { vm, list, say, seqs } = await window.open();
    vm.lookAtList(false);
    list.moves.length = 0;
    for (const _ of range(1, 100)) window.store();
    window.holdsPages = true;
    await window.reconnect(() => {});
    window.clock.advance(2000);
    // Three rounds answer whatever is held. The event falls after the first one, before the pages
    // that lead back to 130 have been answered.
    for (const isFirst of [true, false, false]) {
      for (const held of window.heldPages.splice(0)) held.answer();
      await settle();
      if (!isFirst) continue;
      // An unread count of 0 says that nothing is left to go back to.
      if (event.includes('phone')) window.syncConversation(0);
      else if (vm.lookAtList(true)) await say('mine');
    }
    vm.lookAtList(false);
    // 130 and 100 make 230. The message written here may stand behind it, but seqs leaves out what
    // has no sequence.
    expect([list.moves, seqs().at(-1)]).toEqual([moves, lastSeq]);
  },
);

it('takes nothing for seen while a burst that has come unseen is still to be drawn', async () => {
  const window = createFakeWindow({ stored: 40 });
  const { vm, list } = await window.open();
  vm.lookAtList(false);
  const last = list.lastVisibleMessage();
  for (const _ of range(1, 30)) window.receive();
  await settle();
  list.moves.length = 0;
  // For one call the list claims that the old last row is still the last visible one, as if it
  // hadn't drawn the 30 new rows yet. After that it reports its real state.
  vi.spyOn(list, 'lastVisibleMessage').mockReturnValueOnce(last);
  expect([vm.lookAtList(true), list.moves]).toEqual([true, []]);
  vm.lookAtList(false);
  // The look before this one must not have counted the burst as seen, or there would be no way
  // back to 40 now.
  expect(list.moves).toEqual(['40+0']);
});

it('leaves a folded answer in view to which a notification has led', async () => {
  const window = createFakeWindow({ stored: 40 });
  window.learnOf(new Channel('bot', 1), { robot: 1 });
  const { vm, list } = await window.open();
  vm.lookAtList(false);
  // The messages of bo become 41 to 65, and the two of the bot 66 and 67, which fold into one
  // session.
  for (const from_uid of [...range(1, 25).map(() => 'bo'), 'bot', 'bot']) window.receive({ from_uid });
  await settle();
  // Being led to the folded answer settles where the user is, so the next look must not take them
  // back to the first unseen message.
  vm.highlightFoldSessionSummary(vm.findFoldSessionByMessageSeq(67)?.sessionId ?? '');
  list.moves.length = 0;
  vm.lookAtList(true);
  expect(list.moves).toEqual([]);
});

it('leaves whoever reads older messages at their place after an outage', async () => {
  const window = createFakeWindow({ stored: 130 });
  const { vm, seqs, list } = await window.open(50);
  vm.showScrollToBottomBtn = true;
  list.moves.length = 0;
  for (const _ of range(1, 3)) window.store();
  await window.reconnect();
  // The refresh widens the view around the reader to 20 to 78. It leaves out 131 to 133, which
  // don't join on to that, and moves nothing.
  expect([seqs(), list.moves]).toEqual([range(20, 78), []]);
  while (vm.pullupHasMore) await vm.pullupMessages().then(settle);
  expect(seqs()).toEqual(range(20, 133));
});

/** The last row is cut, which is still too near to the end for the way back to be offered. */
function readLongLastMessage({ vm, list }: MountedConversation): void {
  // Of 40 messages this is 30, the first of the last eleven. The moves are emptied afterwards, so
  // that this scroll doesn't count in what a test expects.
  const [top] = vm.messages.slice(-11);
  if (top) list.scrollToMessage(top, 10);
  list.moves.length = 0;
}

it('leaves whoever reads the middle of a long last message there after an outage', async () => {
  const window = createFakeWindow({ stored: 40 });
  const opened = await window.open();
  readLongLastMessage(opened);
  window.store();
  await window.reconnect();
  expect([opened.seqs().at(-1), opened.list.moves]).toEqual([41, []]);
});

it.each(['goes on', 'types', 'went on during an outage', 'is known as one only then'])(
  'folds away no reply that is being read when its bot %s, only what came before the last one at the end',
  async (event) => {
    const bot = new Channel('bot', 1);
    for (const isReading of [true, false]) {
      const window = createFakeWindow({ stored: 40 });
      const isKnown = event !== 'is known as one only then';
      if (isKnown) window.learnOf(bot, { robot: 1 });
      // The bot ends up with two messages, 41 and 42, in each case. Where the event itself brings
      // the second one, only the first is stored before.
      for (const _ of range(1, event === 'types' || !isKnown ? 2 : 1)) window.store({ from_uid: 'bot' });
      const opened = await window.open();
      if (isReading) readLongLastMessage(opened);
      if (event === 'goes on') window.receive({ from_uid: 'bot' });
      if (event === 'types') window.env.typing.addTyping(window.channel, 'bot', 'Bot');
      if (event === 'went on during an outage') {
        window.store({ from_uid: 'bot' });
        await window.reconnect();
      }
      // Messages that are already shown have to be folded as well when their sender turns out to
      // be a bot.
      if (!isKnown) window.learnOf(bot, { robot: 1 });
      // The session stays expanded for the reader and is folded for whoever is at the end. The
      // count is 2 for a typing bot too, so typing adds nothing to it.
      expect(opened.vm.findFoldSessionByMessageSeq(41)).toMatchObject({ count: 2, isExpanded: isReading });
    }
  },
);

it('asks for what the server has passed over, but not for what only comes late', async () => {
  const window = createFakeWindow({ stored: 40 });
  const { seqs } = await window.open();
  // These are 41 and 42, delivered the other way round. The gap at 41 closes by itself, so a
  // minute later there is still only the request of the opening.
  const [late, early] = [window.store(), window.store()];
  for (const message of [early, late]) window.socket().deliver(message);
  window.clock.advance(60_000);
  expect(window.pageStarts()).toEqual([0]);

  // 43 to 82 are stored but not delivered. When 83 arrives, the gap before it stays open until a
  // page is requested.
  for (let count = 0; count < 40; count++) window.store();
  window.receive();
  await settle();
  window.clock.advance(1000);
  await settle();
  expect([seqs(), window.pageStarts()]).toEqual([range(31, 83), [0, 0]]);

  // A chat may also leave numbers out, and is asked for less and less often for that.
  for (let minute = 1; minute <= 60; minute++) {
    // The sequences run 85, 87 and so on up to 203, so each message leaves a gap that no page can
    // fill.
    window.receive({ message_seq: 83 + 2 * minute });
    window.clock.advance(60_000);
    await settle();
  }
  // The two requests from above are included, so 60 gaps within an hour lead to seven more at
  // most.
  expect(window.pageStarts().length).toBeLessThan(10);
});

it('follows what is new only while the user is at the end, and always what is written here', async () => {
  const window = createFakeWindow({ stored: 100 });
  const opened = await window.open();
  const { vm, say, list, seqs } = opened;
  // The result is the list's own array, which the next call empties, so it has to be compared
  // before the next action.
  const movesAfter = async (action: () => unknown) => {
    list.moves.length = 0;
    await action();
    await settle();
    return list.moves;
  };
  const type = () => window.env.typing.addTyping(window.channel, 'bo', 'Bo');
  const stopTyping = () => window.env.typing.removeTyping(window.channel);
  const writeOnPhone = () => window.receive({ from_uid: 'ann' });
  for (const event of [type, stopTyping, writeOnPhone, window.receive]) expect(await movesAfter(event)).toHaveLength(1);
  readLongLastMessage(opened);
  // Away from the very end, the list follows neither typing nor messages, not even one the user
  // wrote on another device.
  for (const event of [type, writeOnPhone, window.receive]) expect(await movesAfter(event)).toEqual([]);
  expect(await movesAfter(() => say('mine'))).toEqual(['end, animated']);
  readLongLastMessage(opened);
  vm.showScrollToBottomBtn = true;
  expect(await movesAfter(() => vm.onDownArrow())).toEqual(['end, animated']);
  // Four messages were received after the first 100, which gives 104. The one written here has no
  // sequence yet and doesn't count.
  expect(vm).toMatchObject({ showScrollToBottomBtn: false, unreadCount: 0, browseToMessageSeq: 104 });

  stopTyping();
  await vm.requestMessagesAroundMessageSeq(20);
  // After the jump to 20 the newest messages aren't loaded, so there is nothing to glide to. The
  // newest page replaces the view, and the list goes to the end without animation.
  expect(await movesAfter(() => say('mine'))).toEqual(['end']);
  expect(await movesAfter(() => vm.onDownArrow())).toEqual(['end']);
  expect([seqs(), vm.messages.at(-1)?.status]).toEqual([range(75, 104), 'waiting']);
});

it('empties a cleared channel for good, also after another conversation has closed', async () => {
  const window = createFakeWindow({ stored: 40, unread: 3 });
  const { vm, seqs, say, close } = await window.open();
  // Both conversations listen to the shared EndpointManager. When the second one closes, the first
  // must still hear the clearing below.
  (await createFakeWindow({ channel: new Channel('g1____t', 5) }).open()).close();
  window.holdsPages = true;
  // This page is requested before the clearing and answered after it, and must not bring the
  // cleared messages back.
  const olderPage = vm.pulldownMessages();
  EndpointManager.shared.invoke('clearChannelMessages', window.channel);
  window.heldPages[0]?.answer();
  await olderPage;
  // browseToMessageSeq stays at 40 and doesn't fall back to 0 with the emptied list.
  expect(vm).toMatchObject({ renderItems: [], lastMessage: undefined, browseToMessageSeq: 40, loading: false });

  const unsent = await say('mine');
  for (const _ of range(41, 43)) window.receive();
  EndpointManager.shared.invoke('clearChannelMessages', { ...window.channel, upToSeq: 41 });
  expect([seqs(), vm.lastMessage?.messageSeq, window.conversation.unread]).toEqual([[42, 43], 43, 2]);
  // The unsent message had no sequence when everything up to 41 was cleared, so it survived and
  // now takes its place as 44.
  window.socket().acknowledge(unsent, 44);
  expect(seqs()).toEqual([42, 43, 44]);
  // The limit of 46 lies beyond what has arrived, so it has to be remembered: 44 to 46 are dropped
  // on arrival and 47 is the first to show.
  EndpointManager.shared.invoke('clearChannelMessages', { ...window.channel, upToSeq: 46 });
  for (const _ of range(44, 47)) window.receive();
  expect(seqs()).toEqual([47]);
  close();
  // No view of this channel is open now, so the clearing must be kept outside the view for the
  // next opening to respect it.
  EndpointManager.shared.invoke('clearChannelMessages', window.channel);
  expect((await window.open()).seqs()).toEqual([]);
});

it('shows nothing that the socket still brings of a history that was cleared before it was opened', async () => {
  const window = createFakeWindow();
  // The limit is noted before there is a view. The first message received gets sequence 1 and
  // falls under it, the second doesn't.
  window.im.conversationManager.noteCleared(window.channel, 1);
  const { seqs } = await window.open();
  for (const _ of [1, 2]) window.receive();
  expect(seqs()).toEqual([2]);
});

it('loads what came after a cleared history when it was opened during the request', async () => {
  const window = createFakeWindow({ stored: 40 });
  window.holdsPages = true;
  const { seqs } = await window.open();
  // The request of the opening is still held and never gets its answer, so the clearing has to
  // start one of its own to bring 39 and 40.
  window.history.splice(0, 38);
  window.holdsPages = false;
  EndpointManager.shared.invoke('clearChannelMessages', { ...window.channel, upToSeq: 38 });
  await settle();
  expect(seqs()).toEqual([39, 40]);
});

it('loads what came after a cleared history of which it showed an older page', async () => {
  const window = createFakeWindow({ stored: 100 });
  const { seqs } = await window.open(20);
  // The view shows 15 to 44, and 101 is stored without being delivered. Once the view is emptied,
  // only a new request can bring 101.
  window.store();
  window.history.splice(0, 100);
  EndpointManager.shared.invoke('clearChannelMessages', { ...window.channel, upToSeq: 100 });
  await settle();
  expect(seqs()).toEqual([101]);
});

it('hears nothing and leaves no timer once unmounted, and can be mounted again', async () => {
  const window = createFakeWindow({ stored: 2 });
  const timers = window.clock.pendingTimers;
  const { vm, seqs, close } = await window.open();
  // The second reconnect falls within five seconds of the first, so the timer of a postponed
  // refresh is running when the view closes.
  await window.reconnect().then(() => window.reconnect());
  close();
  const { notifyRevision } = vm;
  window.receive();
  window.env.bus.emit('emoji-manifest-updated');
  await window.reconnect();
  expect([vm.notifyRevision, window.clock.pendingTimers]).toEqual([notifyRevision, timers]);

  vm.didMount();
  await settle();
  // Mounting again loads 3, which came while the view was closed, and counts it as unread.
  expect([seqs(), vm.unreadCount]).toEqual([[1, 2, 3], 1]);
});

it('takes a deleted message out of every view, also one that was opened while the service was asked', async () => {
  const window = createFakeWindow({ stored: 3 });
  const first = await window.open();
  const [message] = first.shown().map((row) => row.message);
  let answer = () => {};
  // A promise runs its executor at once, so answer is already set when the deletion begins, and
  // the service replies only when the test calls it.
  window.provider.deleteMessages.mockReturnValueOnce(new Promise((resolve) => (answer = () => resolve(undefined))));
  const deletion = first.vm.deleteMessages(message ? [message] : []);
  first.close();
  // The new view loads message 1 again, as the deletion isn't confirmed yet, and the view that
  // asked for it is closed. The removal therefore can't depend on that first view.
  const second = await window.open();
  answer();
  await deletion;
  expect(second.seqs()).toEqual([2, 3]);
});
