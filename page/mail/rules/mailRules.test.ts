/*
 * Checks the mail rules from three sides: the text that sums up a rule, the draft that the editor
 * changes, and the view model that loads and stores the list. The first two are plain functions
 * given small rules. The last test drives one view model through a whole visit, so each of its
 * steps builds on the list that the step before left behind.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { t } from '@/framework/text/i18n';
import { MailService } from '../gateway/mailService';
import type { MailRule, MailRuleInput } from '../gateway/records';
import { summarizeConditions } from './conditions';
import { RulesVM } from './RulesVM';
import {
  areTargetsValid,
  canSaveDraft,
  countTargets,
  draftOf,
  nextCondition,
  ruleInputOf,
  withField,
} from './ruleDraft';

/**
 * Has no conditions of either form, so a test adds just those it is about.
 */
const testRule = (fields: Partial<MailRule> = {}): MailRule => ({
  ...{ id: 'r', name: 'Rule', enabled: true, priority: 0, forwardTargets: ['a@x.test'] },
  ...fields,
});

it('reads an older rule as conditions, and stores it so', () => {
  // Both marks of an older rule are here: an empty list of conditions, and an empty match mode,
  // which is summed up with "and" and stored as "all".
  const older = testRule({ matchFrom: 'b@x.test', matchSubject: 'Hut', matchMode: '' as never, conditions: [] });
  expect(
    [older, { ...older, matchMode: 'any' as const }, testRule()].map((rule) => summarizeConditions(rule, t)),
  ).toEqual([
    'Sender Is “b@x.test”, and Subject Contains “Hut”',
    'Sender Is “b@x.test”, or Subject Contains “Hut”',
    '',
  ]);
  // A way through the draft and back drops the sender and subject fields and writes two conditions
  // in their place.
  const stored = ruleInputOf(draftOf(older));
  expect(stored).toEqual({
    ...{ name: 'Rule', enabled: true, priority: 0, matchMode: 'all', forwardTargets: ['a@x.test'] },
    conditions: [
      { field: 'from', operator: 'equals', value: 'b@x.test' },
      { field: 'subject', operator: 'contains', value: 'Hut' },
    ],
  });
});

it('offers a field that is still free, and compares only senders as a whole', () => {
  const [sender] = draftOf(testRule({ matchFrom: 'b@x.test' })).conditions;
  if (!sender) throw new Error('no condition');
  // With no condition the first field in order is free, the subject. With sender and subject
  // taken, the body comes next.
  expect([nextCondition([]).field, nextCondition([sender, nextCondition([])]).field]).toEqual(['subject', 'body']);
  const recipient = withField(sender, 'to');
  // Going to the recipient turns "equals" into "contains", and going back to the sender does not
  // restore it.
  expect([withField(sender, 'from'), recipient, withField(recipient, 'from')].map(({ operator }) => operator)).toEqual([
    ...['equals', 'contains', 'contains'],
  ]);
});

// Each row changes one part of a draft that can be saved, so a false comes from that part alone.
// Six conditions are one more than the limit of five.
it.each([
  ['a whole rule', {}, true],
  ['a name of blanks', { name: ' ' }, false],
  ['no condition', { conditions: [] }, false],
  ['an empty value', { conditions: [{ key: 1, field: 'to', operator: 'contains', value: ' ' }] }, false],
  ['six conditions', { conditions: Array(6).fill({ key: 1, field: 'to', operator: 'contains', value: 'x' }) }, false],
  ['no target', { targets: [] }, false],
  ['an empty target', { targets: [{ key: 1, address: ' ' }] }, false],
  ['two addresses in a row', { targets: [{ key: 1, address: 'a@x.test; b@x.test' }] }, false],
] as const)('with %s, saving is possible: %s', (_, changes, possible) => {
  // The subject gives the draft its one condition; without it even the unchanged draft could not
  // be saved.
  expect(canSaveDraft({ ...draftOf(testRule({ matchSubject: 'Hut' })), ...changes })).toBe(possible);
});

it('counts addresses, not rows', () => {
  // One row with three addresses counts as three targets, yet is not valid, as a row must hold
  // exactly one.
  const draft = { ...draftOf(undefined), targets: [{ key: 1, address: 'a@x.test, b@x.test\nc@x.test' }] };
  expect([countTargets(draft), areTargetsValid(draft)]).toEqual([3, false]);
});

it('sorts the list after a save only, and keeps it when a change fails', async () => {
  // The rule with the lower priority comes first on purpose: "bc" after loading shows that the
  // answer's order is kept.
  const stored = [testRule({ id: 'b', priority: 1 }), testRule({ id: 'c', priority: 2 })];
  const listRules = vi.fn(async () => stored);
  const vm = new RulesVM('box', {
    ...MailService,
    listMailRules: listRules,
    createMailRule: async (_id, rule) => testRule({ ...rule, id: 'a' }),
    updateMailRule: async (_id, id, changes) => testRule({ ...stored.find((rule) => rule.id === id), ...changes }),
    deleteMailRule: () => Promise.reject(new Error('Offline')),
  });
  const ids = () => vm.rules.map(({ id }) => id).join('');
  vm.didMount();
  // The test also unmounts by itself near its end, so this runs a second time there.
  onTestFinished(() => vm.didUnMount());
  await expect.poll(ids).toBe('bc');
  await vm.setEnabled(testRule({ id: 'b' }), false);
  expect([ids(), vm.rules[0]?.enabled]).toEqual(['bc', false]);
  // Nor does a list undo the change that was asked for before it.
  let answerLate = (_rules: MailRule[]) => {};
  // This list is held back until answerLate is called, so a change can overtake it.
  listRules.mockReturnValueOnce(
    new Promise((resolve) => {
      answerLate = resolve;
    }),
  );
  vm.renew();
  await vm.setEnabled(testRule({ id: 'b' }), false);
  // The late list still has rule b enabled, as it was before the change.
  answerLate(stored);
  // Lets the waiting promises run first; otherwise the check could pass before the late list has
  // been taken in.
  await new Promise(setImmediate);
  expect(vm.rules[0]?.enabled).toBe(false);
  const input: MailRuleInput = ruleInputOf(draftOf(testRule({ priority: 1 })));
  // Of two saves at once only the first goes through. The new rule has priority 1 like b and is
  // expected before it, after c with 2.
  const saves = await Promise.all([vm.save(input), vm.save(input)]);
  expect([saves, ids()]).toEqual([[true, false], 'cab']);
  // Now the reload and the removal both fail, and only the removal's failure is expected to show.
  listRules.mockRejectedValueOnce(new Error('Offline'));
  vm.renew();
  await vm.remove(testRule({ id: 'a' }));
  expect(vm.loadFailure).toBeUndefined();
  expect([ids(), vm.actionFailure, vm.deletingId]).toEqual(['cab', { error: new Error('Offline') }, '']);

  // Who has left the page hears of it, too.
  const told = noteToldFailures();
  // The removal is still under way when the page is left, so its failure arrives after unmounting.
  const removal = vm.remove(testRule({ id: 'a' }));
  vm.didUnMount();
  await removal;
  expect(told).toHaveLength(1);
});
