// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { CommandContent } from '@/imClient/contents';
import { Channel, ImConversation, Message } from '@/imClient/records';
import { createTestScope } from '../testing/testScope';
import { applyUnreadClear } from './unreadClear';

const bo = { channel_id: 'bo', channel_type: 1 };

it.each([
  ['takes the count', { ...bo, unread: 2 }, 2],
  ['takes a missing or negative one for none', { ...bo, unread: -1 }, 0],
  ['takes that of its own space', { ...bo, unread: 1, space_id: 'A', message_seq: 8 }, 1],
  ['leaves a count of another space alone', { ...bo, unread: 1, space_id: 'B' }, 5],
  ['keeps what a sync has brought since the clear', { ...bo, unread: 1, message_seq: 7 }, 5],
  [
    'is not raised by a count from before a clearing, which only the service can set right',
    { ...bo, unread: 9, message_seq: 8, cleared_seq: 0 },
    5,
  ],
  ['is lowered by such a count', { ...bo, unread: 1, message_seq: 8, cleared_seq: 0 }, 1],
  ['concerns no other chat', { channel_id: 'chen', channel_type: 1, unread: 1 }, 5],
])('%s', (_, param, unread) => {
  const scope = createTestScope({ currentSpaceId: 'A' });
  const conversation = new ImConversation(scope.im, new Channel('bo', 1));
  const lastMessage = Object.assign(new Message(conversation.channel), { messageSeq: 8 });
  scope.im.conversationManager.conversations = [Object.assign(conversation, { unread: 5, lastMessage })];
  scope.im.conversationManager.noteCleared(conversation.channel, 6);
  const redrawList = vi.fn();
  scope.im.conversationManager.addConversationListener(redrawList);
  const askService = vi.fn();
  ZERuv.mittBus.on('conversations-outdated', askService);
  for (const _ of ['its first word', 'the same again']) {
    applyUnreadClear({ content: new CommandContent('unreadClear', param) }, scope);
  }
  expect([conversation.unread, redrawList.mock.calls.length]).toEqual([unread, unread === 5 ? 0 : 1]);
  expect(askService).toHaveBeenCalledTimes(param.unread === 9 ? 2 : 0);
});

it.each([
  ['nothing unread when that was cleared since', 8, 0],
  ['unread what the socket has yet to bring', 9, 2],
])('leaves in an emptied chat %s', (_, message_seq, unread) => {
  const scope = createTestScope();
  const conversation = new ImConversation(scope.im, new Channel('bo', 1));
  scope.im.conversationManager.conversations = [conversation];
  scope.im.conversationManager.noteCleared(conversation.channel, 8);
  applyUnreadClear({ content: new CommandContent('unreadClear', { ...bo, unread: 2, message_seq }) }, scope);
  expect(conversation.unread).toBe(unread);
});
