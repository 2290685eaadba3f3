/*
 * Pins down where a card stops being drawable, which body a content gets for its sender, and how
 * typed inputs are collected and limited. Small builders make the least card that shows one rule,
 * and the cases are often pairs that lie just on either side of a limit. The tests on body
 * decisions start from one shared content and change single fields of it.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { collectCardInputs, validateCardInputs } from './cardInputs';
import { cardBodyOf, decideCardBody } from './decideCardBody';
import { validateCardForZuno } from './validateCard';

const text = (more = {}) => ({ type: 'TextBlock', text: 'a', ...more });
const card = (body: unknown, actions?: unknown[]) => ({ type: 'AdaptiveCard', body, actions });
/**
 * Wraps the inner elements in so many containers: nested(2) is a container in a container, and
 * nested(0) is the inner list itself.
 */
const nested = (levels: number, inner: unknown[] = []): unknown[] =>
  levels === 0 ? inner : [{ type: 'Container', items: nested(levels - 1, inner) }];
/**
 * Costs two levels of depth, one for the set and one for the column.
 */
const inColumn = (items: unknown[]) => [{ type: 'ColumnSet', columns: [{ items }] }];
/**
 * The filled arrays repeat one and the same object, which will do as long as the validation only
 * reads it.
 */
const table = (columns: number, cells: number) => [
  { type: 'Table', columns: Array(columns).fill({}), rows: [{ cells: Array(cells).fill({}) }] },
];
const submit = (id?: string) => ({ type: 'Action.Submit', id });
const toggle = (...targetElements: unknown[]) => ({ type: 'Action.ToggleVisibility', targetElements });
const copy = (words: string) => ({ type: 'Action.CopyToClipboard', text: words });
const link = (url: string) => ({ type: 'Action.OpenUrl', url });
const facts = (count: number) => [{ type: 'FactSet', facts: Array(count).fill({}) }];

// Each row names a rule, then a card that just passes and one that just fails. 200 text blocks use
// up the nodes, so one action more is too many; a fact set with 199 facts also makes 200. Thirteen
// containers, a column set, its column and a last container make 16 levels. The type "constructor"
// would be found on a plain object used as a lookup table. 1366 signs of three bytes make 4098
// bytes, two over the limit.
it.each<[string, JsonObject, JsonObject]>([
  ['lists', card(null), card({})],
  ['nodes', card(Array(200).fill(text())), card(Array(200).fill(text()), [copy('')])],
  ['facts', card(facts(199)), card(facts(200))],
  ['levels', card(nested(16)), card(nested(17))],
  ['levels of a column', card(nested(13, inColumn(nested(1)))), card(nested(14, inColumn(nested(1))))],
  ['element types', card([text()]), card([{ type: 'constructor' }])],
  ['ids', card([text({ id: null })]), card([text({ id: '  ' })])],
  ['ids of inputs', card([{ type: 'Input.Date', id: 'a' }]), card([{ type: 'Input.Date' }])],
  ['one namespace', card([text({ id: 'a' })], [submit('b')]), card([text({ id: 'a' })], [submit('a')])],
  ['visibility', card([text({ isVisible: false })]), card([text({ isVisible: 'false' })])],
  [
    'targets',
    card([{ type: 'Image', selectAction: toggle('a', { elementId: 'a' }) }, text({ id: 'a' })]),
    card([], [submit('a'), toggle('a')]),
  ],
  ['copied bytes', card([], [copy('a'.repeat(4096))]), card([], [copy('字'.repeat(1366))])],
  ['cells', card(table(2, 2)), card(table(2, 1))],
  ['columns', card(table(1, 1)), card(table(0, 0))],
  ['links', card([], [link('http://a.test')]), card([{ type: 'Container', selectAction: link('javascript:1') }])],
  ['action types', card([], [submit('a')]), card([], [{ type: 'Action.ShowCard' }])],
])('draws the line for %s', (_, sound, unsound) => {
  // Interactive parts are allowed here, or the rows with inputs and submit actions would fail for
  // another reason than the one they name.
  expect([sound, unsound].map((each) => validateCardForZuno(each, { allowInteractive: true }).ok)).toEqual([
    true,
    false,
  ]);
});

const form = { card: card([], [submit('a')]), profile: 'zuno/v2', cardVersion: '1.5', renderProfile: '' };

// Each change is laid over the shared content. Version parts count as whole numbers, so " 01.6 "
// passes while "1.10" is newer than 1.6. A human's card turns plain even with version 9.0, so the
// sender weighs more than the version.
it.each([
  ['bot', {}, { kind: 'card', interactive: true, renderProfile: 'legacy' }],
  ['webhook', { renderProfile: ' zuno-chat/v1 ' }, { kind: 'card', interactive: false, renderProfile: 'zuno-chat/v1' }],
  ['human', { cardVersion: '9.0' }, { kind: 'plain' }],
  ['pending', {}, { kind: 'plain' }],
  ['bot', { profile: 'zuno/v1' }, { kind: 'plain' }],
  ['bot', { profile: 'zuno/v3' }, { kind: 'hint' }],
  ['bot', { renderProfile: 'legacy' }, { kind: 'hint' }],
  ['bot', { cardVersion: ' 01.6 ' }, { kind: 'card' }],
  ['bot', { cardVersion: '1.10' }, { kind: 'hint' }],
  ['bot', { cardVersion: '1.6.0' }, { kind: 'hint' }],
] as const)('decides for a %s with %o', (sender, change, body) => {
  expect(decideCardBody({ ...form, ...change }, sender)).toMatchObject(body);
});

// A line "a\n" takes three letters in JSON plus 30 for its layout: 3000 of them cost 99,000 and
// fit, 3200 cost 105,600. The 99,000 letters leave room for the JSON around them. 401 dates are
// far below the limit on length and fail by their number.
it.each([
  ['letters', 'a', 99_000, 100_000],
  ['lines', 'a\n', 3000, 3200],
  ['dates', '{{DATE(2020-01-01T00:00:00Z)}}', 400, 401],
])('leaves a card with more %s than can be drawn in time to its plain text', (_, piece, ...counts) => {
  const kinds = counts.map((count) =>
    decideCardBody({ ...form, card: card([text({ text: piece.repeat(count) })]) }, 'bot'),
  );
  expect(kinds.map(({ kind }) => kind)).toEqual(['card', 'plain']);
});

it('decides once for a content, and again when its sender becomes known', () => {
  // The answer for a pending sender must not stick to the content once the sender is known.
  expect(cardBodyOf(form, 'pending').kind).toBe('plain');
  const body = cardBodyOf(form, 'bot');
  expect(body.kind).toBe('card');
  // Compares identity, so an equal body that was decided anew would fail.
  expect(cardBodyOf(form, 'bot')).toBe(body);
});

it('sends every input as text, within limits that count bytes', () => {
  // Zero must not be taken for an empty input, while NaN and undefined become empty texts.
  const values = [0, Number.NaN, undefined].map((value, index) => ({ id: `n${index}`, value }));
  expect(collectCardInputs([...values, { value: 'nameless' }])).toEqual({ n0: '0', n1: '', n2: '' });

  const full = 'x'.repeat(4096);
  expect(validateCardInputs({ a: full, b: full, c: full })).toBeUndefined();
  expect(validateCardInputs({ a: '字'.repeat(1366) })).toBe('field-too-long');
  // Each field is within its own limit, but the values alone add up to 16,384 bytes; three of
  // them, 12,288 bytes, still pass.
  expect(validateCardInputs({ a: full, b: full, c: full, d: full })).toBe('total-too-large');
});
