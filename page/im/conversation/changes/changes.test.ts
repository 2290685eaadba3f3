// @vitest-environment node
import { expect, it, vi } from 'vitest';
import type { WireMessage, WireMessageExtra } from '@/imClient/frames';
import { createFakeWindow, settle } from '../testing/fakeWindow';
import { shownTextOf } from '../testing/mountConversation';

/**
 * Edits aim at id1 unless a test spreads the result and overrides message_id_str. The version, not
 * the order of arrival, decides which edit wins.
 */
const edit = (extra_version: number, content: string) => ({
  message_id_str: 'id1',
  extra_version,
  content_edit: { type: 1, content },
});

it('applies the newest edit to a message and its quotes, and raises the revision of those alone', async () => {
  const window = createFakeWindow({ stored: 2 });
  window.store({ payload: { type: 1, reply: { message_id: 'id1', payload: { type: 1, content: 'text 1' } } } });
  const [edited, other, quoting] = (await window.open()).shown();
  // Each sync holds its turn for 500 ms after it has applied its extras. Moving the clock past
  // that lets the next announcement be fetched at once instead of queueing behind the pause.
  const hear = async (extra: WireMessageExtra) => {
    await window.announceExtras(extra);
    window.clock.advance(500);
  };
  // A read count carries neither an edit nor a revoke, so #noteSaid returns before it reaches the
  // quotes, and the quoting message keeps revision 0.
  await hear({ message_id_str: 'id1', extra_version: 10, readed_count: 1 });
  expect([quoting?.revision, quoting?.content.reply?.content]).toMatchObject([0, { text: 'text 1' }]);

  await hear(edit(12, 'new'));
  // Version 11 is below the held 12, so applyExtras would skip it: the text and the quote both
  // stay at 'new'.
  await hear(edit(11, 'old'));
  expect([shownTextOf(edited), quoting?.content.reply?.content]).toMatchObject(['new', { text: 'new' }]);
  expect([edited, other, quoting].map((message) => Boolean(message?.revision))).toEqual([true, false, true]);
});

it('quotes a message as it is now, however the change was heard, and nothing that was recalled', async () => {
  const window = createFakeWindow({ stored: 3 });
  const quote = (id: string) =>
    window.store({ payload: { type: 1, reply: { message_id: id, payload: { type: 1, content: 'as it was' } } } });
  for (const id of ['id1', 'id2', 'id3']) quote(id);
  window.store({ payload: { type: 1100, content: 'as it was', source_message_id: 'id3' } });
  // Both changes are put into the history before the window opens, so they arrive with the page
  // and go through catchUp, without any command.
  Object.assign(window.history[0] ?? {}, { message_extra: edit(1, 'edited before') });
  Object.assign(window.history[1] ?? {}, { revoke: 1 });
  const { shown } = await window.open();
  const quoted = () => shown().flatMap(({ content: { reply } }) => (reply ? [reply.content?.conversationDigest] : []));
  // The card was stored last and has no reply. Its words sit in its own content, so #quoteAnew
  // decodes that content again instead of replacing a reply.
  const onThreadCard = () => shown().at(-1)?.content.conversationDigest;
  // id1 was edited, id2 recalled and id3 is untouched. The fourth value is the card, which also
  // points at id3.
  expect([...quoted(), onThreadCard()]).toEqual(['edited before', undefined, 'as it was', 'as it was']);
  await window.announceExtras({ ...edit(2, 'edited'), message_id_str: 'id3' });
  expect(onThreadCard()).toBe('edited');
  window.clock.advance(500);

  window.command('messageRevoke', { message_id: 'id3' });
  // The edit has a higher version than the one before, yet it must not bring the words back: once
  // #saidNow holds undefined for an id, #noteSaid ignores whatever follows. A quote then has no
  // content, while the card gets an empty string.
  await window.announceExtras({ ...edit(3, 'late'), message_id_str: 'id3' });
  expect([...quoted(), onThreadCard()]).toEqual(['edited before', undefined, undefined, '']);
});

it('shows the last message in the list of chats as the open chat does, edited before it opened or since', async () => {
  const window = createFakeWindow({ stored: 1 });
  const heard = vi.fn();
  window.im.conversationManager.addConversationListener(heard);
  const shown = () => window.conversation.lastMessage?.remoteExtra.contentEdit;
  Object.assign(window.history[0] ?? {}, { message_extra: edit(1, 'before') });
  await window.open();
  // catchUp hands the extras of the page to the conversation manager, which is how an edit made
  // before opening reaches the last message. The listener count shows one notification for opening
  // and one more for the later edit.
  expect([shown(), heard.mock.calls.length]).toMatchObject([{ text: 'before' }, 1]);
  await window.announceExtras(edit(2, 'since'));
  expect([shown(), heard.mock.calls.length]).toMatchObject([{ text: 'since' }, 2]);
});

it('keeps a message revoked when an extra from before arrives late', async () => {
  const window = createFakeWindow({ stored: 1 });
  const { shown } = await window.open();
  window.command('messageRevoke', { message_id: 'id1' });
  await window.announceExtras(edit(1, 'late'));
  // The late extra replaces the whole remoteExtra and names no revoker, so #setExtra has to carry
  // the revoke and 'bo' over from the extra it replaces.
  expect(shown()).toMatchObject([{ revoke: true, revoker: 'bo' }]);
});

it('asks again for a change that a bad line has kept from it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const window = createFakeWindow({ stored: 1 });
  const { shown } = await window.open();
  // Only the first call is rejected; later ones reach the real method again, so the retry can
  // succeed.
  const sync = vi.spyOn(window.im.chatManager, 'syncMessageExtras').mockRejectedValueOnce(new Error('cut'));
  await window.announceExtras(edit(1, 'new'));
  expect([sync.mock.calls.length, shownTextOf(shown()[0])]).toEqual([1, 'text 1']);
  // No second announcement is sent, so the new text can come only from the repeated pull. settle
  // lets its promises finish once the clock has moved.
  window.clock.advance(1000);
  await settle();
  expect(shownTextOf(shown()[0])).toBe('new');
});

it('asks for many quick edits in a few requests, and misses none', async () => {
  const window = createFakeWindow({ stored: 1 });
  const { shown } = await window.open();
  const sync = vi.spyOn(window.im.chatManager, 'syncMessageExtras');
  for (let version = 1; version <= 20; version++) {
    await window.announceExtras(edit(version, `edit ${version}`));
    window.clock.advance(50);
  }
  // Edit 1 is fetched at 0 ms and starts a 500 ms pause. Edit 11 is announced at 10 × 50 = 500 ms,
  // just as the second request goes out, so that request brings 11. Edits 12 to 20 wait for the
  // third.
  expect([shownTextOf(shown()[0]), sync.mock.calls.length]).toEqual(['edit 11', 2]);
  window.clock.advance(500);
  await settle();
  expect([shownTextOf(shown()[0]), sync.mock.calls.length]).toEqual(['edit 20', 3]);
});

it('takes two pages that a jump asks for at once for as old as the list before', async () => {
  const window = createFakeWindow({ stored: 100 });
  const { vm } = await window.open();
  // Stored without being received, so the open list learns of id101 and its version 9 only through
  // the pages of the jump.
  window.store({ message_extra: { message_id_str: 'id101', extra_version: 9 } });
  await vm.requestMessagesAroundMessageSeq(90);
  const sync = vi.spyOn(window.im.chatManager, 'syncMessageExtras');
  await window.announceExtras();
  // Had the jump raised the held version to 9, changes up to 9 in messages listed earlier would
  // never be asked for. So the sync still starts from 0, though id101 itself shows version 9.
  expect(sync).toHaveBeenCalledWith(window.channel, 0);
  expect(vm.messages.at(-1)?.remoteExtra.extraVersion).toBe(9);
});

it('shows a message as it was edited, also when the socket brings it or its acknowledgement after the edit', async () => {
  const window = createFakeWindow();
  const { shown, say } = await window.open();
  // Neither message is in the list yet. The extras wait in #heard by id until catchUpOn finds
  // them, for id2 once the acknowledgement has given the sent message its id.
  await window.announceExtras(edit(1, 'new'), { ...edit(2, 'mine, too'), message_id_str: 'id2' });
  window.receive();
  window.socket().acknowledge(await say('mine'), 2);
  expect(shown().map(shownTextOf)).toEqual(['new', 'mine, too']);
});

const NOW = 1_700_000_000;
const card = (text: string) => ({
  type: 17,
  card: {
    metadata: { zuno_layout: 'agent_progress_v1' },
    body: [{ type: 'ColumnSet', columns: [{ items: [{ type: 'TextBlock', text }] }] }],
  },
});

// Each row lists what follows the running card, and whether that finishes it. An empty object
// stands for a plain text message with the default fields.
it.each<[string, Partial<WireMessage>[], boolean]>([
  ['a text reply', [{}], true],
  ['a blank reply', [{ payload: { type: 1, content: ' ' } }], false],
  ['a streamed reply', [{ stream_no: 's' }], false],
  ["someone else's reply", [{ from_uid: 'chen' }], false],
  ['a reply and a newer card', [{}, { payload: card('⏳ Next') }], false],
])('finishes a running card three seconds after %s: %j', async (_, following, isFinished) => {
  const window = createFakeWindow();
  const { shown } = await window.open();
  for (const fields of [{ payload: card('⏳ Working') }, ...following]) window.receive(fields);
  // Checking at 2999 ms and again one millisecond later pins the delay to exactly 3000 ms.
  window.clock.advance(2999);
  expect(shown()[0]?.localFallbackApplied).toBe(false);
  window.clock.advance(1);
  expect(shown()[0]?.localFallbackApplied).toBe(isFinished);
});

it('keeps a card finished after an outage, in the next view too, until its agent says more', async () => {
  const window = createFakeWindow();
  const { shown, close } = await window.open();
  for (const fields of [{ payload: card('⏳ Working') }, {}]) window.receive(fields);
  // The reconnect falls between the reply and the end of the delay, so the pending finish has to
  // survive it.
  await window.reconnect();
  window.clock.advance(3000);
  const finished = [shown()[0]?.localFallbackApplied];
  window.clock.advance(5000);
  await window.reconnect();
  finished.push(shown()[0]?.localFallbackApplied);
  close();
  await window.reconnect();
  finished.push((await window.open()).shown()[0]?.localFallbackApplied);

  const content_edit = card('⏳ Still working');
  // The edit is written straight into the stored message and not announced, so the view opened
  // next has to learn from the history that the agent went on.
  Object.assign(window.history[0] ?? {}, { message_extra: { message_id_str: 'id1', extra_version: 1, content_edit } });
  window.clock.advance(5000);
  await window.reconnect();
  finished.push((await window.open()).shown()[0]?.localFallbackApplied);
  expect(finished).toEqual([true, true, true, false]);
});

// The card is sent at NOW - 1 and the reply at NOW. An edit at NOW + 1 is later than the reply, so
// the card is still being worked on; 0 means that it has no edit at all.
it.each([
  ['finishes', 0],
  ['leaves', NOW + 1],
])('%s a card whose agent has replied while nobody followed, last edited at %i', async (_, edited_at) => {
  const window = createFakeWindow();
  const content_edit = card('⏳ Still working');
  const message_extra = edited_at ? { message_id_str: 'id1', extra_version: 1, edited_at, content_edit } : undefined;
  window.store({ timestamp: NOW - 1, payload: card('⏳ Working'), message_extra });
  window.store({ timestamp: NOW });
  const { shown } = await window.open();
  window.clock.advance(3000);
  expect(shown()[0]?.localFallbackApplied).toBe(edited_at === 0);
});

it('leaves a card running that is updated in time', async () => {
  const window = createFakeWindow();
  const { shown } = await window.open();
  for (const fields of [{ payload: card('⏳ Working') }, {}]) window.receive(fields);
  // The clock has not moved since the reply, so the edit lands within the three seconds. Waiting
  // 10 seconds then shows that the finish was called off, not merely postponed a little.
  await window.announceExtras({ message_id_str: 'id1', extra_version: 1, content_edit: card('⏳ Still working') });
  window.clock.advance(10_000);
  expect(shown()[0]?.localFallbackApplied).toBe(false);
});
