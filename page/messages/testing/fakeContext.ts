/*
 * Makes the conversation and the messages that tests of cells render with. Both use one group
 * channel, so a message lies in the chat that its context names unless a test changes either.
 * Actions are mocks that record their calls, while questions get fixed answers.
 */
import { vi } from 'vitest';
import { MessageWrap } from '@/im/message/messageWrap';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import type { MessageContent } from '@/imClient/contents';
import { Channel, Message } from '@/imClient/records';
import type { MessageConversationContext } from '../contracts';

const GROUP = new Channel('team', CHANNEL_TYPE_GROUP);

/** A conversation that only notes what a cell asks of it. */
export function fakeContext(changes: Partial<MessageConversationContext> = {}): MessageConversationContext {
  // Each call makes new mocks, so calls counted for one context don't show in another. What a test
  // passes in `changes` is spread last and replaces the default.
  return {
    channel: () => GROUP,
    editOn: () => false,
    setEditOn: vi.fn(),
    checkeMessage: vi.fn(),
    showContextMenus: vi.fn(),
    isContextMenuOpen: () => false,
    getCachedSelectedText: () => undefined,
    isAmongSelected: () => false,
    onTapAvatar: vi.fn(),
    showUser: vi.fn(),
    locateMessage: vi.fn(),
    sendMessage: vi.fn(async () => undefined),
    resendMessage: vi.fn(async () => undefined),
    reply: vi.fn(),
    fowardMessageUI: vi.fn(),
    revokeMessage: vi.fn(async () => undefined),
    reeditRevokedMessage: vi.fn(async () => undefined),
    messageInputContext: () => undefined,
    getPendingAttachments: () => [],
    addPendingAttachments: vi.fn(async () => undefined),
    ...changes,
  };
}

/** A stored message of "tess" in the fake conversation. */
export function fakeMessage(content: MessageContent, fields: Partial<Message> = {}): MessageWrap {
  // The sender is another person than the "sam" whom `startCellPage` signs in. `fields` are
  // assigned after these and win.
  const stored = { fromUID: 'tess', messageID: '101', messageSeq: 1, clientMsgNo: 'no-1', timestamp: 1_700_000_000 };
  return new MessageWrap(Object.assign(new Message(GROUP, content), stored, fields));
}
