import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { Delayed } from '@/framework/timing/debounce';
import { throttle } from '@/framework/timing/throttle';
import { loadChannelInfo } from '@/im/channels/useChannelInfo';
import { threadChannel } from '@/im/threads/archiveState';
import type { ChannelInfo } from '@/imClient/records';
import { amountOf, recordOf } from '../payload';
import { lastSeqOfThread, type ThreadCreatedContent } from './threadCreatedContent';

const ASK_EVERY_MS = 15_000;

/** By thread, so that a card that scrolls away and back asks no sooner. */
const pauses = new Map<string, Delayed<[ask: () => void]>>();

/** The notice and the thread's record are each from some moment, and the number only grows. */
export function replyCountOf(thread: ThreadCreatedContent, info: ChannelInfo | undefined): number {
  return Math.max(thread.message_count, amountOf(recordOf(info?.orgData.thread).message_count));
}

/** Renews the thread's record when somebody answers in it. Everybody who has the group open asks, so it happens rarely. */
export function followReplies(thread: ThreadCreatedContent): () => void {
  const id = thread.channel_id;
  const pause = pauses.get(id) ?? throttle((ask: () => void) => ask(), ASK_EVERY_MS);
  pauses.set(id, pause);

  const ask = () => {
    thread.countedTo = lastSeqOfThread(id);
    // A request that is under way may not know of the message yet.
    void loadChannelInfo(threadChannel(id), () => true);
  };
  const check = () => {
    if (lastSeqOfThread(id) > thread.countedTo) pause(ask);
  };
  check();
  const stop = currentImRuntime().conversationManager.addConversationListener(({ channel }) => {
    if (channel.channelID === id) check();
  });
  return () => {
    stop();
    pause.cancel();
  };
}
