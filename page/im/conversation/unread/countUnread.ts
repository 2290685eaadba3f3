import type { ChannelRef } from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { MessageContentTypeConst } from '../../model/contentTypes';
import type { ImScope } from '../../model/imScope';
import { isFromOtherSpace } from '../../model/spaceRules';

/** The word of whoever has counted: so many are unread among the messages up to that one. */
export interface ToldCount {
  unread: number;
  upToSeq: number;
}

/** All that is known about how far the user has read a conversation. */
export interface KnownReading {
  told?: ToldCount;
  /** The user has seen everything up to here. */
  seenSeq: number;
  /** The sequences of messages that are never unread, as far as they are known. */
  uncounted: Iterable<number>;
  newestSeq: number;
}

/**
 * The last message that was read, and how many after it are unread. Each sequence is one message, so an uncounted one
 * among those that somebody has counted moves the first unread one further back. Without such a word nothing can be
 * said: every message after the seen one would pass for unread.
 */
export function countUnread({ told, seenSeq, uncounted, newestSeq }: KnownReading): {
  readSeq: number;
  unread?: number;
} {
  if (!told) return { readSeq: seenSeq };
  const lastSeq = Math.max(newestSeq, told.upToSeq);
  const uncountedBefore: number[] = [];
  let uncountedSince = 0;
  // In a burst there are thousands, which each further message looks through.
  for (const seq of uncounted) {
    if (seq <= seenSeq || seq > lastSeq) continue;
    if (seq > told.upToSeq) uncountedSince++;
    else uncountedBefore.push(seq);
  }
  let readSeq = told.upToSeq - told.unread;
  for (const seq of uncountedBefore.sort((a, b) => b - a)) if (seq > readSeq) readSeq--;
  readSeq = Math.max(readSeq, seenSeq);
  return {
    readSeq,
    unread: lastSeq - readSeq - uncountedSince - uncountedBefore.filter((seq) => seq > readSeq).length,
  };
}

/** Whether a message of somebody else is unread until it is seen. */
export function isCounted(channel: ChannelRef, message: Message, space: Pick<ImScope, 'currentSpaceId'>): boolean {
  const { send, header, isDeleted, contentType } = message;
  const isForReading = header.reddot && !isDeleted && contentType !== MessageContentTypeConst.rtcData;
  return isForReading && !send && !isFromOtherSpace(channel, message, space);
}
