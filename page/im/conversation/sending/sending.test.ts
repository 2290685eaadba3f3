// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { MessageContent, UploadContent } from '@/imClient/contents';
import { Channel, type Message } from '@/imClient/records';
import { forwardPlainText } from '../../services/forwardService';
import { createFakeWindow, settle } from '../testing/fakeWindow';
import { shownTextOf } from '../testing/mountConversation';
import { InteractiveCardForwardBlockedError } from './mergeforward';
import { sendQueueOf } from './sendQueue';

it('moves an acknowledged message to its place, and no other that has the same client sequence', async () => {
  const window = createFakeWindow({ stored: 1 });
  const { vm, shown, say } = await window.open();
  const mine = await say('mine');
  // Somebody else's message arrives with the very client sequence that "mine" has. An
  // acknowledgement matched by that number alone could settle the wrong one.
  window.receive({ client_seq: mine.clientSeq });
  const { revision } = mine;
  expect(shown().map(shownTextOf)).toEqual(['text 1', 'mine', 'text 2']);

  window.socket().acknowledge(mine, 3);
  // The acknowledged sequence 3 gives the order 30,000, which is behind the 20,000 of "text 2".
  // Until then "mine" stood directly after the message it was written under.
  expect(shown().map((message) => [shownTextOf(message), message.order])).toEqual([
    ['text 1', 10_000],
    ['text 2', 20_000],
    ['mine', 30_000],
  ]);
  expect(vm.findMessageWithClientSeq(mine.clientSeq)).toBe(vm.findMessageWithMessageID('id3'));
  // The wrapper is changed in place, so its higher revision is what tells that it has changed. The
  // queue's size counts channels, and a channel whose last message leaves is taken out, hence 0.
  expect([mine.revision > revision, sendQueueOf(window.im).size]).toEqual([true, 0]);
});

it('leaves what was written after a message behind it while the server stores one by one', async () => {
  const window = createFakeWindow({ stored: 1 });
  const { shown, say } = await window.open();
  const first = await say('first');
  for (const text of ['second', 'third']) await say(text);
  // Only the first gets a number from the server. The two behind it are still unsent and have to
  // keep places after its new one.
  window.socket().acknowledge(first, 2);
  expect(shown().map(shownTextOf)).toEqual(['text 1', 'first', 'second', 'third']);
});

it('shows why a message was refused while its conversation was closed, also without a page', async () => {
  const window = createFakeWindow({ stored: 1 });
  const first = await window.open();
  const mine = await first.say('mine');
  first.close();
  // No view is there to hear the refusal, so the queue's own listener records reason 11 and sets
  // the order to 0, which puts the message last when a view opens again.
  window.socket().acknowledge(mine, 0, 11);
  await window.reconnect();
  // Only the next page fails. The first reopened view thus has nothing but the queue to show,
  // while the second also gets the stored message and puts the failed one behind it.
  window.provider.syncMessages.mockRejectedValueOnce(new Error('503'));
  expect((await window.open()).shown()).toMatchObject([{ status: 'failed', reasonCode: 11 }]);
  expect((await window.open()).shown()).toMatchObject([{ messageSeq: 1 }, { status: 'failed', reasonCode: 11 }]);
});

it('shows a message as sent, once, when it was stored and only its acknowledgement was lost', async () => {
  const window = createFakeWindow();
  const { vm, shown, say } = await window.open();
  // The service stores the message under the same client number, but no acknowledgement is sent.
  // That number is all that links the stored copy to the one in the list.
  window.store({ from_uid: 'ann', client_msg_no: (await say('mine')).clientMsgNo });
  window.clock.advance(60_000);
  expect(shown()).toMatchObject([{ status: 'failed' }]);
  await window.reconnect();
  expect(shown()).toMatchObject([{ status: 'normal', messageSeq: 1 }]);
  // Thirty newer messages push the stored one out of the page that the sync brings. If the queue
  // still held it, it would be shown again here, behind them.
  for (let count = 0; count < 30; count++) window.store();
  await vm.syncMessages();
  expect(shown().filter(({ send }) => send)).toEqual([]);
});

it('keeps a failed message when its resend is rejected, and resends it once for two clicks', async () => {
  const window = createFakeWindow();
  const { vm, shown, say } = await window.open();
  const failed = await say('mine');
  window.socket().acknowledge(failed, 0, 11);
  // Status 2 marks the group as disbanded. The resend has to be refused before the failed message
  // is given up, or the user would lose the text.
  window.learnOf(window.channel, { status: 2 });
  await expect(vm.resendMessage(failed)).rejects.toThrow('group disbanded');
  expect(shown()).toMatchObject([{ status: 'failed' }]);

  window.learnOf(window.channel, { receipt: 1 });
  await Promise.all([vm.resendMessage(failed), vm.resendMessage(failed)]);
  expect(shown()).toMatchObject([{ status: 'waiting' }]);
  // The first entry is the original send, the second the only resend, although two were asked for
  // at once. Its setting is built anew from the channel, whose receipt 1 has turned 0 into 0x80.
  expect(window.socket().sent).toMatchObject([{ setting: 0 }, { setting: 0x80, payload: { content: 'mine' } }]);
});

it('never sends a message that was deleted while it waited', async () => {
  const window = createFakeWindow();
  const { vm, shown, say } = await window.open();
  window.socket().drop();
  // The service refuses every deletion, yet deleting "again" below must succeed: a message that
  // was never stored has nothing to delete there, and only has to be withdrawn from sending.
  window.provider.deleteMessages.mockRejectedValue(new Error('No line'));
  await vm.deleteMessagesFromLocal([await say('oops')]);
  await vm.deleteMessages([await say('again')]);
  await window.reconnect();
  expect([shown(), window.socket().sent]).toEqual([[], []]);
});

it('never repeats a message that a page has brought and the user has deleted', async () => {
  const window = createFakeWindow();
  const { vm, shown, say } = await window.open();
  const { clientMsgNo: client_msg_no } = await say('oops');
  // The message is stored, but the client still waits for its acknowledgement. Deleting the stored
  // copy must also end that wait, or the reconnect would send the text once more.
  window.store({ client_msg_no, from_uid: 'ann' });
  await vm.syncMessages();
  await vm.deleteMessages(shown().map(({ message }) => message));
  await window.reconnect();
  expect(window.socket().sent).toEqual([]);
});

it('deletes only what the service has deleted, and names the message that is last then', async () => {
  const window = createFakeWindow({ stored: 3 });
  const { vm, seqs, shown } = await window.open();
  const [, second, third] = shown().map(({ message }) => message);
  if (!third) return expect.unreachable();
  // The refusal counts for one call. The list must stay whole after it, and the callback must not
  // run, so the single call checked at the end belongs to the second attempt.
  window.provider.deleteMessages.mockRejectedValueOnce(new Error('503'));
  await expect(vm.deleteMessages([third])).rejects.toThrow('503');
  expect(seqs()).toEqual([1, 2, 3]);

  await vm.deleteMessages([third]);
  expect([seqs(), vm.lastMessage?.messageSeq]).toEqual([[1, 2], 2]);
  expect(window.env.onMessageDeleted.mock.calls).toEqual([[third, second]]);
});

it.each([
  ['a colleague', {}, 'work'],
  ['an outsider', { home_space_id: 'club' }, undefined],
])('sends what was written to %s into the space in which their chat was opened', async (_, orgData, named) => {
  const window = createFakeWindow({ channel: new Channel('bo', 1), spaceId: 'work' });
  window.learnOf(window.channel, orgData);
  const left = await window.open();
  left.close();
  window.switchSpace('club');
  window.env.bus.emit('space-changed', undefined);
  // As the other space sees them.
  window.learnOf(window.channel, named ? { home_space_id: 'lab' } : {});
  // What is known of the two people has been swapped by now: the colleague has a home elsewhere
  // and the outsider has none. Working out the space at this point would give each the other's
  // result, so the closed view has to use what it found while "work" was current.
  await left.say('for work');
  window.learnOf(window.channel, {});
  await (await window.open()).say('for the club');
  const spaces = window.socket().sent.map(({ payload }) => [payload.content, payload.space_id]);
  expect(spaces).toEqual([
    ['for work', named],
    ['for the club', 'club'],
  ]);
});

it('names the last message of this space, whatever the same person has written in another since', async () => {
  const window = createFakeWindow({ channel: new Channel('bo', 1), spaceId: 'a' });
  // The third message is the newest of the channel but names space "b", so the view of "a" shows
  // two. After the second is deleted, the first is the last one here.
  for (const space_id of ['a', 'a', 'b']) window.store({ payload: { type: 1, content: 'hi', space_id } });
  const { vm, shown } = await window.open();
  const [first, second] = shown().map(({ message }) => message);
  if (!second) return expect.unreachable();
  await vm.deleteMessages([second]);
  expect(window.env.onMessageDeleted.mock.calls).toEqual([[second, first]]);
});

it('names the last message also when the view has gone to older ones during the deletion', async () => {
  const window = createFakeWindow({ stored: 100 });
  const { vm, shown } = await window.open();
  const last = shown().at(-1)?.message;
  if (!last) return expect.unreachable();
  await vm.requestMessagesAroundMessageSeq(20);
  // The view now shows messages around number 20 and can't tell what comes before number 100. With
  // that one gone from the service's history, 99 has to be reported as the last.
  window.history.pop();
  await vm.deleteMessages([last]);
  await settle();
  expect(window.env.onMessageDeleted).toHaveBeenCalledWith(last, expect.objectContaining({ messageSeq: 99 }));
});

it('forwards messages as they read now, but no card that takes input', async () => {
  const window = createFakeWindow({ stored: 2 });
  window.learnOf(new Channel('bo', 1), {});
  const { vm, shown } = await window.open();
  await window.announceExtras({ message_id_str: 'id2', content_edit: { type: 1, content: 'edited' } });
  const kit = {
    isCardForwardable: vi.fn(() => false),
    // Answers its own arguments, so that the expectation can read what the kit was given.
    create: (type: number, users: unknown, messages: Message[]) => [type, users, messages.map((m) => m.content)],
  };
  const forwarded = vm.buildMergeforwardContent(shown(), kit);
  // Both messages are from the same person, who is therefore named once. The edited text goes into
  // a copy of the message, and the check after this one makes sure that the list keeps the
  // original content.
  expect(forwarded).toMatchObject([2, [{ uid: 'bo', name: 'BO' }], [{ text: 'text 1' }, { text: 'edited' }]]);
  expect(shown()[1]?.content).toMatchObject({ text: 'text 2' });

  window.receive({ payload: { type: 17 } });
  expect(() => vm.buildMergeforwardContent(shown(), kit)).toThrow(InteractiveCardForwardBlockedError);
  expect(kit.isCardForwardable).toHaveBeenCalledWith(expect.any(MessageContent));
});

it('forwards a picture in a history only once its address is known', async () => {
  const window = createFakeWindow();
  const { vm, shown } = await window.open();
  const picture = Object.assign(new UploadContent(), { file: new File([], 'a.png') });
  const kit = { isCardForwardable: () => true, create: () => 'history' };
  await vm.sendMessage(picture);
  expect(() => vm.buildMergeforwardContent(shown(), kit)).toThrow('not uploaded');
  // The list holds this same content object, so giving it an address is enough to let the second
  // attempt through.
  picture.remoteUrl = '/a.png';
  expect(vm.buildMergeforwardContent(shown(), kit)).toBe('history');
});

it('keeps a waiting message that is stored while the first page of a reopened conversation is under way', async () => {
  const window = createFakeWindow({ stored: 2 });
  const before = await window.open();
  const message = await before.say('hi');
  before.close();

  window.holdsPages = true;
  const { seqs } = await window.open();
  // This removes the message from the queue after the view has asked for its page and before the
  // answer. The view must keep it by itself when that page comes in.
  window.socket().acknowledge(message, 3);
  window.heldPages[0]?.answer();
  await settle();
  expect(seqs()).toEqual([1, 2, 3]);
});

it('shows what was forwarded into a closed conversation and is refused or still waiting', async () => {
  const window = createFakeWindow();
  for (const text of ['refused', 'waiting']) await forwardPlainText([window.channel], text, {}, window.env);
  // Only the first of the two is refused. The second gets no answer and stays waiting.
  for (const frame of window.socket().sent.slice(0, 1)) window.socket().acknowledge(frame, 0, 11);

  const { shown } = await window.open();
  // This one is stored without notice, so the message that arrives next has number 2. It must come
  // after the two unsent ones, which were written earlier.
  window.store();
  window.receive();
  expect(shown()).toMatchObject([{ status: 'failed', reasonCode: 11 }, { status: 'waiting' }, { messageSeq: 2 }]);
});
