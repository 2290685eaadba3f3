// @vitest-environment node
import { expect, it, onTestFinished, vi } from 'vitest';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp } from '@/framework/testing/testApp';
import { threadChannel } from '@/im/threads/archiveState';
import { Message } from '@/imClient/records';
import { followReplies } from './replyCount';
import { ThreadCreatedContent } from './threadCreatedContent';

it('asks for a newer number at once, then after a pause, and only while its card shows', async () => {
  onTestFinished(() => resetApp());
  vi.useFakeTimers();
  const { config, conversationManager } = currentImRuntime();
  const channel = threadChannel('g____t');
  let asked = 0;
  // Counts the requests for channel information, which are what the expectations below compare.
  config.provider.channelInfoCallback = async () => ({ channel, title: `${++asked}`, orgData: {} });
  const write = (messageSeq: number) =>
    conversationManager.noteMessage(Object.assign(new Message(channel), { messageSeq }));
  // Time adds up over the calls: 14, 1 and 60 seconds end at 75.
  const askedAfter = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return asked;
  };

  write(3);
  const thread = new ThreadCreatedContent();
  thread.decodeJSON({ channel_id: channel.channelID, message_count: 3 });
  let scrollAway = followReplies(thread);
  expect(await askedAfter(60)).toBe(0);

  // 4 asks at once; 5 and 6 share one request when the 15 seconds are over.
  for (const seq of [4, 5, 6]) write(seq);
  expect([await askedAfter(14), await askedAfter(1), await askedAfter(60)]).toEqual([1, 2, 2]);

  // 7 asks at once, while 8 has to wait and is cancelled with the card.
  for (const seq of [7, 8]) write(seq);
  scrollAway();
  expect(await askedAfter(10)).toBe(3);
  // 8 is still uncounted, but the thread's pause outlives the card: after 10 seconds away, 5
  // remain.
  scrollAway = followReplies(thread);
  expect([await askedAfter(4), await askedAfter(1)]).toEqual([3, 4]);

  scrollAway();
  write(9);
  expect(await askedAfter(60)).toBe(4);
  // Message 9 came while nobody followed. Following asks before it returns, so stopping right away
  // doesn't prevent the request.
  followReplies(thread)();
  expect(await askedAfter(0)).toBe(5);
});
