// @vitest-environment node
import { expect, test } from 'vitest';
import { resolveDraftAfterSend, resolveDraftToPersist, type SettledSend } from './draftRules';

const [A, B] = [
  { attemptId: 'a', draftText: 'first' },
  { attemptId: 'b', draftText: 'second' },
];

test('what is typed is the draft, and else what is still being sent', () => {
  expect(resolveDraftToPersist('typed', [A])).toEqual({ draft: 'typed', source: 'live' });
  // A blank editor counts as empty, and a send of files alone adds no blank line between the
  // texts.
  expect(resolveDraftToPersist(' ', [A, { attemptId: 'file', draftText: '' }, B])).toEqual({
    draft: 'first\nsecond',
    source: 'pending',
  });
  expect(resolveDraftToPersist(' ', [])).toEqual({ draft: '', source: 'empty' });
});

/**
 * Revision and draft both match what the send started from, so the stored "fir" can be cleared
 * although the send's text is "first".
 */
const sendOfA: SettledSend = {
  attemptId: 'a',
  sendDraft: { revision: 1, remoteDraft: 'fir', protectedPendingAttemptIds: [] },
  liveDraft: '',
  saved: { revision: 1, draft: 'fir', pendingAttemptIds: [] },
  pendingDrafts: [A, B],
};
/**
 * A newer revision is accepted only because joining the texts of a and b gives exactly this draft;
 * taking out a leaves "second".
 */
const bothSaved = { revision: 2, draft: 'first\nsecond', pendingAttemptIds: ['a', 'b'] };

// An empty string clears the stored draft, whereas undefined leaves it alone.
test.each<[string, Partial<SettledSend>, string | undefined]>([
  ['nothing was stored since', {}, ''],
  ['both texts were stored while they waited', { saved: bothSaved }, 'second'],
  ['the user is typing again', { liveDraft: 'n' }, undefined],
  ['the user stored a new draft', { saved: { revision: 2, draft: 'next', pendingAttemptIds: [] } }, undefined],
  ['an older send is still under way', { pendingDrafts: [B, A] }, undefined],
  ['a stored text belongs to no known send', { saved: bothSaved, pendingDrafts: [A] }, undefined],
  [
    'the draft stands for the send of an earlier view',
    {
      sendDraft: { revision: 1, remoteDraft: 'old', protectedPendingAttemptIds: ['x'] },
      saved: { revision: 1, draft: 'old', pendingAttemptIds: ['x'] },
    },
    undefined,
  ],
])('the draft after a send, when %s', (_, changes, draft) => {
  // The spread is shallow, so a row that changes `saved` or `sendDraft` has to give the whole
  // object.
  expect(resolveDraftAfterSend({ ...sendOfA, ...changes })).toBe(draft);
});
