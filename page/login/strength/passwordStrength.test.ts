/*
 * Runs the real estimator and compares its level and first hint with the English texts, so changes
 * to the dictionary, the hint order or the wording can break it.
 */
import { expect, it } from 'vitest';
import { evaluatePasswordStrength } from './passwordStrength';

it.each([
  ['12345', 'Very weak', 'Password must be at least 6 characters'],
  ['aaaaaaaa', 'Very weak', 'Repeats like "aaa" are easy to guess.'],
  ['password', 'Very weak', 'This is a top-10 common password.'],
  ['lantern-Otter-93-quilt', 'Very strong', undefined],
])('rates %s as %s', (password, label, hint) => {
  const strength = evaluatePasswordStrength(password);
  expect([strength.label, strength.feedback[0]]).toEqual([label, hint]);
});

it('rates only the beginning of a pasted text', () => {
  // The 100 letters use up the whole rated length, so the strong tail adds nothing.
  expect(evaluatePasswordStrength(`${'a'.repeat(100)}lantern-Otter-93-quilt`).score).toBeLessThan(2);
});
