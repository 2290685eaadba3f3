// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { ConversationAction, Message, setConversationUnread } from '@/imClient/records';
import { person, startFakeSession } from '../testing/fakeSession';
import { SyncJournal } from './mergeSync';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

const bo = person('bo');

/** A number is a message of this space, a negative one a message of another. */
type Step = number | 'read' | 'hidden';

test.each<[string, Step[], [seq: number, unread: number] | undefined, unknown]>([
  ['later messages count, those of the answer don’t again', [5, 6, 7], [5, 5], [7, 7, 7]],
  ['an answer that is ahead stands', [5, 'read'], [6, 1], [6, 1, 1]],
  ['a clear holds', [5, 'read', 6], [5, 5], [6, 1, 1]],
  ['another space’s message doesn’t count here', [5, -6], [4, 4], [6, 6, 5]],
  ['a hidden chat stays away', [5, 'hidden'], [5, 5], undefined],
  ['unless the answer has a later message', [5, 'hidden'], [6, 1], [6, 1, 1]],
  ['a hidden chat comes back with only its new message', [5, 'hidden', 6], [5, 5], [6, 1, 1]],
  ['a chat that the answer lacks is added', [1], undefined, [1, 1, undefined]],
])('%s', (_, steps, answer, expected) => {
  const { im, connect, conversation } = startFakeSession();
  const manager = im.conversationManager;
  const socket = connect();
  const journal = new SyncJournal([]);
  manager.addConversationListener(journal.note);
  for (const step of steps) {
    const live = manager.findConversation(bo);
    if (typeof step === 'number') {
      const payload = { type: 1, content: 'hi', space_id: step > 0 ? 'A' : 'B' };
      socket.deliver({ channel_id: 'bo', channel_type: 1, message_seq: Math.abs(step), payload });
    } else if (step === 'hidden') {
      manager.removeConversation(bo);
    } else if (live) {
      setConversationUnread(live, 0);
      manager.notifyConversationListeners(live, ConversationAction.update);
    }
  }

  const [messageSeq = 0, unread = 0] = answer ?? [];
  const lastMessage = Object.assign(new Message(bo), { messageSeq });
  const [merged] = journal.merge(
    answer ? [conversation(bo, { unread, lastMessage, extra: { spaceUnread: unread } })] : [],
  );
  expect(merged && [merged.lastMessage?.messageSeq, merged.unread, merged.extra.spaceUnread]).toEqual(expected);
});

test('a chunk from the middle of a stream doesn’t replace the answer’s text so far', () => {
  const { conversation } = startFakeSession();
  const streamed = () => Object.assign(new Message(bo), { messageSeq: 5, fromUID: 'bo', streamNo: 's' });
  const journal = new SyncJournal([]);
  journal.note(conversation(bo, { lastMessage: streamed() }), ConversationAction.add);
  const soFar = streamed();
  expect(journal.merge([conversation(bo, { lastMessage: soFar })])[0]?.lastMessage).toBe(soFar);
});
