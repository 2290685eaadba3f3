import { afterEach, expect, test, vi } from 'vitest';
import { draftOf } from '@/conversation/drafts/ownDrafts';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { createPageConversationEnv } from '@/im/conversation/conversationEnv';
import { reportUnread } from '@/im/conversation/unread/unreadReport';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { applyUnreadClear } from '@/im/services/unreadClear';
import type { ConversationProvider } from '@/im/sources/conversationProvider';
import { ImConversation, setConversationUnread } from '@/imClient/records';
import { person, startFakeSession } from '../testing/fakeSession';
import { hideChat, markAsRead } from './rowActions';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

const fromBo = (message_seq: number) => ({
  ...{ channel_id: 'bo', channel_type: 1, message_seq },
  payload: { type: 1, content: 'hi', space_id: 'A' },
});

test.each([
  ['marked as read', (wrap: ConversationWrap) => markAsRead(wrap)],
  ['hidden', ({ channel }: ConversationWrap) => hideChat(channel)],
])('a message that comes after the service has %s the chat stays unread and listed', async (_, act) => {
  const { im, connect } = startFakeSession();
  const socket = connect();
  socket.deliver(fromBo(1));
  const [conversation] = im.conversationManager.conversations;
  if (!conversation) throw new Error('Bo is not listed');

  ZERuv.conversationProvider = {
    async markConversationUnread() {
      // The service's own command is here before its answer, and the message between the two.
      setConversationUnread(conversation, 0);
      socket.deliver(fromBo(2));
    },
    async deleteConversation() {},
  } as Partial<ConversationProvider> as ConversationProvider;
  expect(await act(new ConversationWrap(conversation))).toBe(true);
  expect(im.conversationManager.findConversation(person('bo'))?.unread).toBe(1);
});

test('"Mark as read" has the last word over the count with which the chat was closed offline', async () => {
  const { im, connect } = startFakeSession();
  connect().deliver(fromBo(1));
  const [conversation] = im.conversationManager.conversations;
  if (!conversation) throw new Error('Bo is not listed');

  const mark = vi.fn().mockRejectedValueOnce(new Error('offline'));
  let answerCount = () => {};
  const syncMessages = () => new Promise<[]>((resolve) => (answerCount = () => resolve([])));
  const provider: Partial<ConversationProvider> = { markConversationUnread: mark, syncMessages };
  ZERuv.conversationProvider = provider as ConversationProvider;
  const closed = { spaceId: 'A', unread: 1, upToSeq: 1, isSignedIn: () => true };
  reportUnread({ channel: conversation.channel, env: createPageConversationEnv() }, closed);
  await vi.advanceTimersByTimeAsync(1000);
  mark.mockImplementationOnce(() => {
    answerCount();
    return new Promise<void>((resolve) => setTimeout(resolve, 100));
  });
  const marked = markAsRead(new ConversationWrap(conversation));
  await vi.advanceTimersByTimeAsync(60_000);
  await marked;
  expect(mark.mock.calls.map(([, count]) => count)).toEqual([1, 0]);
});

test('another count that the service tells during "Mark as read" holds', async () => {
  const { im, connect } = startFakeSession();
  const socket = connect();
  socket.deliver(fromBo(1));
  im.chatManager.addCommandListener((command) => applyUnreadClear(command));
  const tell = (unread: number) => {
    const param = { channel_id: 'bo', channel_type: 1, space_id: 'A', message_seq: 1, unread };
    socket.receive({ t: 'command', cmd: 'unreadClear', param, timestamp: 1 });
  };
  ZERuv.conversationProvider = {
    // Another window has set its own after that of this one.
    markConversationUnread: async () => [0, 1].forEach(tell),
  } as Partial<ConversationProvider> as ConversationProvider;
  const [conversation] = im.conversationManager.conversations;
  if (conversation) await markAsRead(new ConversationWrap(conversation));
  expect(conversation?.unread).toBe(1);
});

test('a count that is told while the chat is being hidden never comes after that, and what was begun in it stays', async () => {
  const { im, connect, settle } = startFakeSession();
  connect().deliver(fromBo(1));
  const channel = person('bo');
  for (const { remoteExtra } of im.conversationManager.conversations) remoteExtra.draft = 'half a thought';
  const told: unknown[] = [];
  const answers: (() => void)[] = [];
  const request = (what: unknown) => {
    told.push(what);
    return new Promise<void>((resolve) => answers.push(resolve));
  };
  ZERuv.conversationProvider = {
    markConversationUnread: (_, count) => request(count),
    deleteConversation: () => request('delete'),
  } as Partial<ConversationProvider> as ConversationProvider;
  const report = () =>
    reportUnread(
      { channel, env: createPageConversationEnv() },
      { spaceId: 'A', unread: 1, upToSeq: 1, isSignedIn: () => true },
    );

  report();
  const hidden = hideChat(channel);
  await settle();
  expect(told).toEqual([1]);
  for (const _ of ['the first report', 'the count', 'the conversation']) {
    report();
    answers.at(-1)?.();
    await settle();
  }
  expect([await hidden, told, im.conversationManager.conversations]).toEqual([true, [1, 0, 'delete'], []]);
  expect(draftOf(new ImConversation(im, channel))).toBe('half a thought');
});
