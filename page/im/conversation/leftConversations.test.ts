// @vitest-environment node
import { expect, it, onTestFinished, vi } from 'vitest';
import { EndpointManager } from '@/framework/registry/endpointManager';
import { Channel } from '@/imClient/records';
import { MessageContentTypeConst } from '../model/contentTypes';
import { ConversationVM } from './ConversationVM';
import { FakeGeometry } from './testing/fakeGeometry';
import { createFakeWindow, settle } from './testing/fakeWindow';
import { mountConversation, range, shownTextOf } from './testing/mountConversation';

type Window = ReturnType<typeof createFakeWindow>;

/** The user comes back, and the answer for the page is still on its way. */
async function comeBack(window: Window, locateSeq?: number) {
  // Set before the view opens, so what is shown until `answer` can come just from what was kept.
  window.holdsPages = true;
  const mounted = await window.open(locateSeq);
  return Object.assign(mounted, {
    async answer() {
      // Taking the pages out of the list keeps a second call from answering them again.
      for (const page of window.heldPages.splice(0)) page.answer();
      await settle();
    },
  });
}

it('shows a conversation at once when the user comes back, with all that has happened to it', async () => {
  const window = createFakeWindow({ stored: 40 });
  const first = await window.open();
  const [deleted] = first.shown().map(({ message }) => message);
  const mine = await first.say('mine');
  first.close();

  // The acknowledgement comes after the view was closed, so the kept conversation must take it in
  // by itself.
  window.socket().acknowledge(mine, window.store({ from_uid: 'ann', client_msg_no: mine.clientMsgNo }).message_seq);
  window.receive();
  window.command('messageRevoke', { message_id: 'id40' });
  const content_edit = { type: 1, content: 'edited' };
  await window.announceExtras({ message_id_str: 'id39', extra_version: 1, content_edit });
  await first.vm.deleteMessages(deleted ? [deleted] : []);

  const { vm, seqs, shown, list } = await comeBack(window);
  // The kept rows ran from 11 to 42. Message 11 was deleted, and the newest 30 of the rest are 13
  // to 42.
  expect(seqs()).toEqual(range(13, 42));
  expect(shown().slice(-4).map(shownTextOf)).toEqual(['edited', 'text 40', 'mine', 'text 42']);
  expect(shown().at(-3)?.revoke).toBe(true);
  // It opens without a loading state at 41, the user's own message, with 42 as the one unread.
  expect([vm.isOpening, vm.unreadCount, vm.browseToMessageSeq, list.moves]).toEqual([false, 1, 41, ['41+0']]);
});

it('brings it up to date without moving the reader or drawing what is known anew', async () => {
  const window = createFakeWindow({ stored: 100 });
  // The service counts a thread's replies into its notice whenever it answers.
  Object.assign(window.history[95] ?? {}, { payload: { type: MessageContentTypeConst.threadCreated } });
  const first = await window.open();
  await first.vm.pulldownMessages();
  first.close();
  // Index 89 is message 90, deleted without the client being told; index 90 is message 91, revoked
  // in the same way.
  Object.assign(window.history[89] ?? {}, { is_deleted: 1 });
  Object.assign(window.history[90] ?? {}, {
    message_extra: { message_id_str: 'id91', extra_version: 1, revoke: 1 },
  });

  const { vm, seqs, shown, list, answer } = await comeBack(window);
  const before = shown();
  vm.showScrollToBottomBtn = true;
  // Emptied, so that just the moves which the answer causes are counted below.
  list.moves.length = 0;
  await answer();
  expect(seqs()).toEqual([...range(71, 89), ...range(91, 100)]);
  // Rows are compared as objects: one that is not among the old ones was made anew. That should be
  // 91, now revoked, and 96, the notice that changes with each answer.
  const renewed = shown().filter((row) => !before.includes(row));
  expect(renewed.map(({ messageSeq, revoke }) => [messageSeq, revoke])).toEqual([
    [91, true],
    [96, false],
  ]);
  // The requests were the first opening, the older page from 70, and the one on coming back; the
  // list was not moved.
  expect([list.moves, vm.loading, window.pageStarts()]).toEqual([[], false, [0, 70, 0]]);
});

it('shows nothing any more of a history that was cleared on another device', async () => {
  const window = createFakeWindow({ stored: 40 });
  (await window.open()).close();
  window.receive();
  window.history.splice(0, 40);
  const { seqs, answer } = await comeBack(window);
  await answer();
  expect(seqs()).toEqual([41]);
});

it('shows the page alone when the socket has kept back what lies before it', async () => {
  const window = createFakeWindow({ stored: 40 });
  (await window.open()).close();
  // Stored without being announced, so the client knows nothing of 41 to 80.
  for (const _ of range(41, 80)) window.store();
  const { seqs, answer } = await comeBack(window);
  expect(seqs()).toEqual(range(11, 40));
  await answer();
  // The page starts at 51 and does not touch the kept rows that end at 40. Joining them would hide
  // that 41 to 50 are missing, so the old rows go.
  expect(seqs()).toEqual(range(51, 80));
});

it('opens where a new view would: at the unread messages, or at the one that was asked for', async () => {
  const window = createFakeWindow({ stored: 100 });
  // A streamed answer is read anew with each page.
  Object.assign(window.history[94] ?? {}, { stream_no: 's', stream_flag: 2 });
  (await window.open()).close();
  for (const _ of range(101, 120)) window.receive();
  const back = await comeBack(window, 100);
  expect([back.list.moves, back.vm.initLocateMessageSeq, back.vm.unreadCount]).toEqual([['100+0'], 100, 20]);
  back.close();

  const located = await comeBack(window, 95);
  const found = located.shown().find((row) => row.locateRemind);
  expect([located.list.moves, found?.messageSeq]).toEqual([['95+0'], 95]);
  await located.answer();
  const renewed = located.vm.findMessageWithMessageSeq(95);
  // The page replaces the row of a streamed message, and the mark of the located one has to pass
  // to the new object.
  expect([renewed === found, renewed?.locateRemind]).toEqual([false, true]);
  located.close();
  // Message 20 is not among the kept rows, so nothing is shown until its page arrives.
  expect((await comeBack(window, 20)).seqs()).toEqual([]);
});

it('lies at the place where it was left before anything is drawn, and is drawn again for nothing but news', async () => {
  const window = createFakeWindow({ stored: 100 });
  (await window.open(60)).close();
  Object.assign(window.conversation.remoteExtra, { keepMessageSeq: 70, keepOffsetY: 12 });
  const vm = new ConversationVM(window.channel, 0, { env: window.env });
  const list = new FakeGeometry(() => vm.messages);
  // Called before the list is attached and the view mounted, because the place must be settled
  // before the first drawing.
  vm.goToOpening(list);
  const drawn = [...vm.renderItems];
  expect([list.moves, list.firstVisibleMessage()?.messageSeq]).toEqual([['70+12'], 70]);

  vm.attachGeometry(list);
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  await settle();
  expect(list.moves).toHaveLength(1);
  // The same objects in the same places mean that the answer, which brought no news, caused no row
  // to be drawn again.
  expect(vm.renderItems.every((item, at) => item === drawn[at])).toBe(true);
});

it('asks for nothing and reads nothing while it is left, except for an edit now and then', async () => {
  const window = createFakeWindow({ stored: 40 });
  (await window.open()).close();
  const requests = vi.spyOn(window.im.chatManager, 'syncMessageExtras');
  // Cleared after the opening, whose own request would otherwise be counted.
  window.provider.syncMessages.mockClear();
  window.env.bus.emit('vz:app-foreground');
  window.receive();
  for (const _ of range(1, 5)) await window.announceExtras();
  // Five announcements in a row lead to one request. The received message stays unread, and no
  // count was sent to the service.
  expect([requests.mock.calls.length, window.conversation.unread, window.storedCounts()]).toEqual([1, 1, []]);
  window.clock.advance(30_000);
  // Once 30 seconds have passed, one more request fetches what was announced in between, still
  // without asking for a page.
  await settle();
  expect([requests.mock.calls.length, window.provider.syncMessages.mock.calls]).toEqual([2, []]);
});

async function openOther({ env }: Window, id: string) {
  const other = mountConversation(new Channel(id, 2), 0, { env });
  await settle();
  return other;
}

const openOthers = async (window: Window) => {
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) (await openOther(window, id)).close();
};

it('holds the one that comes back when the view before it goes, which is after the new one was made', async () => {
  const window = createFakeWindow({ stored: 40 });
  (await window.open()).close();
  for (const id of ['a', 'b', 'c', 'd']) (await openOther(window, id)).close();
  const before = await openOther(window, 'e');
  window.holdsPages = true;
  // The new view is made while `e` is still open, as when one chat replaces another on the page.
  // Closing `e` then adds one more left conversation, which must not push out the one just taken
  // up again.
  const vm = new ConversationVM(window.channel, 0, { env: window.env });
  vm.onFirstMessagesLoaded = vi.fn();
  vm.listen((afterRender) => afterRender?.());
  before.close();
  vm.didMount();
  // The page is still held back, so the first messages can have come just from what was kept.
  expect(vm.onFirstMessagesLoaded).toHaveBeenCalled();
  vm.didUnMount();
});

// After each of these events what was kept may be outdated, belong to someone else or take too
// much room, so the view has to start empty and wait for its page.
it.each<[string, (window: Window) => unknown]>([
  ['the line was broken', (window) => window.reconnect()],
  ['its history was cleared', ({ channel }) => EndpointManager.shared.invoke('clearChannelMessages', channel)],
  ['another space was entered', ({ env }) => env.bus.emit('space-changed', undefined)],
  ['the user has signed out', ({ env }) => env.bus.emit('vz:auth-state-changed')],
  ['six others were opened', openOthers],
  ['hundreds of messages have come', (window) => range(1, 300).map(() => window.receive())],
])('holds nothing any more once %s', async (_, happen) => {
  const window = createFakeWindow({ stored: 40 });
  (await window.open()).close();
  await happen(window);
  const { vm, seqs } = await comeBack(window);
  expect([seqs(), vm.isOpening]).toEqual([[], true]);
});
