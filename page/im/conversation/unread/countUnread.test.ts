// @vitest-environment node
import { expect, it } from 'vitest';
import { countUnread, type KnownReading } from './countUnread';

const told = { unread: 30, upToSeq: 100 };

it.each<[name: string, known: Partial<KnownReading>, readSeq: number, unread?: number]>([
  ['counts back from the last message', { told }, 70, 30],
  ['passes over the user’s own messages', { told, uncounted: [96, 97, 98, 99, 100] }, 65, 30],
  ['passes over those that it meets on the way', { told, uncounted: [71, 70, 20] }, 68, 30],
  ['counts what has come since', { told, newestSeq: 103, uncounted: [102] }, 70, 32],
  ['counts only what the user hasn’t seen', { told, seenSeq: 90, uncounted: [80, 95] }, 90, 9],
  ['has read all that was seen', { told, seenSeq: 100 }, 100, 0],
  ['knows of messages that only others have heard of', { told, newestSeq: 80, seenSeq: 80 }, 80, 20],
  ['never reads a message before the first one', { told: { unread: 9, upToSeq: 5 } }, 0, 5],
  ['says nothing while nobody has counted', { newestSeq: 100, seenSeq: 40 }, 40, undefined],
])('%s', (_, known, readSeq, unread) => {
  expect(countUnread({ seenSeq: 0, uncounted: [], newestSeq: 0, ...known })).toEqual({ readSeq, unread });
});
