// @vitest-environment node
import { expect, it } from 'vitest';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, type MessageStatus } from '@/imClient/records';
import { createTestScope } from '../testing/testScope';
import { isNonTerminalProgressCard } from './changes/progressCard';
import { compareMessages } from './list/messageOrder';
import { locatedPageStart, openingPosition } from './paging/pageRules';
import {
  getPulldownRestoredScrollTop,
  getRestoredAnchorScrollTop,
  getScrollAnchorOffsetY,
  shouldPulldownOnWheel,
  shouldShowScrollToBottom,
  TOP_HISTORY_TRIGGER_OFFSET,
} from './scrollMath';
import { buildSendIntent } from './sending/sendIntent';
import { shouldKeepSendingMessage } from './sending/sendQueue';

// A sequence beats even a huge order. An order of 50,001 belongs between sequences 5 and 6, and
// clientMsgNo decides between equal orders. NaN must still lead to a fixed place, ahead of
// timestamp 7, where clientSeq breaks the tie.
it('sorts by sequence, then an unsent message by its order, then one without either by its time', () => {
  const none = { messageSeq: 0, order: 0, timestamp: 0, clientSeq: 0, clientMsgNo: '' };
  const sorted = [
    { ...none, messageSeq: 5, order: 99e9 },
    { ...none, order: 50_001, clientMsgNo: 'a' },
    { ...none, order: 50_001, clientMsgNo: 'b' },
    { ...none, messageSeq: 6 },
    { ...none, order: Number.NaN, timestamp: Number.NaN },
    { ...none, timestamp: 7, clientSeq: 1 },
    { ...none, timestamp: 7, clientSeq: 2 },
  ];
  // Sorting starts from the exact reverse, on a copy, so the expected order stays untouched.
  expect(sorted.toReversed().sort(compareMessages)).toEqual(sorted);
});

// With unread messages, a saved place counts only before the last read one: 40 keeps its offset,
// while 95 itself opens at offset 0. With nothing unread, 99 is used as saved, and an offset that
// is NaN becomes 0. An offset without a message is dropped.
it.each([
  [{ keepMessageSeq: 40, keepOffsetY: 12 }, 5, 40, 12],
  [{ keepMessageSeq: 95, keepOffsetY: 12 }, 5, 95, 0],
  [{}, 5, 95, 0],
  [{ keepMessageSeq: 99, keepOffsetY: Number.NaN }, 0, 99, 0],
  [{ keepOffsetY: 12 }, 0, 0, 0],
])('left at %j with %i unread and 95 read, opens at %i + %i', (saved, unread, messageSeq, offsetY) => {
  expect(openingPosition(saved, unread, 95)).toEqual({ messageSeq, offsetY });
});

// The newest 30 of 130 are 101 to 130, so 101 needs no start of its own, while 100 gives 100 - 5 =
// 95. For 3 the start stops at 0. With a last sequence of 0 the page size is the limit: 31 gives
// 26, and 30 gives none.
it.each([
  [100, 130, 95],
  [101, 130, undefined],
  [3, 130, 0],
  [0, 130, undefined],
  [31, 0, 26],
  [30, 0, undefined],
])('locates %i of %i by paging up from %s', (locateSeq, lastSeq, start) => {
  expect(locatedPageStart(locateSeq, lastSeq, 30)).toBe(start);
});

it('computes scroll positions', () => {
  // The height that was added on top is added to the position: 100 + (1600 - 1000) = 700. A list
  // that has shrunk would give -100, which becomes 0.
  expect([getPulldownRestoredScrollTop(100, 1000, 1600), getPulldownRestoredScrollTop(0, 900, 800)]).toEqual([700, 0]);
  expect([getScrollAnchorOffsetY(130, 100), getScrollAnchorOffsetY(90, 100)]).toEqual([30, 0]);
  expect([getRestoredAnchorScrollTop(100, 30), getRestoredAnchorScrollTop(10, -30)]).toEqual([130, 0]);
  expect([20, 21].map((distance) => shouldShowScrollToBottom(distance))).toEqual([false, true]);
  // The second argument is added to the limit of 20, so the button appears only beyond 60.
  expect([60, 61].map((distance) => shouldShowScrollToBottom(distance, 40))).toEqual([false, true]);
  const tops = [TOP_HISTORY_TRIGGER_OFFSET, 251];
  // With true as the last argument, an upward wheel loads only near the top. With false, it does
  // so even at 900.
  expect(tops.map((top) => shouldPulldownOnWheel(-1, top, true))).toEqual([true, false]);
  expect([-1, 0].map((delta) => shouldPulldownOnWheel(delta, 900, false))).toEqual([true, false]);
});

it.each<[MessageStatus, number, number[] | undefined, boolean]>([
  ['failed', 0, [], true],
  ['failed', 7, [], false],
  ['waiting', 0, [1], true],
  ['waiting', 0, [], false],
  ['waiting', 0, undefined, true],
  ['normal', 0, [1], false],
])('keeps a %s message of sequence %i queued while %j are being sent: %s', (status, messageSeq, sending, kept) => {
  // An empty array is truthy and becomes an empty set, so the waiting message is dropped.
  // Undefined stays undefined, and then the message is kept.
  expect(shouldKeepSendingMessage({ status, messageSeq, clientSeq: 1 }, sending && new Set(sending))).toBe(kept);
});

const block = (text: string) => ({ type: 'TextBlock', text });

it.each([
  [[block(' ⏳ Working')], true],
  [[block(' '), { type: 'RichTextBlock', inlines: [{ text: '🤖' }, { text: ' Busy' }] }], true],
  [[{ type: 'Image', text: '⏳' }, block('✅ Done')], false],
  [[block('⚠ Hm')], false],
  [undefined, false],
])('takes a progress card with the header items %j for running: %s', (items, isRunning) => {
  // The check mark in front lies outside the columns and must not decide. Without columns, even an
  // hourglass in the body doesn't count as running.
  const body = items ? [block('✅'), { type: 'ColumnSet', columns: [{ items }] }] : [block('⏳')];
  expect(isNonTerminalProgressCard({ metadata: { zuno_layout: 'agent_progress_v1' }, body })).toBe(isRunning);
  expect(isNonTerminalProgressCard({ metadata: {}, body })).toBe(false);
});

// Leading blanks are ignored, but the command must match as a whole word: /newbots is just some
// command. The same text to bo notes nothing.
it.each([
  ['botfather', ' /newbot Ada', { botCreateEntry: 'botfather_im' }],
  ['botfather', '/newbots', { botCommandEvent: 'botfather_command_sent' }],
  ['bo', '/newbot', {}],
])('notes what a message to %s with "%s" was about', (peer, text, command) => {
  const content = new PlainTextContent(text);
  content.mention = { uids: ['bo', 'helper', 'botfather'], ais: true };
  content.reply = { messageID: 'm1', messageSeq: 1, fromUID: 'botfather', fromName: '' };
  // The plus makes robot 0 for bo and 1 for the others, so bo is mentioned in the message but
  // missing from mentionedBots.
  const members = ['bo', 'helper', 'botfather'].map((uid) => ({ uid, name: '', orgData: { robot: +(uid !== 'bo') } }));
  expect(buildSendIntent(content, new Channel(peer, 1), members, createTestScope())).toEqual({
    ...{ channelId: peer, channelType: 1, userId: 'ann', hasAttachment: false, mentionAis: true },
    ...{ isReply: true, messageId: 'm1', isReplyToAi: true, ...command },
    mentionedBots: [
      { id: 'helper', type: 'custom' },
      { id: 'botfather', type: 'system' },
    ],
  });
});
