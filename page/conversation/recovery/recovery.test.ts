// @vitest-environment node
import { expect, it } from 'vitest';
import type { ComposeRecoveryRecord } from '../contracts';
import { composeDraftWriteQueue } from './draftWriteQueue';
import { ComposeRecoveryStore } from './recoveryStore';

const [view, otherView] = [{}, {}];

function setUp() {
  const clock = { now: 0 };
  const disposed: string[] = [];
  const store = new ComposeRecoveryStore({
    maxChannels: 2,
    maxRecordsPerChannel: 2,
    ttlMs: 100,
    now: () => clock.now,
    dispose: ({ attemptId }) => void disposed.push(attemptId),
  });
  const pendingDraftOf = (...attemptIds: string[]) =>
    store.recordDraft('g', {
      draft: 'text',
      source: 'pending',
      pendingDrafts: attemptIds.map((attemptId) => ({ attemptId, draftText: 'x' })),
    });
  return {
    store,
    clock,
    disposed,
    pendingDraftOf,
    held: (key = 'g') => store.list(key).map(({ attemptId }) => attemptId),
  };
}

function record(attemptId: string, channelKey = 'g'): ComposeRecoveryRecord {
  return { channelKey, attemptId, blocks: [], inlineAttachments: [], topAttachments: [], expanded: false };
}

it('gives a record to one view at a time, and leaves its previews to the editor that takes it', () => {
  const { store, disposed, held } = setUp();
  const first = record('a');
  expect([store.add(first), store.add(first), store.add(record('a'))]).toEqual([true, true, false]);
  expect([store.claim('g', view), store.claim('g', otherView)]).toEqual([[first], []]);

  store.subscribe('g', () => store.claim('g', otherView));
  store.release('g', view);
  store.consume('g', view, ['a'], 'back');
  expect(held()).toEqual(['a']);
  store.consume('g', otherView, ['a'], 'back');
  expect([held(), disposed, store.draftState('g')?.source]).toEqual([[], [], 'live']);
});

it('drops the oldest to make room, but nothing that is claimed or leased', () => {
  const { store, disposed, held } = setUp();
  for (const id of ['a', 'b', 'c']) store.add(record(id));
  store.claim('g', view);
  store.add(record('d'));
  expect([held(), disposed]).toEqual([['b', 'c', 'd'], ['a']]);

  store.add(record('h1', 'h'));
  const revision = store.captureDraftRevision('h', '');
  store.add(record('i1', 'i'));
  expect(held('h')).toEqual(['h1']);
  store.releaseDraftRevision('h', revision);
  store.add(record('j1', 'j'));
  expect([held(), held('h'), held('j')]).toEqual([['b', 'c', 'd'], [], ['j1']]);
});

it('turns a pending draft into an ordinary one when its records expire', () => {
  const { store, clock, disposed, pendingDraftOf } = setUp();
  pendingDraftOf('a', 'b');
  clock.now = 1000;
  store.add(record('a'));
  clock.now = 1099;
  store.add(record('b'));
  expect([store.matchPendingDraft('g', 'text'), store.matchPendingDraft('g', 'other')]).toEqual([['a', 'b'], []]);

  clock.now = 1100;
  expect(store.matchPendingDraft('g', 'text')).toEqual([]);
  expect([disposed, store.draftState('g')]).toMatchObject([['a', 'b'], { draft: 'text', source: 'live' }]);
});

it('refuses a record whose pending draft had to make way, since that draft holds its text', () => {
  const { store, held, pendingDraftOf } = setUp();
  pendingDraftOf('a', 'b', 'c');
  expect(['a', 'b', 'c'].map((id) => store.add(record(id)))).toEqual([true, true, false]);
  expect([held(), store.draftState('g')?.source]).toEqual([[], 'live']);
});

it('writes the drafts of one channel in order, also past a failure, and others meanwhile', async () => {
  const written: string[] = [];
  const write = (key: string) => composeDraftWriteQueue.enqueue(key, async () => written.push(key));
  let fail = () => {};
  const first = composeDraftWriteQueue.enqueue('g', () => new Promise((_, reject) => (fail = reject)));
  const second = write('g');
  await write('h');
  fail();
  await Promise.allSettled([first, second]);
  expect(written).toEqual(['h', 'g']);
});
