/*
 * Pins down two pure rules of the composer as tables: the texts it starts with in a mode, and the
 * question it asks before it is left. No view or gateway is needed, since both take plain values.
 */
import { expect, it } from 'vitest';
import type { ComposerMode } from '../composing';
import { testMessage } from '../testing/testMail';
import { initialTexts, questionBeforeLeaving } from './composerRules';

it('starts an answer with the subject only, and a draft with all that it holds', () => {
  const source = testMessage('m', { to: ['a@x.test', 'b@x.test'], cc: ['c@x.test'], subject: 'Hut', bodyText: 'Hi' });
  const starts = (['new', 'reply', 'forward', 'edit-draft'] as const).map((mode) =>
    Object.values(initialTexts(mode, mode === 'new' ? undefined : source)),
  );
  // Object.values makes each row depend on the key order of the texts: to, cc, bcc, subject, body.
  // Reordering those keys breaks this test though no text has changed.
  expect(starts).toEqual([
    ['', '', '', '', ''],
    ['', '', '', 'Hut', ''],
    ['', '', '', 'Hut', ''],
    ['a@x.test, b@x.test', 'c@x.test', '', 'Hut', 'Hi'],
  ]);
});

// A row without answers expects undefined, so leaving asks nothing. A locked draft gets 'discard'
// even on a switch, as save() rejects while isLocked holds.
it.each<[ComposerMode, Partial<Parameters<typeof questionBeforeLeaving>[0]>, string?, string?]>([
  ['new', {}],
  ['new', { hasChanged: true }, 'save', 'save'],
  ['reply', { hasChanged: true }, 'discard', 'discard'],
  ['forward', { hasChanged: true }, 'discard', 'discard'],
  ['edit-draft', { hasChanged: true }, 'discard', 'save'],
  ['edit-draft', { hasChanged: true, isLocked: true }, 'discard', 'discard'],
  ['edit-draft', { obstacle: 'failed' }, 'attachments', 'attachments'],
])('a composer for %s with %o asks on Cancel and on a switch', (mode, state, onCancel, onSwitch) => {
  // The state comes last to override the defaults, so the 'failed' row asks about attachments with
  // hasChanged still false.
  const whole = { mode, hasChanged: false, isLocked: false, ...state };
  expect([questionBeforeLeaving(whole, 'close'), questionBeforeLeaving(whole, 'leave')]).toEqual([onCancel, onSwitch]);
});
