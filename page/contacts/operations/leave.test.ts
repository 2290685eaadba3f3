// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { group, startFakeSession } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { resetApp } from '@/framework/testing/testApp';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { MessageWrap } from '@/im/message/messageWrap';
import { ConversationProvider } from '@/im/sources/conversationProvider';
import { type ImConversation, lastSeqOf, Message } from '@/imClient/records';
import { clearChannelSettingMessages } from './leave';

const ops = group('ops');
/**
 * The sequence and the client number share a digit: message 7 is "no7". Sequence 0 is used for a
 * message that the service has not numbered yet.
 */
const message = (messageSeq: number) => Object.assign(new Message(ops), { messageSeq, clientMsgNo: `no${messageSeq}` });

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

/** Answers up to where the service and the open chat were told to clear. */
function start(onRequest = () => {}) {
  const { im, conversation } = startFakeSession();
  const told: unknown[] = [];
  ZERuv.conversationProvider = Object.assign(new ConversationProvider(), {
    // The history that the service knows ends with message 7.
    syncMessages: async () => [message(6), message(7)],
    async clearConversationMessages(cleared: Pick<ImConversation, 'lastMessage'>) {
      // Each clearing adds two numbers to `told`: first this one from the request, then the one
      // from the open chat. `onRequest` runs in between, while the request is still under way.
      told.push(lastSeqOf(cleared));
      onRequest();
    },
  });
  ZERuv.endpointManager.setMethod(EndpointID.clearChannelMessages, ({ upToSeq }: { upToSeq: number }) =>
    told.push(upToSeq),
  );
  return { im, told, conversation };
}

test('clearing a history spares what is written meanwhile, and has the unread messages counted anew', async () => {
  // `record` is declared further down, which works because this callback does not run before the
  // clearing starts.
  const { im, told, conversation } = start(() => {
    record.lastMessage = message(6);
  });
  const recount = vi.fn();
  ZERuv.mittBus.on('conversations-outdated', recount);
  const record = conversation(ops, { unread: 2, lastMessage: message(5) });
  im.conversationManager.conversations = [record];
  await clearChannelSettingMessages(ops);
  // Message 5 was the last one when the clearing began, so both are told 5. Message 6 came during
  // the request and stays the last message, and one recount is asked for.
  expect([told, record.lastMessage?.messageSeq, recount.mock.calls.length]).toEqual([[5, 5], 6, 1]);
});

test('a cleared chat has nothing unread, and goes on with what is still being sent', async () => {
  const { im, conversation } = start();
  // Sequence 0 puts this message outside the cleared range, so it stays as the last message while
  // the stored one goes.
  const unsent = message(0);
  const record = conversation(ops, { unread: 3, lastMessage: unsent, lastStored: message(5) });
  im.conversationManager.conversations = [record];
  await clearChannelSettingMessages(ops);
  expect([record.unread, record.lastMessage, record.lastStored]).toEqual([0, unsent, undefined]);
});

test('a chat that was hidden from the list has a history to clear too, less what is being sent', async () => {
  const { im, told, conversation } = start();
  await clearChannelSettingMessages(ops);
  // No conversation is known, so the end is read from the history: its last message is 7.
  expect(told).toEqual([7, 7]);

  // The same client number as the stored message 7: the service has it, but the sender is still
  // waiting for the acknowledgement.
  const unsent = Object.assign(message(0), { clientMsgNo: 'no7' });
  im.conversationManager.conversations = [conversation(ops, { lastMessage: unsent })];
  sendQueueOf(im).add(new MessageWrap(unsent));
  await clearChannelSettingMessages(ops);
  // Message 7 has to stay, so the clearing ends one before it, at 6.
  expect(told.slice(2)).toEqual([6, 6]);

  // Its last message is stored, and the acknowledgement of the one before is still under way.
  im.conversationManager.conversations = [conversation(ops, { lastMessage: message(8) })];
  await clearChannelSettingMessages(ops);
  // The known last message 8 is not used as the end while something is in the send queue. The
  // history is asked again, and "no7" sets the limit at 6 once more.
  expect(told.slice(4)).toEqual([6, 6]);

  // An earlier attempt got through, but its answer did not.
  Object.assign(ZERuv.conversationProvider ?? {}, { syncMessages: async () => [] });
  await clearChannelSettingMessages(ops);
  // With an empty history there is no message to stop at, so the end falls back to the known 8.
  expect(told.slice(6)).toEqual([8, 8]);

  // The socket brings the cleared message only now.
  im.conversationManager.conversations = [];
  // Sequence 6 lies within the range cleared up to 8, so its late arrival must not bring the
  // conversation back.
  im.conversationManager.noteMessage(message(6));
  expect(im.conversationManager.conversations).toEqual([]);
});
