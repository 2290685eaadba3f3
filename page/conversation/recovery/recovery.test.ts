// @vitest-environment node
import { expect, it } from 'vitest';
import type { ComposeRecoveryRecord } from '../contracts';
import { composeDraftWriteQueue } from './draftWriteQueue';
import { ComposeRecoveryStore } from './recoveryStore';

function record(attemptId: string, channelKey = 'g'): ComposeRecoveryRecord {
  return {
    channelKey,
    attemptId,
    draftText: '',
    blocks: [],
    inlineAttachments: [],
    topAttachments: [],
    expanded: false,
  };
}

it('gives a record to one view at a time, until it is back in an editor', () => {
  const store = new ComposeRecoveryStore();
  const [view, otherView] = [{}, {}];
  const [first, ofOtherChat] = [record('a'), record('b', 'h')];
  store.add(first);
  store.add(ofOtherChat);
  expect([store.claim('g', view), store.claim('g', otherView)]).toEqual([[first], []]);

  // The listener runs inside `release`, so the other view claims the record before the first view
  // can ask again.
  store.subscribe('g', () => store.claim('g', otherView));
  store.release('g', view);
  expect([store.claim('g', view), store.claim('g', otherView)]).toEqual([[], [first]]);
  // Consuming goes by attempt, so the record of the other chat stays.
  store.consume(['a']);
  expect([store.list('g'), store.list('h')]).toEqual([[], [ofOtherChat]]);
});

it('writes the drafts of one channel in order, also past a failure, and others meanwhile', async () => {
  const written: string[] = [];
  const write = (key: string) => composeDraftWriteQueue.enqueue(key, async () => written.push(key));
  // Replaced once the queue starts the first write. Until then a call would do nothing, and that
  // write would never settle.
  let fail = () => {};
  const first = composeDraftWriteQueue.enqueue('g', () => new Promise((_, reject) => (fail = reject)));
  const second = write('g');
  // Channel "g" is still blocked here, so "h" finishing proves that channels don't wait for each
  // other and puts it first in `written`.
  await write('h');
  fail();
  // The first write rejects on purpose, which `Promise.all` would pass on as a failure of the
  // test.
  await Promise.allSettled([first, second]);
  expect(written).toEqual(['h', 'g']);
});
