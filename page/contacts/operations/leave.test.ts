// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { group, startFakeSession } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { resetApp } from '@/framework/testing/testApp';
import { ConversationProvider } from '@/im/sources/conversationProvider';
import { type ImConversation, lastSeqOf, Message } from '@/imClient/records';
import { clearChannelSettingMessages } from './leave';

const ops = group('ops');
const message = (messageSeq: number) => Object.assign(new Message(ops), { messageSeq });

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

/** Answers up to where the service and the open chat were told to clear. */
function start(onRequest = () => {}) {
  const { im, conversation } = startFakeSession();
  const told: unknown[] = [];
  ZERuv.conversationProvider = Object.assign(new ConversationProvider(), {
    syncMessages: async () => [message(6), message(7)],
    async clearConversationMessages(cleared: Pick<ImConversation, 'lastMessage'>) {
      told.push(lastSeqOf(cleared));
      onRequest();
    },
  });
  ZERuv.endpointManager.setMethod(EndpointID.clearChannelMessages, ({ upToSeq }: { upToSeq: number }) =>
    told.push(upToSeq),
  );
  return { im, told, conversation };
}

test('clearing a history spares what is written meanwhile', async () => {
  const { im, told, conversation } = start(() => {
    record.lastMessage = message(6);
  });
  const record = conversation(ops, { lastMessage: message(5) });
  im.conversationManager.conversations = [record];
  await clearChannelSettingMessages(ops);
  expect([told, record.lastMessage?.messageSeq]).toEqual([[5, 5], 6]);
});

test('a cleared chat has nothing unread, and goes on with what is still being sent', async () => {
  const { im, conversation } = start();
  const unsent = message(0);
  const record = conversation(ops, { unread: 3, lastMessage: unsent, lastStored: message(5) });
  im.conversationManager.conversations = [record];
  await clearChannelSettingMessages(ops);
  expect([record.unread, record.lastMessage, record.lastStored]).toEqual([0, unsent, undefined]);
});

test('a chat that was hidden from the list has a history to clear too', async () => {
  const { told } = start();
  await clearChannelSettingMessages(ops);
  expect(told).toEqual([7, 7]);
});
