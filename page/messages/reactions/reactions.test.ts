/*
 * Checks the toggling of a reaction against a service whose answers the test gives by hand, and
 * the grouping of records into chips. The toggling tests start two equal toggles on an empty or
 * prepared list, may replace the list as a sync would, then settle the one request and await both
 * toggles. What counts is the list that remains on the message and, after a refusal, the failures
 * told to the user.
 */
import { expect, test } from 'vitest';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { t } from '@/framework/text/i18n';
import type { MessageReactionRecord } from '@/imClient/records';
import { aggregateReactions, formatUserSummary } from './aggregate';
import { createMessageReactionController } from './toggle';

const DESIGN = { channelID: 'design', channelType: 2 };

function reaction(uid: string, emoji: string, fields: Partial<MessageReactionRecord> = {}): MessageReactionRecord {
  return { uid, name: uid, reactionType: 'emoji', reactionKey: emoji, emoji, isDeleted: 0, ...fields };
}

/** Ann toggles 👍, and the service takes its time. */
function toggling(zunoReactions: MessageReactionRecord[]) {
  const message = { messageID: '7', zunoReactions };
  // Holds the open ends of each request, so that a test can change the message before it answers.
  const requests: { resolve(answer: { isDeleted: 0 | 1; seq: number }): void; reject(failure: unknown): void }[] = [];
  const errors = noteToldFailures();
  const controller = createMessageReactionController({
    toggle: () => new Promise((resolve, reject) => requests.push({ resolve, reject })),
    currentUser: () => ({ uid: 'ann', name: 'ann' }),
    emitUpdated() {},
    canWrite: () => true,
  });
  // Both calls run up to the request before this function returns, so the tests can look at the
  // list and the requests without waiting. The second call finds the first one pending and sends
  // nothing.
  const done = Promise.all([controller.toggle(message, '👍', DESIGN), controller.toggle(message, '👍', DESIGN)]);
  return { message, requests, errors, done, selected: () => controller.selectedKeys(message) };
}

test('a reaction shows at once, is asked for once, and keeps what a sync brought meanwhile', async () => {
  const { message, requests, done, selected } = toggling([]);
  expect([selected(), requests.length]).toEqual([['👍'], 1]);
  // The list is replaced while the request is open; a controller that wrote back the list it
  // started from would lose bo here.
  message.zunoReactions = [...message.zunoReactions, reaction('bo', '🎉', { seq: 4 })];
  requests[0]?.resolve({ isDeleted: 0, seq: 5 });
  await done;
  expect(message.zunoReactions).toEqual([reaction('ann', '👍', { seq: 5 }), reaction('bo', '🎉', { seq: 4 })]);
});

/**
 * Ann's own record as the service would have stored it, here with a sequence number, which a
 * reaction just made on the screen lacks.
 */
const own = (seq: number, isDeleted: 0 | 1 = 0) => [reaction('ann', '👍', { seq, isDeleted })];

// With nothing before, the rollback removes the reaction only if it still has no sequence number,
// so the synced 4 stays. With a record before, that record is merged back, and 3 must not displace
// a synced withdrawal with 4.
test.each([
  { name: 'a first reaction goes', before: [], after: [] },
  { name: 'a withdrawn one comes back', before: own(3), after: own(3) },
  { name: 'a first one that a sync confirmed stays', before: [], synced: own(4), after: own(4) },
  { name: 'a newer withdrawal stays', before: own(3), synced: own(4, 1), after: own(4, 1) },
])('after a refusal $name', async ({ before, synced, after }) => {
  const { message, requests, errors, done } = toggling(before);
  if (synced) message.zunoReactions = synced;
  requests[0]?.reject({ code: 'err.server.message.group_disbanded' });
  await done;
  // One failure for two toggles, since both waited for the same request.
  expect([message.zunoReactions, errors]).toEqual([after, [t('base.reaction.unavailable')]]);
});

test('chips and names stand in the order of the service, and what it has not stored comes last', () => {
  // The smallest numbers place the groups: 🎉 at 2, 👍 at 8, 🔥 without a number last. 🌹 has 1 but is
  // deleted, so it gives no chip. Within 👍, cy (8) and bo (9) precede dan and eve, whom only their
  // times order; eve, the fourth, is just counted.
  const list = [
    reaction('ann', '🔥'),
    reaction('eve', '👍', { createdAt: '2026-01-02T00:00:00Z' }),
    reaction('dan', '👍', { createdAt: '2026-01-01T00:00:00Z' }),
    reaction('bo', '👍', { seq: 9 }),
    reaction('cy', '👍', { seq: 8 }),
    reaction('bo', '🎉', { seq: 2 }),
    reaction('ann', '🌹', { seq: 1, isDeleted: 1 }),
  ];
  const chips = aggregateReactions(list, 'ann').map(({ reactionKey, names, hasMine }) => [
    reactionKey,
    formatUserSummary(names, 'en-US'),
    hasMine,
  ]);
  expect(chips).toEqual([
    ['🎉', 'bo', false],
    ['👍', 'cy, bo, dan and others, 4 in all', false],
    ['🔥', 'ann', true],
  ]);
});
