// @vitest-environment node
import { expect, it, vi } from 'vitest';
import type { WireMessage } from '@/imClient/frames';
import { Channel } from '@/imClient/records';
import { wireMessage } from '@/imClient/testing/fakeIm';
import { MessageWrap } from '../../message/messageWrap';
import { createSummaryTipPayload } from '../../services/messageClasses';
import type { ConversationVM } from '../ConversationVM';
import { foldSessionPreviewOf } from '../foldSessionPreview';
import { createFakeWindow, settle } from '../testing/fakeWindow';
import { shownTextOf } from '../testing/mountConversation';
import { createRandom, SEED } from '../testing/seededRandom';
import { foldSessionMessageElementId, getFoldSessionSummaryState, isFoldSessionSummaryMessage } from './foldSession';
import { Layout } from './layout';
import type { RenderItem } from './renderItems';

/**
 * In seconds, like message timestamps, while the clock counts milliseconds. The ages of sessions
 * are reckoned from here: a message stamped `NOW - 100` starts out 100 seconds old.
 */
const NOW = 1_700_000_000;
/**
 * Local midnight, because `isSameDay` compares local dates: a second below 0 falls on the day
 * before in whatever time zone the tests run. Months count from 0, so 10 is November.
 */
const MIDNIGHT = new Date(2023, 10, 10).getTime() / 1000;
const MARKERS: Record<number, string> = { [-1]: 'day', [-2]: 'typing', [-3]: 'split' };
const BOT = new Channel('bot', 1);

/**
 * A marker goes by its negative content type, any other row by its sequence number. That is 0
 * until the server has accepted the message, which reads as 'unsent'.
 */
const nameOf = (row: MessageWrap) => MARKERS[row.contentType] ?? (row.messageSeq || 'unsent');
/**
 * A session's array turns into text with commas, so one that holds messages 1 and 2 reads `[1,2]`,
 * while a lone row reads `1`.
 */
const sketch = (items: readonly RenderItem[]) =>
  items.map((item) => (item.type === 'message' ? nameOf(item.message) : `[${item.session.messages.map(nameOf)}]`));
const drawn = (vm: ConversationVM) => sketch(vm.renderItems).join(' ');

const bot = (second: number, payload = { type: 1 }) => ({ from_uid: 'bot', timestamp: MIDNIGHT + second, payload });
const notice = (second: number, content = 'Bo joined') => ({
  timestamp: MIDNIGHT + second,
  payload: { type: 1002, content },
});
/**
 * `noticeTextOf` adds `invite_no` to the words, so two requests that read the same are repeats
 * only if they carry the same number.
 */
const request = (invite_no: string) => ({ payload: { type: 1009, content: 'Bo asks to join', invite_no } });
const tip = { payload: { type: 2000, ...createSummaryTipPayload('bo', 'Bo') } };
const inSpace = (space_id?: string) => ({ timestamp: MIDNIGHT, payload: { type: 1, space_id } });

// The numbers sit on the limits. Bot messages at 0 and 119 are 119 seconds apart and fold; the one
// at 239 comes 120 seconds later and starts a new run. A notice is compared with the last one that
// was kept, not with a dropped one: 299 is dropped against 0, and 300 shows because 300 - 0 is no
// longer below 300.
it.each<[string, Partial<WireMessage>[], string, Channel?]>([
  ['bot messages less than two minutes apart fold', [bot(0), bot(119), bot(239)], 'day [1,2] 3'],
  [
    'nothing but text is folded away',
    [2, 1, 4, 1, 11, 1, 1].map((type, at) => bot(at, { type })),
    'day 1 2 3 4 5 [6,7]',
  ],
  ['a new day ends a run', [bot(-2), bot(-1), bot(0), bot(1)], 'day [1,2] day [3,4]'],
  ['a message found revoked ends a run', [bot(0), { ...bot(1), revoke: 1 }, bot(2)], 'day 1 2 3'],
  ['a person chat never folds', [bot(0), bot(1)], 'day 1 2', BOT],
  ['a notice repeated within five minutes shows once', [notice(0), notice(299), notice(300)], 'day 1 3'],
  ['a notice is no repeat once another has come', [notice(0), notice(1, 'Bo left'), notice(2), notice(3)], 'day 1 2 3'],
  ['summary tips all show', [tip, tip], 'day 1 2'],
  ['each request to join shows once', [request('a'), request('b'), request('b')], 'day 1 2'],
  ['one client message number shows once', [{ client_msg_no: 'x' }, { client_msg_no: 'x' }], 'day 1'],
  ['deleted messages and call data stay out', [{ is_deleted: 1 }, { payload: { type: 9994 } }, {}], 'day 3'],
  ['other spaces stay out', [inSpace('here'), inSpace('there'), inSpace()], 'day 1 3', new Channel('bo', 1)],
  ['a system bot must name the space', [inSpace('here'), inSpace()], 'day 1', new Channel('botfather', 1)],
])('%s', async (_, messages, expected, channel) => {
  const window = createFakeWindow({ channel, spaceId: 'here' });
  // The sender has to be known as a bot before the chat opens, so that the first layout already
  // folds.
  window.learnOf(BOT, { robot: 1 });
  for (const fields of messages) window.store(fields);
  expect(drawn((await window.open()).vm)).toBe(expected);
});

// With one message unread, the split belongs after message 2. Between 2 and 3 the day changes too,
// and `DisplayList` puts the split before the day marker; `pop` relies on that order when it takes
// them off again.
it('marks both the first unread message and its new day, wherever the list opens or goes', async () => {
  const window = createFakeWindow();
  for (const second of [-2, -1, 1]) window.store({ timestamp: MIDNIGHT + second });
  window.syncConversation(1);
  const { vm } = await window.open(1);
  expect(drawn(vm)).toBe('day 1 2 split day 3');
  // The last message that was read doesn't have to show.
  Object.assign(window.history[1] ?? {}, { is_deleted: 1 });
  // Message 2 is now left out, so the split is decided between its shown neighbours: 1 counts as
  // read and 3 doesn't, which is enough to place it.
  await vm.requestMessagesAroundMessageSeq(1).then(settle);
  expect(drawn(vm)).toBe('day 1 split day 3');
  // With nothing unread there is no message to split after, and only the day markers remain.
  window.syncConversation(0);
  expect(drawn((await window.open(1)).vm)).toBe('day 1 day 3');
});

it('follows a session of bot replies from its forming to its end', async () => {
  const window = createFakeWindow();
  const previews = foldSessionPreviewOf(window.im);
  const { vm } = await window.open();
  window.learnOf(BOT, { robot: 1 });
  // At 100 seconds old the messages are within the 120 that keep a session active. The second one
  // forms the session while the view is open, which is what lets it play its animation.
  for (const _ of [1, 2]) window.receive({ from_uid: 'bot', timestamp: NOW - 100 });
  const session = vm.findFoldSessionByMessageSeq(1);
  if (!session) return expect.unreachable();
  expect(session).toMatchObject({ anchorId: 'fold-session-1', isActive: true, shouldAppear: true, showSummary: false });
  expect(previews.get('2@g1')).toMatchObject({ participants: [{ name: 'BOT' }], count: 2 });
  expect(isFoldSessionSummaryMessage(session, 2)).toBe(true);
  expect(foldSessionMessageElementId(session.lastMessage)).toBe('fold-session-message-no2');

  vm.clearFoldSessionAnimation(session.sessionId);
  vm.toggleFoldSession(session.sessionId);
  await vm.syncMessages();
  // The session is noted before the message is marked as revoked, so message 2 goes on counting as
  // a bot message and the run holds. The third reply then joins the same session object.
  window.command('messageRevoke', { message_id: 'id2' });
  window.receive({ from_uid: 'bot', timestamp: NOW - 100 });
  // As the one typing is a bot and a session is active, the typing row goes into the session
  // instead of becoming an item of its own. That is why the sketch shows no 'typing', and why the
  // summary has no id while it lasts.
  window.env.typing.addTyping(window.channel, 'bot', 'Bot');
  expect(drawn(vm)).toBe('day [1,2,3]');
  expect(session).toMatchObject({ isExpanded: true, shouldAppear: false, count: 3 });
  expect(getFoldSessionSummaryState(session)).toMatchObject({ summaryId: undefined, summaryMessage: session.typing });

  const redrawList = vi.fn();
  // The newest reply was 100 seconds old, which leaves 20. One millisecond before that its age
  // still rounds down to 119, below the limit of 120.
  window.clock.advance(19_999);
  // Added only now, so that the calls counted below are those made when the session expires.
  window.im.conversationManager.addConversationListener(redrawList);
  expect(session).toMatchObject({ isActive: true, typing: undefined });
  window.clock.advance(1);
  expect([session.isActive, previews.size, redrawList.mock.calls.length]).toEqual([false, 0, 1]);

  window.receive();
  // `has` is handed over without its object, so it must work without `this`; the method of a plain
  // `Set` would throw here.
  expect(['no3', 'no4'].map(vm.afterFoldSessionClientMsgNos.has)).toEqual([false, true]);
  // The reload brings new row objects, and the note about the revoked message was tied to the old
  // one. Message 2 therefore breaks the run, and 1 and 3 stand alone.
  await window.reconnect();
  expect(drawn(vm)).toBe('day 1 2 3 4');
});

it('folds without animation once a sender is known as a bot, and ends the preview with the view', async () => {
  const window = createFakeWindow();
  for (const _ of [1, 2]) window.store({ from_uid: 'bot' });
  // The answer comes only when somebody asks, so the rows are laid out before the sender is known
  // as a bot. The rebuild that follows doesn't animate.
  window.im.config.provider.channelInfoCallback = async (channel) => ({ channel, title: '', orgData: { robot: 1 } });
  const { vm, close } = await window.open();
  expect(vm.findFoldSessionByMessageSeq(2)).toMatchObject({ isActive: true, shouldAppear: false });
  close();
  expect(foldSessionPreviewOf(window.im).size).toBe(0);
});

it.each(['is opened', 'is opened again', 'learns only then who is a bot'])(
  'shows a found reply among folded ones when its chat %s, also once older ones join them or the line was broken',
  async (way) => {
    const window = createFakeWindow();
    for (let seq = 1; seq <= 120; seq++) window.store({ from_uid: 'bot' });
    window.syncConversation(0);
    if (way !== 'learns only then who is a bot') window.learnOf(BOT, { robot: 1 });
    if (way === 'is opened again') (await window.open(60)).close();
    // With the pages held back, the second opening can show only what the conversation kept from
    // the first.
    window.holdsPages = way === 'is opened again';
    const { vm } = await window.open(60);
    // This is news only in the third case. In the others the sender already counts as a bot, and
    // `recheckSender` returns without a rebuild.
    window.learnOf(BOT, { robot: 1 });
    const sessionNow = () => vm.findFoldSessionByMessageSeq(60);
    const found = vm.findMessageWithMessageSeq(60);
    expect([found?.locateRemind, sessionNow()?.isExpanded]).toEqual([true, true]);

    window.holdsPages = false;
    for (const page of window.heldPages) page.answer();
    await settle();
    // Without the mark, `Layout` has no reason of its own to unfold a newly formed session, so the
    // checks below show that the expansion itself is carried over.
    if (found) found.locateRemind = false;
    const sessions = [sessionNow()];
    await vm.pulldownMessages();
    sessions.push(sessionNow());
    vm.showScrollToBottomBtn = true;
    await window.reconnect();
    sessions.push(sessionNow());
    // Three different objects prove that the session was replaced both times; otherwise its being
    // expanded would say nothing about carrying that over.
    expect([new Set(sessions).size, sessions.every((session) => session?.isExpanded)]).toEqual([3, true]);
  },
);

// Message 2 is the last of its session and so already visible as the summary. `unfoldFor` opens a
// session only for a message that the summary doesn't show.
it('leaves a session folded whose shown reply is the one that was found', async () => {
  const window = createFakeWindow();
  window.learnOf(BOT, { robot: 1 });
  for (const _ of [1, 2]) window.store({ from_uid: 'bot' });
  const { vm } = await window.open(2);
  expect([vm.findMessageWithMessageSeq(2)?.locateRemind, vm.findFoldSessionByMessageSeq(2)?.isExpanded]).toEqual([
    true,
    false,
  ]);
});

it('keeps the typing row last, and leaves the list alone while older messages are being read', async () => {
  const window = createFakeWindow({ stored: 1 });
  window.env.typing.addTyping(window.channel, 'bo', 'Bo');
  for (const _ of ['first', 'again']) {
    const { vm, close } = await window.open();
    expect(drawn(vm)).toBe('day 1 typing');
    close();
    // From the second opening on no page arrives, so the typing row has to come back on the kept
    // rows; `stop` took it away when the view closed.
    window.holdsPages = true;
  }
  const { vm, say } = await window.open();
  await say('hi');
  expect(drawn(vm)).toBe('day 1 unsent typing');
  // While this is set, a change in typing is not drawn. Clearing it catches up at once, with
  // nothing awaited in between.
  vm.showScrollToBottomBtn = true;
  window.env.typing.removeTyping(window.channel);
  expect(drawn(vm)).toBe('day 1 unsent typing');
  vm.showScrollToBottomBtn = false;
  expect(drawn(vm)).toBe('day 1 unsent');
});

it('keeps what has failed behind all that was written with it, also in the next view', async () => {
  const window = createFakeWindow({ stored: 1 });
  const { vm, say, close } = await window.open();
  const [refused, ...others] = [await say('refused'), await say('second'), await say('third')];
  // Sequence number 0 with a reason code other than 1 stands for a refusal, so the message keeps
  // no place of its own in the channel's order.
  window.socket().acknowledge(refused, 0, 11);
  for (const message of others) {
    // The stored copy has the client message number of the sent one, by which the two are known as
    // one message and show as one row.
    const { message_seq } = window.store({ from_uid: 'ann', client_msg_no: message.clientMsgNo });
    window.socket().acknowledge(message, message_seq);
  }
  expect(drawn(vm)).toBe('day 1 2 3 unsent');
  close();
  await window.reconnect();
  expect(drawn((await window.open()).vm)).toBe('day 1 2 3 unsent');
});

it('keeps what has failed in a closed chat where it first shows', async () => {
  const window = createFakeWindow({ stored: 1 });
  const { say, close } = await window.open();
  const refused = await say('refused');
  close();
  await window.reconnect();
  // The refusal comes while no view is open. The message first shows behind 1, and what arrives
  // later goes after it, also once the page is loaded again.
  window.socket().acknowledge(refused, 0, 11);
  const { vm } = await window.open();
  window.receive();
  await window.reconnect();
  expect(drawn(vm)).toBe('day 1 unsent 2');
});

it('masks words that came in after the page, and sends what was written', async () => {
  const window = createFakeWindow();
  const reply = { message_id: 'old', payload: { type: 1, content: 'abc, quoted' } };
  window.store({ payload: { type: 1, content: 'xabcx', reply } });
  const { shown, say } = await window.open();
  expect(shown().map(shownTextOf)).toEqual(['xabcx']);
  await window.prohibit('abc');
  window.syncConversation(0);
  expect(shown().map(shownTextOf)).toEqual(['x***x']);
  expect(shown()[0]?.content.reply?.content?.conversationDigest).toBe('***, quoted');
  await say('my abc');
  expect(shown().map(shownTextOf)).toEqual(['x***x', 'my ***']);
  // Masking touches what is shown; the frame that went out still has the words as they were typed.
  expect(window.socket().sent[0]?.payload.content).toBe('my abc');
  const content_edit = { type: 1, content: 'new abc' };
  await window.announceExtras({ message_id_str: 'id1', extra_version: 1, content_edit });
  expect(shownTextOf(shown()[0])).toBe('new ***');
});

it('joins the chunks of a stream into one message: repeated, out of order, pending, or ahead of a page', async () => {
  const window = createFakeWindow({ stored: 100 });
  // The chunks share a sequence number and `stream_no`, but each has its own client message
  // number, so that number can't be what joins them.
  const chunk = (stream_seq: number, content: string, fields: Partial<WireMessage> = {}) =>
    wireMessage({
      ...{ message_seq: 101, client_msg_no: `c${stream_seq}`, stream_no: 's', stream_flag: 1, stream_seq },
      ...{ payload: { type: 1, content }, ...fields },
    });
  const { vm, seqs } = await window.open(70);
  for (const frame of [chunk(1, 'a'), chunk(3, 'c'), chunk(2, 'b')]) window.socket().deliver(frame);
  // The stored message already contains chunks 1 and 2. When its page arrives, only chunk 3 may
  // still be added to 'ab'.
  window.store(chunk(2, 'ab', { client_msg_no: 'c1' }));
  await vm.pullupMessages();
  // Chunk 3 comes again under another id: its text must not be added twice, yet its flag still
  // ends the stream. The next chunk names the same stream but has another sender, so it stays a
  // message of its own.
  window.socket().deliver(chunk(3, 'c', { message_idstr: 'again', stream_flag: 2 }));
  window.receive(chunk(4, ' forged', { message_seq: 102, message_idstr: 'id102', from_uid: 'eve' }));

  expect(seqs().slice(-3)).toEqual([100, 101, 102]);
  const answer = vm.findMessageByStreamNo('s');
  expect([shownTextOf(answer), answer?.isStreaming]).toEqual(['abc', false]);
});

it('lets no further chunk bring back a streamed message that the user has deleted', async () => {
  const window = createFakeWindow({ stored: 1 });
  const { vm, seqs } = await window.open();
  const chunk = (stream_seq: number) => ({
    message_seq: 2,
    client_msg_no: `c${stream_seq}`,
    stream_no: 's',
    stream_seq,
  });
  window.socket().deliver(chunk(1));
  await vm.deleteMessages(vm.messagesOfOrigin.slice(1).map(({ message }) => message));
  window.socket().deliver(chunk(2));
  expect(seqs()).toEqual([1]);
});

it('selects only what can be selected, in the order shown', async () => {
  const window = createFakeWindow({ stored: 3 });
  const { vm } = await window.open();
  // Checked from last to first, and with the day marker among them, to show that neither the order
  // of checking nor an unselectable row affects the result.
  for (const row of vm.messages.toReversed()) vm.checkedMessage(row, true);
  window.command('messageRevoke', { message_id: 'id2' });
  expect(vm.getCheckedMessages().map(nameOf)).toEqual([1, 3]);
  const before = vm.getCheckedMessages();
  await window.reconnect();
  expect(vm.getCheckedMessages().map(nameOf)).toEqual([1, 3]);
  // The rows are new objects after the reload, so the check marks must have been carried over to
  // them.
  expect(vm.getCheckedMessages().map((row) => [row.checked, before.includes(row)])).toEqual([
    [true, false],
    [true, false],
  ]);
  vm.unCheckAllMessages();
  expect(vm.messages.filter(({ checked }) => checked)).toEqual([]);
});

it('looks at a handful of the loaded messages for a new one, an acknowledgement, an extra or a page', async () => {
  const window = createFakeWindow({ stored: 6000 });
  window.env.pageSize = 2000;
  const { vm, say } = await window.open();
  const lookedAt = new Set<MessageWrap>();
  for (const wrap of vm.messagesOfOrigin) {
    const { message } = wrap;
    // `add` returns the set, which is truthy, so the getter notes the row and still answers the
    // message. Only the rows loaded so far are watched; 4100 and 4200 are among them.
    Object.defineProperty(wrap, 'message', { get: () => lookedAt.add(wrap) && message });
  }
  window.receive();
  window.socket().acknowledge(await say('mine'), 6002);
  window.command('messageRevoke', { message_id: 'id4100' });
  await window.announceExtras({ message_id_str: 'id4200', extra_version: 1 });
  await vm.pulldownMessages();
  await vm.markVisibleAsRead();
  expect(lookedAt.size).toBeLessThan(40);
  // The first page of 2000, one received, one sent and an older page of 2000.
  expect(vm.messagesOfOrigin).toHaveLength(4002);
});

it(`draws after any sequence of changes what a full rebuild would (seed ${SEED})`, async () => {
  const random = createRandom(SEED);
  for (let round = 0; round < 12; round++) {
    // Every fourth round is a person chat, where nothing folds; the others are groups.
    const window = createFakeWindow({ channel: new Channel('g1', round % 4 === 0 ? 1 : 2), spaceId: 'here' });
    const { env, channel } = window;
    window.learnOf(BOT, { robot: 1 });
    let timestamp = NOW - 900_000;
    const someMessage = (): Partial<WireMessage> => {
      // Steps of 1 and 100 seconds stay within a run and 150 ends it; 30,000, over eight hours,
      // soon brings a new day, and -50 lets a timestamp run backwards.
      timestamp += random.pick([1, 1, 1, 1, 100, 100, 150, -50, 30_000]) ?? 0;
      const notices = [notice(0).payload, notice(0, 'Bo left').payload];
      const payloads = [...Array(5).fill({ type: 1 }), { type: 2 }, inSpace('there').payload, ...notices];
      return { timestamp, from_uid: random.pick(['bot', 'bot', 'bot', 'bo']), payload: random.pick(payloads) };
    };
    for (let count = 0; count < 150; count++) window.store(someMessage());
    window.syncConversation(random.below(90));
    // Small pages make the list grow at both edges many times in a round.
    env.pageSize = 7;
    const { vm, say, close } = await window.open();
    const splitAfterSeq = vm.initLocateMessageSeq;
    const acknowledge = (reasonCode: number) => {
      // Only messages still waiting for their answer qualify. There may be none, and then the step
      // does nothing.
      const unsent = random.pick(
        window.socket().sent.filter((m) => window.im.chatManager.sendingClientSeqs.has(m.clientSeq)),
      );
      if (!unsent) return;
      const stored = reasonCode === 1 && window.store({ from_uid: 'ann', client_msg_no: unsent.clientMsgNo });
      window.socket().acknowledge(unsent, stored ? stored.message_seq : 0, reasonCode);
    };
    const steps: [number, () => unknown][] = [
      [6, () => window.receive(someMessage())],
      [3, () => say('mine')],
      [2, () => acknowledge(1)],
      [1, () => acknowledge(11)],
      [4, () => vm.pulldownMessages()],
      [4, () => vm.pullupMessages()],
      [2, () => vm.deleteMessagesFromLocal([random.pick(vm.messagesOfOrigin)?.message ?? []].flat())],
      [1, () => window.learnOf(new Channel('bo', 1), { robot: random.below(2) })],
      [1, () => random.chance(0.2) && vm.requestMessagesAroundMessageSeq(1 + random.below(150))],
    ];

    for (let step = 0; step < 150; step++) {
      await random.weighted(steps)?.();
      await settle();
      // New wrappers around the same messages: a layout writes the neighbour links into its rows,
      // so sharing them would overwrite the links that are to be compared.
      const copies = vm.messagesOfOrigin.map(({ message }) => new MessageWrap(message, env));
      const host = { channel, env, conversation: () => undefined, isOpen: () => true, notify: () => {} };
      const rebuilt = new Layout(host, { loadedMessages: () => copies, reachesEnd: () => !vm.pullupHasMore });
      // The split has to be set before `rebuild`, which reads it when it creates the display.
      Object.assign(rebuilt, { splitAfterSeq }).rebuild();
      // Compares the links in both directions, since a stale neighbour wouldn't show in the
      // sketch.
      const linked = (rows: readonly MessageWrap[]) =>
        rows.map((row) => `${row.preMessage?.clientMsgNo} ${row.clientMsgNo} ${row.nextMessage?.clientMsgNo}`).join();
      expect(drawn(vm)).toBe(sketch(rebuilt.items).join(' '));
      expect(linked(vm.messages)).toBe(linked(rebuilt.rows));
      // Unsent messages have the number 0 and are left out; the rest must be ascending and without
      // duplicates.
      const seqs = copies.flatMap(({ messageSeq }) => messageSeq || []);
      expect(seqs).toEqual([...new Set(seqs)].sort((a, b) => a - b));
    }
    close();
  }
});
