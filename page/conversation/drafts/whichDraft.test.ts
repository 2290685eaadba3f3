// @vitest-environment node
import { expect, test } from 'vitest';
import { draftIn, forService, type OwnDrafts, withAnswer, withConfirmed, withText } from './whichDraft';

/** One computer and the service, which has one draft for the chat with a person. */
function setUp() {
  // `service` and `own` are all the state there is. The phone changes only `service`, so this
  // computer learns of it when `current()` next compares the two.
  let service = '';
  let own: OwnDrafts | undefined;
  const current = () => withAnswer(own, service);
  // `own` takes over `sent` before anything arrives, so its `known` already lists the draft. That
  // is why a lost answer does no harm: the service's text is later recognised as this computer's
  // own and doesn't replace what was typed since.
  const send = (space: string, arrives = true, isConfirmed = arrives) => {
    const { draft, sent } = forService(current(), space);
    own = sent;
    if (arrives) service = draft;
    if (isConfirmed) own = withConfirmed(own, draft);
  };
  return {
    type(text: string, space = 'acme') {
      own = withText(current(), space, text);
    },
    store: (space = 'acme') => send(space),
    // The service keeps its former text, while `known` holds both that one and the one that failed
    // to arrive.
    fail: (space = 'acme') => send(space, false),
    /** It arrives, but the line breaks before the answer. */
    loseAnswer: (space = 'acme') => send(space, true, false),
    phone(text: string) {
      service = text;
    },
    /** One that was sent before gets there only now. */
    arrive(text: string) {
      service = text;
    },
    // In the order of the table's last three columns: the text shown in acme, the one shown in
    // lab, and what the service holds.
    outcome: () => [draftIn(current(), 'acme'), draftIn(current(), 'lab'), service],
    own: () => own,
  };
}
type Scene = ReturnType<typeof setUp>;

// Each row ends with the texts expected in acme, in lab and at the service. Take the phone that
// clears what it sees: after both stores `known` is ['l'] and `space` is 'lab', so the answer ''
// is news and empties lab's text alone, while acme still shows 'a'. In the slow case `known` grows
// to 21 texts, below the limit of 32, so the late 'a9' is still among them and 'a19' stays.
test.each<[string, (scene: Scene) => void, acme: string, lab: string, service: string]>([
  ['typed and stored', (at) => [at.type('a'), at.store()], 'a', '', 'a'],
  ['typed, and killed before it was stored', (at) => at.type('a'), 'a', '', ''],
  ['changed offline', (at) => [at.type('a'), at.store(), at.type('ab'), at.fail()], 'ab', '', 'a'],
  [
    'changed further after an answer was lost',
    (at) => [at.type('a'), at.loseAnswer(), ...[1, 2, 3, 4, 5, 6, 7, 8, 9].map((n) => [at.type(`a${n}`), at.fail()])],
    'a9',
    '',
    'a',
  ],
  [
    'changed further while the service was slow to take it',
    (at) => [...Array.from({ length: 20 }, (_, n) => [at.type(`a${n}`), at.fail()]), at.arrive('a9')],
    'a19',
    '',
    'a9',
  ],
  ['continued on the phone', (at) => [at.type('a'), at.store(), at.phone('ab')], 'ab', '', 'ab'],
  ['sent or cleared on the phone', (at) => [at.type('a'), at.store(), at.phone('')], '', '', ''],
  ['cleared here on purpose', (at) => [at.type('a'), at.store(), at.type(''), at.store()], '', '', ''],
  ['cleared here on purpose, offline', (at) => [at.type('a'), at.store(), at.type(''), at.fail()], '', '', 'a'],
  ['written on the phone, nobody knows for which space', (at) => at.phone('p'), 'p', 'p', 'p'],
  ['the same, continued here in one space', (at) => [at.phone('p'), at.type('pa'), at.store()], 'pa', '', 'pa'],
  ['the same, cleared here in one space', (at) => [at.phone('p'), at.type('', 'lab'), at.store('lab')], '', '', ''],
  [
    'another one in each space',
    (at) => [at.type('a'), at.store(), at.type('l', 'lab'), at.store('lab')],
    'a',
    'l',
    'l',
  ],
  [
    'another one in each space, of which one is sent',
    (at) => [at.type('a'), at.store(), at.type('l', 'lab'), at.store('lab'), at.type('', 'lab'), at.store('lab')],
    'a',
    '',
    'a',
  ],
  [
    'another one in each space, of which the phone sends the one that it sees',
    (at) => [at.type('a'), at.store(), at.type('l', 'lab'), at.store('lab'), at.phone('')],
    'a',
    '',
    '',
  ],
  ['only looked at in the other space', (at) => [at.type('a'), at.store(), at.store('lab')], 'a', '', 'a'],
])('a draft that was %s', (_, happen, ...outcome) => {
  const scene = setUp();
  happen(scene);
  expect(scene.outcome()).toEqual(outcome);
});

test('nothing is kept of a draft that the service has, unless it belongs to one of several spaces', () => {
  const scene = setUp();
  scene.type('a', '');
  scene.store('');
  // The only text lies under '' and equals the confirmed draft, so the service alone can restore
  // it.
  expect(scene.own()).toBeUndefined();
  scene.type('ab');
  scene.store();
  // Typing in acme moved the chat's text out of '' and under 'acme'. The service can't tell which
  // space 'ab' belongs to, so the record has to stay.
  expect(scene.own()).toMatchObject({ texts: { acme: 'ab' }, known: ['ab'] });
  scene.type('');
  scene.store();
  // With acme's text empty no space has one left, and the '' that was confirmed matches the empty
  // common text.
  expect(scene.own()).toBeUndefined();
});
