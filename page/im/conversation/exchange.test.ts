// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { MessageContent, PlainTextContent, UploadContent } from '@/imClient/contents';
import { Channel } from '@/imClient/records';
import { FakeClock } from '@/imClient/testing/fakeIm';
import { PartType } from '../message/parts';
import { ConversationWrap } from '../model/conversationWrap';
import { MessageReactionService } from '../reactions/messageReactionService';
import type { TestClientOptions } from '../testing/testClient';
import { startLiveWindow } from './testing/liveWindow';
import { type MountedConversation, range, shownTextOf } from './testing/mountConversation';

const { service, as } = serveSampleData();
const DESIGN = new Channel('design', 2);
const [ANN, BO] = [new Channel('ann', 1), new Channel('bo', 1)];
const design = { channel_id: 'design', channel_type: 2 };

/**
 * Options are spread last, so a test can replace the default space.
 */
const start = (uid: string, options?: TestClientOptions) =>
  startLiveWindow(service(), uid, { spaceId: SAMPLE_SPACES.acme, ...options });
/**
 * Takes a function, because the value must be read again at each attempt, every 5 ms for up to 10
 * seconds.
 */
const eventually = <T>(read: () => T) => expect.poll(read, { interval: 5, timeout: 10_000 });
const last = ({ shown }: MountedConversation) => shown().at(-1);
const lastTexts = ({ shown }: MountedConversation, count: number) => shown().slice(-count).map(shownTextOf);

class FileContent extends UploadContent {
  override get contentType(): number {
    return 8;
  }

  /**
   * The payload carries just the URL of the upload; the upload test reads the file back through
   * it.
   */
  override encodeJSON() {
    return { url: this.url };
  }
}

it('shows a text at once as waiting, and then the same bubble as sent', async () => {
  const [mine, theirs] = [await (await start('bo')).open(DESIGN), await (await start('chen')).open(DESIGN, 130)];
  await mine.say('hi');
  // The row object itself is kept and polled below, so the test fails if the acknowledgement puts
  // a new row in its place instead of updating this one.
  const bubble = last(mine);
  expect(bubble).toMatchObject({ status: 'waiting', messageSeq: 0 });
  await eventually(() => bubble).toMatchObject({ status: 'normal', messageSeq: 131 });
  // Searching the whole list by text would also reveal a second row for the same message.
  expect(mine.shown().filter((message) => shownTextOf(message) === 'hi')).toEqual([bubble]);
  await eventually(() => lastTexts(theirs, 1)).toEqual(['hi']);
});

it('delivers what both wrote during an outage, once and in one order', async () => {
  const [ann, bo] = [await start('ann'), await start('bo')];
  const [atAnn, atBo] = [await ann.open(BO), await bo.open(ANN)];
  // Ann is cut off before she writes, so a1 and a2 have to wait while b1 gets its place first.
  // That fixes the order b1, a1, a2 for both sides.
  ann.im.disconnect();
  for (const text of ['a1', 'a2']) await atAnn.say(text);
  await atBo.say('b1');
  // Without this wait Ann could be back before b1 is stored, and the order would be a matter of
  // luck.
  await eventually(() => last(atBo)?.status).toBe('normal');
  await ann.connect();
  for (const side of [atAnn, atBo]) await eventually(() => lastTexts(side, 3)).toEqual(['b1', 'a1', 'a2']);
  expect(atAnn.shown().every(({ status }) => status === 'normal')).toBe(true);
  expect(last(atBo)?.content.contentObj?.space_id).toBe(SAMPLE_SPACES.acme);
});

it('keeps a message that a muted group refused through a reconnection, and resends it once', async () => {
  const [owner, chen] = [await as('ann'), await start('chen')];
  await owner.put('groups/design', { forbidden: 1 });
  const chat = await chen.open(DESIGN, 130);
  const refused = await chat.say('may I?');
  await eventually(() => last(chat)).toMatchObject({ status: 'failed', reasonCode: 11 });
  // Kept to notice when the reconnection has rebuilt the rows. Without waiting for a different
  // object, the next check could pass on the old row and prove nothing.
  const before = last(chat);
  chen.im.disconnect();
  await chen.connect();
  await eventually(() => last(chat) === before).toBe(false);
  expect(last(chat)).toMatchObject({ status: 'failed', reasonCode: 11 });

  await owner.put('groups/design', { forbidden: 0 });
  await chat.vm.resendMessage(refused);
  // The filter looks at the whole list, so a failed row left beside the resent one would make two
  // entries and fail the match.
  await eventually(() => chat.shown().filter((m) => shownTextOf(m) === 'may I?')).toMatchObject([{ status: 'normal' }]);
});

it('shows what was written between the removal of a member and his return', async () => {
  const [owner, chen] = [await as('ann'), await start('chen')];
  const chat = await chen.open(DESIGN, 130);
  await owner.delete('groups/design/members', { members: ['chen'] });
  await service().message({ from: 'bo', ...design, payload: { type: 1, content: 'while he was away' } });
  await owner.post('groups/design/members', { members: ['chen'] });
  // An empty string is a row in which no text is shown. One lies on either side of the message
  // that was written while chen was out of the group.
  await eventually(() => lastTexts(chat, 3)).toEqual(['', 'while he was away', '']);
});

it('still reaches the first message after the IM server was restarted', async () => {
  const ann = await start('ann');
  const { vm, seqs } = await ann.open(DESIGN, 130);
  const scrollToTop = async () => {
    // Pulls older pages until the view says it has reached the start; then 1 to 130 must be there
    // without a gap or a repetition.
    while (!vm.pulldownFinished) await vm.pulldownMessages();
    expect(seqs()).toEqual(range(1, 130));
  };
  await scrollToTop();
  await service().im('stop');
  // The client must have noticed the break before the server returns, or the test might go on
  // without a reconnection having taken place.
  await eventually(() => ann.im.connectManager.status).toBe('disconnected');
  await service().im('start');
  await ann.connect();
  // The view is back to its newest rows, so `pulldownFinished` must be false again. Were it still
  // true, the second scroll would load nothing and find 91 to 130 instead of 1 to 130.
  await eventually(seqs).toEqual(range(91, 130));
  await scrollToTop();
});

it('carries a mention to a clickable name and to the row of the one mentioned', async () => {
  const [mine, liming] = [await (await start('bo')).open(DESIGN), await start('liming')];
  const mention = { uids: ['liming'], entities: [{ uid: 'liming', offset: 0, length: 8 }] };
  await mine.vm.sendMessage(Object.assign(new PlainTextContent('@Li Ming hello'), { mention }));
  // Throws while there is no row yet, which the poll takes as a reason to try again.
  const row = () => liming.im.conversationManager.findConversation(DESIGN) ?? expect.unreachable();
  await eventually(() => new ConversationWrap(row(), liming).isMentionMe).toBe(true);

  const received = last(await liming.open(DESIGN, 131));
  expect(received?.content.contentObj?.mention).toMatchObject(mention);
  expect(received?.parts[0]).toEqual({ type: PartType.mention, text: '@Li Ming', data: { uid: 'liming' } });
});

it('sends a file after its failed upload was retried', async () => {
  const [ann, bo] = [await start('ann'), await start('bo')];
  const [atAnn, atBo] = [await ann.open(BO), await bo.open(ANN)];
  // Just the first request for credentials fails, so the retry gets through.
  await service().fault({ path: 'file/upload/credentials', status: 500, times: 1 });
  const file = new File(['the plan'], 'plan.txt', { type: 'text/plain' });
  const { clientMsgNo } = await atAnn.vm.sendMessage(Object.assign(new FileContent(), { file, extension: 'txt' }));
  await eventually(() => last(atAnn)?.status).toBe('failed');
  // The page is read anew while the message is failed, so the retry must still find its way to the
  // right row, by the client message number.
  await atAnn.vm.syncMessages();
  void ann.im.taskManager.taskMap.get(clientMsgNo)?.restart();

  for (const side of [atAnn, atBo]) await eventually(() => last(side)).toMatchObject({ clientMsgNo, status: 'normal' });
  // Fetching the received URL proves that the bytes were uploaded, not merely that a message
  // arrived.
  expect(await (await fetch(String(last(atBo)?.content.contentObj?.url))).text()).toBe('the plan');
});

it.each(['online', 'offline'])('brings an edit, a reaction and a revoke to a reader who is %s', async (state) => {
  const [ann, bo] = [await start('ann'), await start('bo')];
  const [atAnn, atBo] = [await ann.open(BO), await bo.open(ANN)];
  const [typo, oops] = [await atAnn.say('teh'), await atAnn.say('oops')];
  // Both texts must have arrived first: the edit below addresses its message by id and sequence
  // number, and a waiting message still has the number 0.
  await eventually(() => [oops.status, ...lastTexts(atBo, 2)]).toEqual(['normal', 'teh', 'oops']);
  // Cut off before the three changes and reconnected after them, the reader has to catch up on
  // them instead of getting them live.
  if (state === 'offline') bo.im.disconnect();

  const { messageID: messageId, messageSeq } = typo;
  await atAnn.vm.editMessage(messageId, messageSeq, 'bo', 1, JSON.stringify({ type: 1, content: 'the' }));
  await new MessageReactionService(ann.api).toggle({ messageId, channelId: 'bo', channelType: 1, emoji: '👍' });
  await atAnn.vm.revokeMessage(oops);
  if (state === 'offline') await bo.connect();

  for (const side of [atAnn, atBo]) {
    // A revoked message keeps its row and is marked, so the last two rows are still the same two
    // messages.
    await eventually(() => side.shown().slice(-2)).toMatchObject([
      { parts: [{ text: 'the' }], message: { zunoReactions: [{ uid: 'ann', emoji: '👍' }] } },
      { revoke: true, revoker: 'ann' },
    ]);
  }
});

it('keeps the unread count in step in three windows and on the service', async () => {
  const reader = await start('ann');
  // Three windows of one user: the first two open the chat, the third has just its list of
  // conversations.
  const [behind, listOnly] = [await start('ann', { windowOf: reader }), await start('ann', { windowOf: reader })];
  const [reading, unwatched] = [await reader.open(DESIGN), await behind.open(DESIGN)];
  const badges = () => [reader, behind, listOnly].map((window) => window.badge(DESIGN));
  const onService = async () => (await (await as('ann')).conversation('design'))?.unread;
  const write = () => service().message({ from: 'bo', ...design, payload: { type: 1, content: 'more' } });
  // Of 130 messages 30 are unread, so the view opens at message 100 with no offset, written
  // "100+0".
  expect([badges(), reading.list.moves]).toEqual([[30, 30, 30], ['100+0']]);

  await reading.vm.markVisibleAsRead();
  // How far the screen reaches depends on the list's geometry, so the rest is computed: a screen
  // that ends at 110 would leave 20.
  const left = 130 - reading.vm.browseToMessageSeq;
  expect(left).toBeLessThan(30);
  await eventually(badges).toEqual([left, left, left]);
  reading.vm.markUnread();
  // This equals the reader's own position, so the view in the second window has taken it over
  // without anyone reading there.
  await eventually(() => unwatched.vm.browseToMessageSeq).toBe(130 - left);
  await write();
  await eventually(badges).toEqual([left + 1, left + 1, left + 1]);

  await reading.vm.onDownArrow();
  // The arrow starts a load. Marking what is visible before it ends would count the rows of the
  // old position.
  await vi.waitUntil(() => !reading.vm.loading);
  await reading.vm.markVisibleAsRead();
  // The newest message is now 131, the 130 stored ones and the one written above.
  await eventually(() => [...badges(), unwatched.vm.browseToMessageSeq]).toEqual([0, 0, 0, 131]);
  expect(await onService()).toBe(0);
  await write();
  await eventually(badges).toEqual([1, 1, 1]);
  expect(await onService()).toBe(1);
});

it("finishes a progress card that its agent left running, until the agent's next word", async () => {
  // The wait for the fallback runs on this clock, so the test needs no real seconds.
  const clock = new FakeClock();
  const ann = await start('ann', { clock });
  ann.im.registerMessageContent(17, () => new MessageContent());
  const { vm } = await ann.open(DESIGN, 130);
  const items = [{ type: 'TextBlock', text: '⏳ Searching' }];
  const card = { metadata: { zuno_layout: 'agent_progress_v1' }, body: [{ type: 'ColumnSet', columns: [{ items }] }] };
  const { message_id } = await service().message({ from: 'bo', ...design, payload: { type: 17, card } });
  await service().message({ from: 'bo', ...design, payload: { type: 1, content: 'Found it.' } });
  // The reply's arrival starts the timer, so advancing the clock before it is here would finish
  // nothing. The reply counts because it is plain text from the card's own sender and comes after
  // the card, 132 after 131.
  await eventually(() => vm.lastMessage?.messageSeq).toBe(132);
  // Exactly the three idle seconds that the fallback waits for.
  clock.advance(3000);
  expect(vm.findMessageWithMessageID(message_id)?.localFallbackApplied).toBe(true);

  // The card is sent back unchanged, with its running header. The edit alone lifts the finish: it
  // was recorded for edit 0, and the card now stands at the version of this edit.
  await (await as('bo')).post('message/edit', { ...design, message_id, content_edit: { type: 17, card } });
  await eventually(() => vm.findMessageWithMessageID(message_id)?.localFallbackApplied).toBe(false);
});
